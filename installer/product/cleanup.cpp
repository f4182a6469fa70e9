#include "installer/product/cleanup.h"

#include "installer/description/description_element.h"
#include "installer/product/installer_ui.h"
#include "installer/records/cleanup_log.h"
#include "platform/environment.h"
#include "platform/registry.h"
#include "utility/path.h"

#include <cerrno>

// What products leave behind on purpose, until somebody cleans the machine.

namespace {

std::string folderOf(const std::string& path)
{
    return path.substr(0, path.rfind('/'));
}

constexpr NamedValue entryKinds[] = {
    {"File", static_cast<int>(CleanupKind::file)},
    {"Dir", static_cast<int>(CleanupKind::directory)},
    {"EnvironmentVar", static_cast<int>(CleanupKind::environmentVariable)},
};

} // namespace

// Calls `change` for each entry below the elements of this name whose conditions hold.
template <typename Change>
void forEachCleanupEntry(Product& product, const char* name, Change change)
{
    const auto holds = [&](const DescriptionElement& element) {
        return product.description.variables.evaluateCondition(element.get("Condition")) != 0;
    };
    for (int i = -1; (i = product.description.tree.findNext("Cleanup", i)) >= 0;) {
        const DescriptionElement cleanup(product.description.tree, i, product.settings.log);
        if (!holds(cleanup)) continue;
        for (const DescriptionElement& list : cleanup.children()) {
            if (!list.is(name) || !holds(list)) continue;
            for (const DescriptionElement& entry : list.children()) {
                if (!*entry.text() || !holds(entry)) continue;
                const auto kind = static_cast<CleanupKind>(valueOf(entryKinds, entry.name()));
                if (kind == CleanupKind::unknown) {
                    PConsole::print(product.settings.log, "WARNING: Unknown Cleanup %s tag: %s",
                                    *name == 'A' ? "add" : "remove", entry.name());
                    continue;
                }
                std::string text;
                if (!product.description.variables.expand(entry.text(), text)) continue;
                if (kind != CleanupKind::environmentVariable) TUtils::editText(text, TUtils::cleanPath);
                change(kind, text);
            }
        }
    }
}

int updateCleanupLog(Product& product)
{
    const TUtils::CharString condition = product.description.getGlobalSetting("UpdateCleanupLog");
    if (!condition.empty() && product.description.variables.evaluateCondition(condition.c_str()) == 0)
        return 0;
    const std::string path = CleanupLog::getPath();
    product.cleanupItems.add(CleanupKind::directory, folderOf(path));
    forEachCleanupEntry(product, "Add", [&](CleanupKind kind, const std::string& text) {
        product.cleanupItems.add(kind, text);
    });
    CleanupLog others;
    if (platform::examine(path) && others.load() != 0) {
        // Without them it would be an empty one for all other products.
        PConsole::print(product.settings.log, "ERROR: Could not read existing installation cleanup log (%s)",
                        path.c_str());
        return -1;
    }
    product.cleanupItems.mergeFrom(others);
    forEachCleanupEntry(product, "Remove", [&](CleanupKind kind, const std::string& text) {
        product.cleanupItems.remove(kind, text);
    });
    if (product.cleanupItems.save() == 0) return 0;
    PConsole::print(product.settings.log, "ERROR: Unable to write cleanup log (%s)", path.c_str());
    return -1;
}

void showCleanupLog(InstallerUI* ui)
{
    if (!ui) return;
    CleanupLog log;
    if (log.load() != 0) {
        ui->appendLogText("ERROR: Could not read cleanup log", true);
        return;
    }
    constexpr std::pair<CleanupKind, const char*> groups[] = {
        {CleanupKind::file, "Files:"},
        {CleanupKind::directory, "Directories:"},
        {CleanupKind::environmentVariable, "Environment variables:"},
        {CleanupKind::unknown, "Unknown items (manual cleanup required):"},
    };
    for (const auto& [kind, title] : groups) {
        bool hasTitle = false;
        for (int number = 0; const std::string& item : log.group(kind)) {
            const bool isFlushed = number++ % 32 == 31;
            const bool isThere =
                kind == CleanupKind::unknown || (kind == CleanupKind::environmentVariable
                                                     ? platform::get_environment(item.c_str()).has_value()
                                                     : platform::examine(item).has_value());
            if (!isThere) continue;
            if (!hasTitle) ui->appendLogText(title, true);
            hasTitle = true;
            ui->appendLogText(item.c_str(), isFlushed);
        }
        if (hasTitle) ui->appendLogText("", true);
    }
}

int cleanupRemoval(Product& product, InstallerUI& ui)
{
    CleanupLog log, remaining;
    if (log.load() != 0) return 0;
    const std::string path = CleanupLog::getPath(), ownFolder = folderOf(path);
    const auto& files = log.group(CleanupKind::file);
    const auto& folders = log.group(CleanupKind::directory);
    const auto& variables = log.group(CleanupKind::environmentVariable);
    const auto total = static_cast<int>(files.size() + folders.size() + variables.size());
    int handled = 0;
    const auto fail = [&](const std::string& text) { product.settings.report->add(text.c_str()); };
    // What is left of it stays in the log.
    const auto report = [&](CleanupKind kind, const std::string& item, int error, const char* done,
                            const char* missing, const char* failed) {
        const bool isMissing = error == ENOENT || error == ENOTDIR;
        const std::string text = (error == 0 ? done : isMissing ? missing : failed) + item;
        if (error != 0 && !isMissing) {
            remaining.add(kind, item);
            fail(text);
        }
        ui.setProgress((100 * ++handled + total - 1) / total);
        ui.appendLogText(text.c_str(), handled % 32 == 31);
    };
    const auto removeFolder = [&](const std::string& folder) {
        const int error =
            TUtils::isAbsolutePath(folder.c_str()) ? platform::remove_directory(folder) : EINVAL;
        report(CleanupKind::directory, folder, error, "Removed directory ", "Missing directory ",
               "FAILED to remove ");
    };

    for (const std::string& line : log.group(CleanupKind::unknown)) {
        remaining.add(CleanupKind::unknown, line);
        ui.appendLogText(("Unknown action " + line).c_str(), false);
    }
    for (const std::string& file : files) {
        ui.processEventsUnlessBusy();
        const int error = TUtils::isAbsolutePath(file.c_str()) ? platform::remove_file(file) : EINVAL;
        report(CleanupKind::file, file, error, "Delete ", "Missing ", "FAILED to delete ");
    }
    ui.appendLogText(nullptr, true);
    for (auto folder = folders.rbegin(); folder != folders.rend(); ++folder) {
        ui.processEventsUnlessBusy();
        if (*folder != ownFolder) removeFolder(*folder); // that one still holds the log
    }
    ui.appendLogText(nullptr, true);
    platform::registry_transaction transaction;
    for (const std::string& name : variables) {
        if (!product.system.changeEnvironmentVariable(name.c_str(), nullptr, EnvironmentAction::remove,
                                                      nullptr, &ui, 0))
            remaining.add(CleanupKind::environmentVariable, name);
        ui.setProgress((100 * ++handled + total - 1) / total);
    }
    if (!variables.empty() && (transaction.commit() != 0 || !product.system.broadcastEnvironmentChange())) {
        for (const std::string& name : variables)
            remaining.add(CleanupKind::environmentVariable, name);
        fail("FAILED to remove environment variables");
    }
    ui.appendLogText(nullptr, true);

    const bool isDone = remaining.isEmpty();
    if (isDone && platform::remove_file(path) != 0) fail("FAILED to remove cleanup log " + path);
    if (isDone && folders.contains(ownFolder)) removeFolder(ownFolder);
    if (!isDone && folders.contains(ownFolder)) remaining.add(CleanupKind::directory, ownFolder);
    if (!isDone && remaining.save() != 0) fail("FAILED to write cleanup log " + path);
    ui.appendLogText(nullptr, true);
    return 0;
}
