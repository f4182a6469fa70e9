#include "installer/system/uninstall_entries.h"

#include "installer/system/operation_ui.h"
#include "installer/system/program_words.h"
#include "installer/system/registry_values.h"
#include "installer/system/system_operations.h"
#include "platform/error_codes.h"
#include "platform/file.h"
#include "platform/named_event.h"
#include "platform/path.h"
#include "utility/error_text.h"
#include "utility/path.h"
#include "utility/quoted_word.h"

#include <algorithm>
#include <sstream>

using platform::registry_key;
using platform::registry_value;
using TUtils::ErrorCode;

namespace {

constexpr std::string_view entries = "Software\\Microsoft\\Windows\\CurrentVersion\\Uninstall";
constexpr const char* publisher = "Zantor Group"; // of all products that come with this installer
constexpr std::string_view logOption = "-uninstall=";

enum EntryFlags { view32 = 1, withArguments = 2 };

const char* placeOf(bool machineWide)
{
    return machineWide ? "HKEY_LOCAL_MACHINE" : "HKEY_CURRENT_USER";
}

// Root acts on its values, so they aren't in the store of who has called sudo.
registry_key listKey(bool machineWide)
{
    return {machineWide ? platform::registry_root::machine : platform::registry_root::own,
            std::string(entries)};
}

// Products that aren't in the list yet have values there: the path of their log, and in lines their name and
// the folders that were made for it.
std::vector<std::string> logsOfUnregistered(bool machineWide)
{
    std::vector<std::string> logs;
    platform::list_registry_values(listKey(machineWide), logs);
    return logs;
}

} // namespace

registry_key uninstallEntryKey(bool machineWide, std::string_view name, bool view32)
{
    return {machineWide ? platform::registry_root::machine : platform::registry_root::user,
            std::string(entries) + "\\" + std::string(name), view32};
}

registry_key findUninstallEntry(bool machineWide, std::string_view name, bool view32)
{
    return platform::find_registry_place(uninstallEntryKey(machineWide, name, view32));
}

std::optional<bool> isInstalledForAll(std::string_view name, std::string_view log)
{
    for (const bool machineWide : {true, false}) {
        const registry_key entry = findUninstallEntry(machineWide, name);
        registry_value value;
        if (platform::read_registry_value(entry, "UninstallString", value) == 0 &&
            platform::is_same_place(actionLogOf(value.data), log))
            return machineWide;
    }
    return {};
}

std::string actionLogOf(std::string_view uninstallCommand)
{
    for (const std::string& word : splitArguments(uninstallCommand))
        if (word.starts_with(logOption)) return TUtils::plainPath(word.substr(logOption.size()));
    return {};
}

int SystemOperations::noteInstallation(const std::string& log, const std::string& name,
                                       const std::vector<std::string>& newFolders)
{
    const registry_key list = listKey(settings_.machineWide);
    std::string text = name;
    for (const std::string& folders : newFolders)
        text += "\n" + folders;
    platform::registry_transaction transaction;
    int error = platform::create_registry_key(list);
    if (error == 0) error = platform::set_registry_value(list, log, {registry_value::text, text});
    return error != 0 ? error : transaction.commit();
}

std::vector<std::string> SystemOperations::findNewFolders(const std::string& log)
{
    registry_value value;
    std::vector<std::string> folders;
    if (platform::read_registry_value(listKey(settings_.machineWide), log, value) != 0) return folders;
    std::istringstream text(value.data);
    std::string line;
    std::getline(text, line); // the name
    while (std::getline(text, line))
        folders.push_back(line);
    return folders;
}

std::vector<std::string> SystemOperations::findNotedLogs(const std::string& name)
{
    std::vector<std::string> logs = logsOfUnregistered(settings_.machineWide);
    std::erase_if(logs, [&](const std::string& log) {
        registry_value value;
        return platform::read_registry_value(listKey(settings_.machineWide), log, value) != 0 ||
               value.data.substr(0, value.data.find('\n')) != name;
    });
    if (std::string log; getApplicationInstallLog(name.c_str(), log)) logs.push_back(log);
    return logs;
}

void SystemOperations::forgetInstallation(const std::string& log)
{
    for (const bool machineWide : {true, false})
        if (!log.empty()) platform::delete_registry_value(listKey(machineWide), log);
}

ErrorCode SystemOperations::registerApplication(const UninstallEntry& entry)
{
    constexpr const char* here = "Wini::registerApplication";
    const auto& [name, version, website, path, arguments] = entry;
    const std::string program = TUtils::quotedWord(path);
    platform::registry_transaction transaction;
    const registry_key key = uninstallEntryKey(settings_.machineWide, name);
    if (const int error = platform::create_registry_key(key))
        return ErrorCode::make(here, platform::code_of_error(error),
                               "Failed to create uninstall registry key (%s): %s", name.c_str(),
                               TUtils::systemErrorText(error).c_str());
    ErrorCode errors;
    const std::pair<const char*, std::string> values[] = {
        {"DisplayIcon", program}, {"DisplayName", name},    {"DisplayVersion", version},
        {"HelpLink", website},    {"Publisher", publisher}, {"UninstallString", program + " " + arguments},
    };
    for (const auto& [valueName, text] : values) {
        if (text.empty()) continue;
        if (const int error = platform::set_registry_value(key, valueName, {registry_value::text, text}))
            errors = ErrorCode::wrap(std::move(errors), here, platform::code_of_error(error),
                                     "Failed to create uninstall registry value (%s): %s", valueName,
                                     TUtils::systemErrorText(error).c_str());
    }
    forgetInstallation(actionLogOf(arguments));
    if (const int error = transaction.commit(); error != 0 && !errors)
        return ErrorCode::make(here, platform::code_of_error(error),
                               "Failed to open registry key for uninstall: %s",
                               TUtils::systemErrorText(error).c_str());
    return errors;
}

bool SystemOperations::unregisterApplication(const char* name)
{
    return name && *name &&
           platform::delete_registry_key(findUninstallEntry(settings_.machineWide, name)) == 0;
}

bool SystemOperations::isApplicationRegistered(const char* name, int flags)
{
    return name && *name &&
           platform::find_registry_key(
               findUninstallEntry(settings_.machineWide, name, (flags & view32) != 0)) == 0;
}

int SystemOperations::findRegisteredApplications(TUtils::CharStringArray* names, const char* part,
                                                 const char* publisherText, int flags)
{
    if (!publisherText) return 0;
    int count = 0;
    for (const std::string& name : findRegistrySubkeysByValue(
             placeOf(settings_.machineWide), entries, "Publisher", publisherText, (flags & view32) != 0)) {
        if (part && name.find(part) == name.npos) continue;
        ++count;
        if (names) names->append(name);
    }
    return count;
}

int SystemOperations::countPublisherApplications()
{
    return findRegisteredApplications(nullptr, nullptr, publisher, 0);
}

bool SystemOperations::getUninstallString(const char* name, std::string& text, int flags)
{
    if (!name || !*name) return false;
    const auto read = [&](bool machineWide) {
        const registry_key key = findUninstallEntry(machineWide, name, (flags & view32) != 0);
        registry_value value;
        if (platform::find_registry_key(key) != 0) return false;
        if (platform::read_registry_value(key, "UninstallString", value) == 0 &&
            value.type == registry_value::text)
            text = value.data;
        return true;
    };
    text.clear();
    if (!read(settings_.machineWide) && settings_.machineWide) read(false);
    return !text.empty();
}

bool SystemOperations::getApplicationInstallLog(const char* name, std::string& path)
{
    std::string command;
    path = getUninstallString(name, command, 0) ? actionLogOf(command) : std::string();
    return !path.empty();
}

std::vector<std::string> SystemOperations::findInstallLogs()
{
    const platform::registry_transaction readOnce; // and not for each product
    std::vector<std::string> logs;
    for (const bool machineWide : {true, false}) {
        const char* place = placeOf(machineWide);
        for (const std::string& name : findRegistrySubkeysByValue(place, entries, "Publisher", publisher)) {
            registry_value command;
            platform::read_registry_value(uninstallEntryKey(machineWide, name), "UninstallString", command);
            if (const std::string log = actionLogOf(command.data); !log.empty()) logs.push_back(log);
        }
        for (const std::string& log : logsOfUnregistered(machineWide))
            logs.push_back(log);
    }
    return logs;
}

std::vector<std::string> SystemOperations::findApplicationsOfLog(const std::string& path)
{
    const auto log = platform::examine(path);
    std::vector<std::string> found;
    TUtils::CharStringArray names;
    if (log) findRegisteredApplications(&names, nullptr, publisher, 0);
    for (const TUtils::CharString& name : names) {
        std::string own;
        if (!getApplicationInstallLog(name.c_str(), own)) continue;
        const auto file = platform::examine(own);
        if (file && file->identity == log->identity) found.emplace_back(name.view());
    }
    return found;
}

bool SystemOperations::uninstallApplication(const char* name, int flags, OperationUI* ui,
                                            const char* arguments)
{
    std::string command;
    if (!getUninstallString(name, command, flags)) {
        PConsole::print(settings_.log,
                        "ERROR: Could not obtain uninstall string for uninstalling application: \"%s\"",
                        name);
        return false;
    }
    // Most are a command line; some products have written the bare path of a program, blanks and all.
    const int verbatim = platform::examine(command) ? 0 : runVerbatim;
    if (flags & withArguments)
        return !runProgram(
            {.file = command.c_str(), .arguments = arguments, .flags = runWait | runAsynchronous | verbatim},
            ui);
    const char* options = settings_.windowed ? "" : "-gui=0";
    platform::named_event start("TavroUninstallerStart"), end("TavroUninstallerEnd");
    if (runProgram({.file = command.c_str(), .arguments = options, .flags = verbatim}, ui)) return false;
    // It starts a copy of itself, which does the work.
    if (start.wait(60000)) end.wait(300000);
    return true;
}
