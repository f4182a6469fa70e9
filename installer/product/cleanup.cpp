#include "installer/product/cleanup.h"

#include "installer/description/description_element.h"
#include "installer/product/installer_ui.h"
#include "installer/records/absent_changes.h"
#include "installer/records/cleanup_log.h"
#include "installer/system/change_lock.h"
#include "installer/system/setting_change.h"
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

constexpr Named<CleanupKind, ElementName> entryKinds[] = {
    {"File", CleanupKind::file},
    {"Dir", CleanupKind::directory},
    {"EnvironmentVar", CleanupKind::environmentVariable},
};

} // namespace

// Calls `change` for each entry below the elements of this name whose conditions hold.
template <typename Change>
void forEachCleanupEntry(Product& product, ElementName name, Change change)
{
    Description& description = product.description;
    for (const DescriptionElement& cleanup : description.all("Cleanup")) {
        if (!description.holds(cleanup)) continue;
        for (const DescriptionElement& list : cleanup.children()) {
            if (!list.is(name) || !description.holds(list)) continue;
            for (const DescriptionElement& entry : list.children()) {
                if (!*entry.text() || !description.holds(entry)) continue;
                const auto kind = valueOf(entryKinds, entry.name(), CleanupKind::unknown);
                if (kind == CleanupKind::unknown) {
                    PConsole::print(product.settings.log, "WARNING: Unknown Cleanup %s tag: %s",
                                    std::string_view(name) == "Add" ? "add" : "remove", entry.name());
                    continue;
                }
                std::string text;
                const bool isPath = kind != CleanupKind::environmentVariable;
                const std::string missing = isPath ? description.variables.emptyStart(entry.text()) : "";
                if (!missing.empty())
                    PConsole::print(product.settings.log,
                                    "WARNING: Cleanup: %s is no place, since %s is empty", entry.text(),
                                    missing.c_str());
                if (!missing.empty() || !description.variables.expand(entry.text(), text)) continue;
                if (isPath) TUtils::editText(text, TUtils::cleanPath);
                change(kind, text);
            }
        }
    }
}

void collectCleanupItems(Product& product)
{
    product.cleanupItems.add(CleanupKind::directory, folderOf(CleanupLog::getPath()));
    forEachCleanupEntry(product, "Add", [&](CleanupKind kind, const std::string& text) {
        product.cleanupItems.add(kind, text);
    });
}

CleanupLog listedItemsOf(Product& installed)
{
    CleanupLog named, listed;
    for (const LogLine& line : installed.log[ActionKind::cleanup])
        named.addLine(line.record());
    if (named.isEmpty()) { // the log is an earlier installer's
        VariableManager& variables = installed.description.variables;
        for (const FileRecord& file : installed.files.files) {
            std::string folder;
            if ((file.logKinds & logCleanup) && variables.expand(file.dest.c_str(), folder))
                named.add(CleanupKind::file, TUtils::plainPath(folder + "/" + file.fileName.c_str()));
        }
        for (const DescriptionElement& list : installed.description.all("Environment"))
            for (const DescriptionElement& child : list.children())
                if (child.get("VarName") && (FileList::logFlagsOf(child.get("Log")) & logCleanup))
                    named.add(CleanupKind::environmentVariable, child.get("VarName"));
        forEachCleanupEntry(installed, "Add",
                            [&](CleanupKind kind, const std::string& text) { named.add(kind, text); });
    }
    if (listed.load() != 0) return {};
    listed.keepOnly(named);
    return listed;
}

int updateCleanupLog(Product& product)
{
    const TUtils::CharString condition = product.description.getGlobalSetting("UpdateCleanupLog");
    if (!condition.empty() && product.description.variables.evaluateCondition(condition.c_str()) == 0)
        return 0;
    const std::string path = CleanupLog::getPath();
    const ChangeLock lock;
    CleanupLog others;
    if (platform::examine(path) && others.load() != 0) {
        // Without them it would be an empty one for all other products.
        PConsole::print(product.settings.log, "ERROR: Could not read existing installation cleanup log (%s)",
                        path.c_str());
        return -1;
    }
    CleanupLog all = product.cleanupItems;
    all.mergeFrom(others);
    forEachCleanupEntry(product, "Remove",
                        [&](CleanupKind kind, const std::string& text) { all.remove(kind, text); });
    if (all.save() != 0) {
        PConsole::print(product.settings.log, "ERROR: Unable to write cleanup log (%s)", path.c_str());
        return -1;
    }
    product.records.listed = all;
    product.records.listed.remove(others);
    product.records.unlisted = std::move(others);
    product.records.unlisted.remove(all);
    return 0;
}

void revertCleanupLog(Product& product)
{
    const ChangeLock lock;
    const Product::Records& records = product.records;
    CleanupLog items;
    if ((records.listed.isEmpty() && records.unlisted.isEmpty()) || items.load() != 0) return;
    items.remove(records.listed);
    items.mergeFrom(records.unlisted);
    if (!items.isEmpty()) {
        items.save();
        return;
    }
    const std::string path = CleanupLog::getPath();
    platform::remove_file(path);
    platform::remove_directory(folderOf(path));
}

// What a product has put on the list, and its own files and variables, which may be there as well.
static CleanupLog namedItems(const ParsedActionLog& log)
{
    CleanupLog items;
    for (const LogLine& line : log[ActionKind::cleanup])
        items.addLine(line.record());
    for (const ActionKind kind : {ActionKind::file, ActionKind::shortcut})
        for (const LogLine& line : log[kind])
            items.add(CleanupKind::file, line.path());
    for (const LogLine& line : log[ActionKind::env]) {
        if (const auto listed = line.listedText())
            items.add(CleanupKind::environmentVariable, listed->variable);
        else if (const auto change = line.setting())
            items.add(CleanupKind::environmentVariable, change->place[0]);
    }
    return items;
}

// Without what other products need that are installed. Logs of earlier installers don't say what they have
// put on the list: while such a product is there, only what this one names may go.
static void leaveToOthers(Product& product, CleanupLog& log)
{
    const std::string& own = product.log.descriptionPath;
    bool isKnown = true;
    for (const std::string& path : product.system.findInstallLogs()) {
        ParsedActionLog other;
        if (readActionLog(path.c_str(), other)) {
            isKnown = isKnown && !platform::examine(path);
            continue;
        }
        if (other.descriptionPath == own || !platform::examine(other.descriptionPath)) continue;
        log.remove(namedItems(other));
        isKnown = isKnown && !other[ActionKind::cleanup].empty();
    }
    if (!isKnown) log.keepOnly(namedItems(product.log));
}

void showCleanupLog(Product& product, InstallerUI* ui)
{
    if (!ui) return;
    CleanupLog log;
    if (log.load() != 0) {
        ui->appendLogText("ERROR: Could not read cleanup log", true);
        return;
    }
    leaveToOthers(product, log);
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

// Removes what the log names. What is left of it stays there.
class CleanupRemoval
{
  public:
    CleanupRemoval(Product& product, InstallerUI& ui) : product_(product), ui_(ui) {}
    void run();

  private:
    struct Words {
        const char *done, *missing, *failed;
    };
    void removeFiles();
    void removeFolders();
    void removeFolder(const std::string& folder);
    void removeVariables();
    void updateLog();

    void report(CleanupKind kind, const std::string& item, int error, const Words& words);
    void countItem();
    void fail(const std::string& text) { product_.settings.report->add(text.c_str()); }

    Product& product_;
    InstallerUI& ui_;
    const std::string path_ = CleanupLog::getPath(), ownFolder_ = folderOf(path_);
    const AbsentDisks absentDisks_{product_.log};
    CleanupLog log_, gone_;
    int handled_ = 0;
};

void CleanupRemoval::run()
{
    if (log_.load() != 0) return;
    leaveToOthers(product_, log_);
    for (const std::string& line : log_.group(CleanupKind::unknown))
        ui_.appendLogText(("Unknown action " + line).c_str(), false);
    for (const auto step : {&CleanupRemoval::removeFiles, &CleanupRemoval::removeFolders,
                            &CleanupRemoval::removeVariables, &CleanupRemoval::updateLog}) {
        (this->*step)();
        ui_.appendLogText(nullptr, true);
    }
}

void CleanupRemoval::countItem()
{
    std::size_t total = 0;
    for (const CleanupKind kind :
         {CleanupKind::file, CleanupKind::directory, CleanupKind::environmentVariable})
        total += log_.group(kind).size();
    const int count = static_cast<int>(total);
    ui_.setProgress((100 * ++handled_ + count - 1) / count);
}

void CleanupRemoval::report(CleanupKind kind, const std::string& item, int error, const Words& words)
{
    const std::string disk = absentDisks_.findFor(item);
    const bool isMissing = (error == ENOENT || error == ENOTDIR) && disk.empty();
    const bool isGone = error == 0 || isMissing;
    std::string text = (error == 0 ? words.done : isMissing ? words.missing : words.failed) + item;
    if (!disk.empty()) text += ": no disk is mounted in " + disk;
    if (isGone)
        gone_.add(kind, item);
    else
        fail(text);
    countItem();
    ui_.appendLogText(text.c_str(), handled_ % 32 == 31);
}

void CleanupRemoval::removeFiles()
{
    for (const std::string& file : log_.group(CleanupKind::file)) {
        ui_.processEventsUnlessBusy();
        const int error = TUtils::isAbsolutePath(file.c_str()) ? platform::remove_file(file) : EINVAL;
        report(CleanupKind::file, file, error, {"Delete ", "Missing ", "FAILED to delete "});
    }
}

void CleanupRemoval::removeFolders()
{
    const CleanupLog::Group& folders = log_.group(CleanupKind::directory);
    for (auto folder = folders.rbegin(); folder != folders.rend(); ++folder) {
        ui_.processEventsUnlessBusy();
        if (*folder != ownFolder_) removeFolder(*folder); // that one still holds the log
    }
}

void CleanupRemoval::removeFolder(const std::string& folder)
{
    const int error = TUtils::isAbsolutePath(folder.c_str()) ? platform::remove_directory(folder) : EINVAL;
    report(CleanupKind::directory, folder, error,
           {"Removed directory ", "Missing directory ", "FAILED to remove "});
}

void CleanupRemoval::removeVariables()
{
    const CleanupLog::Group& variables = log_.group(CleanupKind::environmentVariable);
    if (variables.empty()) return;
    const ChangeLock lock;
    platform::registry_transaction transaction;
    CleanupLog removed;
    for (const std::string& name : variables) {
        if (product_.system.changeEnvironmentVariable(name.c_str(), nullptr, EnvironmentAction::remove,
                                                      nullptr, &ui_, 0))
            removed.add(CleanupKind::environmentVariable, name);
        countItem();
    }
    if (transaction.commit() == 0 && product_.system.broadcastEnvironmentChange())
        gone_.mergeFrom(removed);
    else
        fail("FAILED to remove environment variables");
}

void CleanupRemoval::updateLog()
{
    const ChangeLock lock;
    CleanupLog remaining; // with what other products have added meanwhile
    if (remaining.load() != 0) return;
    remaining.remove(gone_);
    const bool hasOwnFolder = remaining.group(CleanupKind::directory).contains(ownFolder_);
    remaining.remove(CleanupKind::directory, ownFolder_);
    if (remaining.isEmpty()) {
        if (platform::remove_file(path_) != 0) fail("FAILED to remove cleanup log " + path_);
        if (hasOwnFolder) removeFolder(ownFolder_);
        return;
    }
    if (hasOwnFolder) remaining.add(CleanupKind::directory, ownFolder_);
    if (remaining.save() != 0) fail("FAILED to write cleanup log " + path_);
}

int cleanupRemoval(Product& product, InstallerUI& ui)
{
    CleanupRemoval(product, ui).run();
    return 0;
}
