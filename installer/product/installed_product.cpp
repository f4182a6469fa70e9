#include "installer/product/installed_product.h"

#include "installer/product/initial_values.h"
#include "installer/records/own_records.h"
#include "installer/system/errors.h"
#include "installer/system/uninstall_entries.h"
#include "utility/files.h"

#include <algorithm>
#include <span>

using TUtils::ErrorCode;

ErrorCode parseInstallationLog(Product& product, const char* path)
{
    constexpr const char* here = "Installer::parseInstallationLog";
    if (!path || !*path)
        return ErrorCode::make(here, -1, "The path to the installation log is nullptr or empty");
    PConsole::print(product.settings.log, "Parsing installation log");
    if (auto error = readActionLog(path, product.log)) {
        return ErrorCode::make(here, -1, "Failed to open the uninstallation log file: %s (error: %s)", path,
                               error.newest()->message);
    }
    product.isInstalled = true;
    return {};
}

ErrorCode initValuesFromLogFile(Product& product)
{
    constexpr const char* here = "Installer::initValuesFromLogFile";
    if (!product.isInstalled) {
        return ErrorCode::make(
            here, -1, "ERROR: Could not initialize values from log file, because the log is not parsed!");
    }
    for (const LogLine& line : product.log[ActionKind::var]) {
        std::string name, value;
        if (!splitVariable(line.text, name, value)) {
            return ErrorCode::make(here, -1,
                                   "ERROR: Format error in variable format in log file (Read buff: %s)",
                                   line.text.c_str());
        }
        // What this installer wrote is a value, whatever it looks like.
        product.description.variables.setVariable(name.c_str(), value.c_str(), nullptr,
                                                  keepStoredFlags | textsAsGiven, nullptr);
    }
    return {};
}

std::string findLastLog(Product& product, const std::string& name)
{
    std::string registered;
    if (!product.system.getApplicationInstallLog(name.c_str(), registered)) return {};
    // An update that was cut off has to go on where it was: its user's old files are there.
    const std::vector<std::string> noted = product.system.findNotedLogs(name);
    const auto last = std::find_if(noted.rbegin(), noted.rend(), [](const std::string& log) {
        return platform::examine(log) || hasUnfinishedLog(log);
    });
    return last == noted.rend() ? registered : *last;
}

std::string readableLog(const std::string& log)
{
    return !platform::examine(log) && hasUnfinishedLog(log) ? unfinishedLogOf(log) : log;
}

ErrorCode initValuesFromLogWrapper(Product& product)
{
    constexpr const char* here = "Installer::initValuesFromLogWrapper";
    std::string name, path;
    if (product.description.getProductFullname(name) != 0)
        return ErrorCode::make(here, -1, "ERROR: Obtaining app name");
    path = readableLog(findLastLog(product, name));
    if (path.empty())
        return ErrorCode::make(here, -1, "ERROR: Obtaining actionlog filename (%s)", name.c_str());
    if (auto error = parseInstallationLog(product, path.c_str())) return error;
    // What that run found out about itself says nothing about this one.
    const auto findings = product.description.findings();
    std::erase_if(product.log[ActionKind::var], [&](const LogLine& line) {
        std::string variable, value;
        splitVariable(line.text, variable, value);
        return std::ranges::any_of(findings, [&](const auto& name) { return name.view() == variable; });
    });
    ErrorCode error = initValuesFromLogFile(product);
    product.log = {};
    product.isInstalled = false;
    return error;
}

std::string findOlderLog(Product& product)
{
    std::string name, log, description;
    ParsedActionLog named;
    if (product.description.getInstallLogFile(log) != 0 || isOwnRecord(log)) return log;
    if (product.description.getProductFullname(name) != 0 ||
        !product.system.getApplicationInstallLog(name.c_str(), log) || readActionLog(log.c_str(), named))
        return {};
    product.description.getUninstallXmlFile(description);
    const auto own = platform::examine(description), found = platform::examine(named.descriptionPath);
    return own && found && own->identity == found->identity ? log : std::string();
}

void findStore(Product& product)
{
    std::string name, log;
    product.description.getProductFullname(name);
    product.description.getInstallLogFile(log);
    product.settings.machineWide = isInstalledForAll(name, log).value_or(product.settings.machineWide);
}

void initUninstallFromLog(Product& product, PConsole* console)
{
    const auto step = [&](const char* text) { PConsole::print(console, "Uninstall: %s", text); };
    if (!product.isInstalled) throw InstallerError("ERROR: Uninstallation action file is NOT opened!");
    step("Reading installation file");
    const std::string& path = product.log.descriptionPath;
    if (!TUtils::fileExists(path.c_str()))
        throw InstallerError("ERROR: Unable to read installation file %s (error: %s)!", path.c_str(),
                             "it is missing");
    step("Parsing installation file");
    if (const auto error = parseOwnXml(product.description.tree, path.c_str(), 127))
        throw InstallerError("ERROR: Error parsing installation file: %s", error.toString().c_str());
    step("Getting product description");
    if (product.description.readProductDescription() != 0)
        throw InstallerError("ERROR: Unable to get product description");
    step("Getting file sets");
    if (product.files.readFileSets() != 0) throw InstallerError("ERROR: Unable to get file sets");
    step("Initializing values from previous log");
    const auto error = initValuesFromLogFile(product);
    findStore(product);
    if (!error) return;
    PConsole::print(console, "%s", error.toString().c_str());
    step("Initializing default values");
    if (initDefaultValues(product) != 0) throw InstallerError("ERROR: Unable to initialize default values");
}
