#include "installer/engine/uninstall_entries.h"

#include "installer/engine/installer.h"
#include "installer/engine/installer_ui.h"
#include "installer/system/program_words.h"
#include "installer/system/registry_values.h"
#include "platform/file.h"
#include "platform/named_event.h"
#include "platform/system.h"

#include <algorithm>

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

// As splitArguments() reads it.
std::string quoted(std::string_view word)
{
    std::string text = "\"";
    std::size_t slashes = 0;
    for (const char c : word) {
        if (c == '"') text.append(slashes + 1, '\\');
        slashes = c == '\\' ? slashes + 1 : 0;
        text += c;
    }
    return text.append(slashes, '\\') + "\"";
}

} // namespace

registry_key uninstallEntryKey(bool machineWide, std::string_view name, bool view32)
{
    return {machineWide ? platform::registry_root::machine : platform::registry_root::user,
            std::string(entries) + "\\" + std::string(name), view32};
}

std::string actionLogOf(std::string_view uninstallCommand)
{
    for (const std::string& word : splitArguments(uninstallCommand))
        if (word.starts_with(logOption)) return word.substr(logOption.size());
    return {};
}

bool Installer::getUninstallCommand(std::string& program, std::string& arguments)
{
    const auto fail = [&](const char* text) {
        PConsole::print(log_, "%s", text);
        return false;
    };
    std::string log, name;
    if (getUninstallCmd(program) != 0)
        return fail("ERROR: Could not obtain uninstall cmd! (check <UninstallCmd> tag)");
    if (getInstallLogFile(log) != 0)
        return fail("ERROR: Could not obtain insatll log file location! (check <InstallLogFile> tag)");
    if (getProductFullname(name) != 0) return fail("ERROR: Could not obtain application name!");
    program = quoted(program);
    arguments = std::string(logOption) + quoted(log) + " -uninstallApp=" + quoted(name);
    return true;
}

ErrorCode Installer::registerApplication()
{
    constexpr const char* here = "Wini::registerApplication";
    std::string program, arguments, name, version, website;
    if (!getUninstallCommand(program, arguments))
        return ErrorCode::make(here, -1, "Could not obtain uninstall command line");
    if (const int result = getProductFullname(name))
        return ErrorCode::make(here, result, "Could not obtain the application name (missing information?)");
    if (const int result = getVersionText(version))
        return ErrorCode::make(here, result,
                               "Could not obtain full application version (missing information?)");
    getWebsite(website);

    runRecords_.hasChangedEntry = true;
    platform::registry_transaction transaction;
    const registry_key key = uninstallEntryKey(machineWide_, name);
    const auto reasonOf = [](int error) { return platform::error_text(error); };
    if (const int error = platform::create_registry_key(key))
        return ErrorCode::make(here, error, "Failed to create uninstall registry key (%s): %s", name.c_str(),
                               reasonOf(error).c_str());
    ErrorCode errors;
    const std::pair<const char*, std::string> values[] = {
        {"DisplayIcon", program}, {"DisplayName", name},    {"DisplayVersion", version},
        {"HelpLink", website},    {"Publisher", publisher}, {"UninstallString", program + " " + arguments},
    };
    for (const auto& [valueName, text] : values) {
        if (text.empty()) continue;
        if (const int error = platform::set_registry_value(key, valueName, {registry_value::text, text}))
            errors = ErrorCode::wrap(std::move(errors), here, error,
                                     "Failed to create uninstall registry value (%s): %s", valueName,
                                     reasonOf(error).c_str());
    }
    if (const int error = transaction.commit(); error != 0 && !errors)
        return ErrorCode::make(here, error, "Failed to open registry key for uninstall: %s",
                               reasonOf(error).c_str());
    return errors;
}

bool Installer::unregisterApplication(const char* name)
{
    return name && *name && platform::delete_registry_key(uninstallEntryKey(machineWide_, name)) == 0;
}

bool Installer::unregisterThisInstallation()
{
    std::string name, own, named;
    if (getProductFullname(name) != 0) return false;
    getInstallLogFile(own);
    getApplicationInstallLog(name.c_str(), named);
    const auto ownLog = platform::examine(own), namedLog = platform::examine(named);
    const bool isOfOther = namedLog && (!ownLog || ownLog->identity != namedLog->identity);
    return isOfOther || unregisterApplication(name.c_str());
}

bool Installer::isApplicationRegistered(const char* name, int flags)
{
    std::string own;
    if (!name && getProductFullname(own) == 0) name = own.c_str();
    return name && *name &&
           platform::find_registry_key(uninstallEntryKey(machineWide_, name, (flags & view32) != 0)) == 0;
}

int Installer::findRegisteredApplications(TUtils::CharStringArray* names, const char* part,
                                          const char* publisherText, int flags)
{
    if (!publisherText) return 0;
    int count = 0;
    for (const std::string& name : findRegistrySubkeysByValue(placeOf(machineWide_), entries, "Publisher",
                                                              publisherText, (flags & view32) != 0)) {
        if (part && name.find(part) == name.npos) continue;
        ++count;
        if (names) names->append(name);
    }
    return count;
}

int Installer::countPublisherApplications()
{
    return findRegisteredApplications(nullptr, nullptr, publisher, 0);
}

bool Installer::getUninstallString(const char* name, std::string& text, int flags)
{
    if (!name || !*name) return false;
    const auto read = [&](bool machineWide) {
        const registry_key key = uninstallEntryKey(machineWide, name, (flags & view32) != 0);
        registry_value value;
        if (platform::find_registry_key(key) != 0) return false;
        if (platform::read_registry_value(key, "UninstallString", value) == 0 &&
            value.type == registry_value::text)
            text = value.data;
        return true;
    };
    text.clear();
    if (!read(machineWide_) && machineWide_) read(false);
    return !text.empty();
}

bool Installer::getApplicationInstallLog(const char* name, std::string& path)
{
    std::string command;
    path = getUninstallString(name, command, 0) ? actionLogOf(command) : std::string();
    return !path.empty();
}

bool Installer::uninstallApplication(const char* name, int flags, InstallerUI* ui, const char* arguments)
{
    std::string own, command;
    if (!name) {
        if (getProductFullname(own) != 0) return false;
        name = own.c_str();
    }
    if (!getUninstallString(name, command, flags)) {
        PConsole::print(log_, "ERROR: Could not obtain uninstall string for uninstalling application: \"%s\"",
                        name);
        return false;
    }
    // Most are a command line; some products have written the bare path of a program, blanks and all.
    const int verbatim = platform::examine(command) ? 0 : runVerbatim;
    if (flags & withArguments)
        return !runProgram(
            {.file = command.c_str(), .arguments = arguments, .flags = runWait | runAsynchronous | verbatim},
            ui);
    const char* options = windowed_ ? "" : "-gui=0";
    platform::named_event start("TavroUninstallerStart"), end("TavroUninstallerEnd");
    if (runProgram({.file = command.c_str(), .arguments = options, .flags = verbatim}, ui)) return false;
    // It starts a copy of itself, which does the work.
    if (start.wait(60000)) end.wait(300000);
    return true;
}

bool Installer::openHelpURL()
{
    std::string address;
    if (getInstallHelpURL(address) != 0) {
        PConsole::print(log_, "WARNING: No help url is specified in the installation!");
        return false;
    }
    return !runProgram({.file = address.c_str(), .flags = runOpenDocument}, nullptr);
}
