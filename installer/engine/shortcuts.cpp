#include "installer/engine/installer.h"
#include "installer/records/action_log.h"
#include "installer/system/desktop_entry.h"
#include "installer/system/program_words.h"
#include "platform/file_access.h"
#include "platform/path.h"
#include "platform/staged_file.h"
#include "utility/path.h"

namespace {

bool writeShortcut(const char* path, const DesktopEntry& entry)
{
    const std::string text = desktopEntryText(entry);
    platform::staged_file file;
    if (file.open(path, true) != 0 || file.write(text.data(), static_cast<std::int64_t>(text.size())) != 0)
        return false;
    auto access = platform::examine_access(file.temporary_path());
    if (!access) return false;
    access->mode = 0755; // desktops start no others
    return platform::set_access(file.temporary_path(), *access) == 0 && file.commit(true) == 0;
}

std::string nativeOrNothing(const char* path)
{
    return path && *path ? platform::native_path(path) : std::string();
}

} // namespace

bool Installer::createShortcut(const Shortcut& shortcut, TUtils::StringBuilder* undo, InstallerUI* ui)
{
    const auto textOf = [](const char* text) { return std::string(text ? text : ""); };
    if (shortcut.type == ShortcutType::symlink || !shortcut.path || !*shortcut.path) return false;
    DesktopEntry entry;
    entry.name = TUtils::getFileName(shortcut.path).view();
    if (entry.name.ends_with(".desktop")) entry.name.resize(entry.name.size() - 8);
    bool isPossible = !breaksActionLog(shortcut.path), elevate = shortcut.elevate;
    if (shortcut.type == ShortcutType::url) {
        entry.address = textOf(shortcut.target);
        if (entry.address.find(':') == entry.address.npos) entry.address = "http://" + entry.address;
        isPossible = isPossible && !textOf(shortcut.target).empty();
    } else {
        std::string program = textOf(shortcut.target);
        std::vector<std::string> arguments = splitArguments(textOf(shortcut.arguments));
        if (shortcut.type == ShortcutType::uninstall) {
            std::string log, name;
            isPossible = getUninstallCmd(program) >= 0 && getInstallLogFile(log) >= 0 && isPossible;
            getProductFullname(name);
            arguments = {"-uninstall=" + log, "-uninstallApp=" + name};
            elevate = elevate || machineWide_;
        } else {
            entry.folder = nativeOrNothing(shortcut.startFolder);
            entry.icon = nativeOrNothing(shortcut.iconPath);
        }
        isPossible = isPossible && !program.empty();
        entry.comment = textOf(shortcut.description);
        if (elevate) entry.command.emplace_back("pkexec");
        entry.command.push_back(nativeOrNothing(program.c_str()));
        entry.command.insert(entry.command.end(), arguments.begin(), arguments.end());
    }
    const bool done = isPossible && writeShortcut(shortcut.path, entry);
    if (done && undo) undo->appendFormat("CREATE\t%s", shortcut.path);
    return reportChange(done, "Create shortcut ", "FAILED to create shortcut ", shortcut.path, ui);
}

bool Installer::undoShortcut(const char* undo, InstallerUI* ui)
{
    const auto [kind, path] = splitRecord(undo);
    if (kind != "CREATE") return true;
    return reportChange(platform::remove_file(path) == 0, "Remove shortcut ", "FAILED to remove shortcut ",
                        std::string(path), ui);
}
