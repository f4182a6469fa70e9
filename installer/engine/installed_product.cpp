#include "installer/engine/installer.h"
#include "installer/system/errors.h"
#include "utility/files.h"

#include <algorithm>
#include <span>

// An installation as its action log tells of it.

using TUtils::ErrorCode;

ErrorCode Installer::parseInstallationLog(const char* path)
{
    constexpr const char* here = "Installer::parseInstallationLog";
    if (!path || !*path)
        return ErrorCode::make(here, -1, "The path to the installation log is nullptr or empty");
    PConsole::print(log_, "Parsing installation log");
    if (auto error = readActionLog(path, parsedActionLog_)) {
        return ErrorCode::make(here, -1, "Failed to open the uninstallation log file: %s (error: %s)", path,
                               error.newest()->message);
    }
    actionLogParsed_ = true;
    return {};
}

void Installer::clearParsedLog()
{
    parsedActionLog_ = {};
    actionLogParsed_ = false;
}

ErrorCode Installer::initValuesFromLogFile()
{
    constexpr const char* here = "Installer::initValuesFromLogFile";
    if (!actionLogParsed_) {
        return ErrorCode::make(
            here, -1, "ERROR: Could not initialize values from log file, because the log is not parsed!");
    }
    for (const TUtils::CharString& line : parsedActionLog_[ActionKind::var]) {
        std::string name, value;
        if (!splitVariable(line.view(), name, value)) {
            return ErrorCode::make(
                here, -1, "ERROR: Format error in variable format in log file (Read buff: %s)", line.c_str());
        }
        // What this installer wrote is a value, whatever it looks like.
        variables_.setVariable(name.c_str(), value.c_str(), nullptr, keepStoredFlags | textsAsGiven, nullptr);
    }
    return {};
}

ErrorCode Installer::initValuesFromLogWrapper()
{
    constexpr const char* here = "Installer::initValuesFromLogWrapper";
    std::string name, path;
    if (getProductFullname(name) != 0) return ErrorCode::make(here, -1, "ERROR: Obtaining app name");
    if (!getApplicationInstallLog(name.c_str(), path) || path.empty())
        return ErrorCode::make(here, -1, "ERROR: Obtaining actionlog filename (%s)", name.c_str());
    // One that was cut off has to go on where it was: its user's old files are there.
    if (!platform::examine(path) && hasUnfinishedLog(path)) path = unfinishedLogOf(path);
    if (auto error = parseInstallationLog(path.c_str())) return error;
    // What that run found out about itself says nothing about this one.
    const auto findings =
        std::span(controlVariableNames_).first<static_cast<int>(ControlVariable::mtllibDldDir)>();
    TUtils::CharStringArray& lines = parsedActionLog_[ActionKind::var];
    TUtils::CharStringArray choices;
    for (const TUtils::CharString& line : lines) {
        std::string variable, value;
        splitVariable(line.view(), variable, value);
        if (std::ranges::none_of(findings, [&](const auto& name) { return name.view() == variable; }))
            choices.append(line);
    }
    lines = std::move(choices);
    ErrorCode error = initValuesFromLogFile();
    clearParsedLog();
    return error;
}

void Installer::initUninstallFromLog(PConsole* console)
{
    const auto step = [&](const char* text) { PConsole::print(console, "Uninstall: %s", text); };
    if (!actionLogParsed_) throw InstallerError("ERROR: Uninstallation action file is NOT opened!");
    step("Reading installation file");
    const std::string path(parsedActionLog_.descriptionPath.view());
    if (!TUtils::fileExists(path.c_str()))
        throw InstallerError("ERROR: Unable to read installation file %s (error: %s)!", path.c_str(),
                             "it is missing");
    step("Parsing installation file");
    if (const auto error = description_.ParseFileStrict(path.c_str(), 127))
        throw InstallerError("ERROR: Error parsing installation file: %s", error.toString().c_str());
    step("Getting product description");
    if (readProductDescription() != 0) throw InstallerError("ERROR: Unable to get product description");
    step("Getting file sets");
    if (readFileSets() != 0) throw InstallerError("ERROR: Unable to get file sets");
    step("Initializing values from previous log");
    const auto error = initValuesFromLogFile();
    if (!error) return;
    PConsole::print(console, "%s", error.toString().c_str());
    step("Initializing default values");
    if (initDefaultValues() != 0) throw InstallerError("ERROR: Unable to initialize default values");
}
