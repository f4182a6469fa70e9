/*
 * Reads the action logs of earlier installations and takes from them what a new installation or an
 * uninstallation needs. readActionLog sorts the lines by kind and drops the actions that the log
 * itself takes back, and addUnfinishedLog merges in the log of a run that was cut off. The
 * Installer methods share parsedActionLog_ and actionLogParsed_: parseInstallationLog has to
 * succeed before initValuesFromLogFile or initUninstallFromLog can work, and clearParsedLog ends
 * that state. readLogVariable stands apart and reads a file by itself.
 */
#include "installer/engine/errors.h"
#include "installer/engine/installer.h"
#include "installer/payload/installer_files.h"
#include "platform/file_access.h"
#include "platform/replace_file.h"
#include "utility/error_text.h"
#include "utility/file_stream.h"
#include "utility/files.h"
#include "utility/path.h"

#include <algorithm>
#include <set>
#include <span>
#include <vector>

// Action logs of earlier installations.

using TUtils::ErrorCode;

namespace {

constexpr std::string_view blanks = " \t\n\r\v\f";

// In the order in which a line is compared with them. A longer word that begins like one counts as that.
constexpr struct {
    std::string_view word;
    ActionKind kind;
} kinds[] = {
    {"MODIFYFILE", ActionKind::modifyFile},
    {"DIR", ActionKind::dir},
    {"FILE", ActionKind::file},
    {"ENV", ActionKind::env},
    {"INI", ActionKind::ini},
    {"SHORTCUT", ActionKind::shortcut},
    {"FIREWALL", ActionKind::firewall},
    {"VAR", ActionKind::var},
    {"REGKEY", ActionKind::regKey},
    {"REGVAL", ActionKind::regVal},
};

// Lines without their ends. Blanks behind a path or a value belong to it. A line that lacks its end was cut
// off, and its path is another one now: only the two at the start may do without.
std::vector<std::string_view> linesOf(std::string_view text)
{
    // The views point into text, so its buffer has to outlive them.
    std::vector<std::string_view> lines;
    while (!text.empty()) {
        const std::size_t end = std::min(text.find('\n'), text.size());
        // In "a\nb\nDIR\t/op" the last piece is dropped, as two lines are there already. In "a\nb"
        // the b is kept.
        if (end == text.size() && lines.size() > 1) break;
        std::string_view line = text.substr(0, end);
        while (line.ends_with('\r'))
            line.remove_suffix(1);
        // For a line of blanks find_first_not_of gives npos, and taking the size instead empties
        // the line. It is still added, so that the lines after it keep their places.
        line.remove_prefix(std::min(line.find_first_not_of(" \t\v\f"), line.size()));
        lines.push_back(line);
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return lines;
}

std::string_view trimmed(std::string_view text)
{
    // Leading blanks need no care here, since linesOf has cut them.
    const std::size_t last = text.find_last_not_of(blanks);
    return last == text.npos ? std::string_view() : text.substr(0, last + 1);
}

// "VAR", a tab, the name, a tab, the value, which may be missing. False for other lines.
bool splitVariable(std::string_view line, std::string& name, std::string& value)
{
    constexpr std::string_view start = "VAR\t";
    if (!line.starts_with(start)) return false;
    line.remove_prefix(start.size());
    // Without a tab the whole rest is the name and the value is empty. In "VAR\tA\tb\tc" the name
    // is A and the value is b, as it ends at the next tab.
    const std::size_t tab = std::min(line.find('\t'), line.size());
    name = line.substr(0, tab);
    const std::string_view rest = line.substr(std::min(tab + 1, line.size()));
    value = rest.substr(0, rest.find('\t'));
    // A name may have 1 to 1023 bytes and a value up to 1559. Both strings are filled even if
    // these limits make the result false.
    return !name.empty() && name.size() < 1024 && value.size() < 1560;
}

} // namespace

ErrorCode readActionLog(const char* path, ParsedActionLog& log)
{
    FileBytes file;
    if (auto error = InstallerFileUtils::readFileBuf(path, file)) return error;
    // Cleared after the reading, so a file that cannot be read leaves log as it was.
    log = {};
    const std::vector<std::string_view> lines = linesOf(file.view());
    // Also true for an empty file.
    log.isCut = !file.view().ends_with('\n');
    if (!lines.empty()) log.descriptionPath = trimmed(lines[0]);
    if (lines.size() > 1) log.backupPath = trimmed(lines[1]);
    // The kinds in the order of their lines. log keeps each kind apart, so it could not tell which
    // action came last.
    std::vector<ActionKind> order;
    for (std::size_t i = 2; i < lines.size(); ++i) {
        if (lines[i].starts_with(takenBack)) {
            // After one DIR and two FILE lines, a count of 2 removes both files and leaves
            // lineCount at 1. A count that is too high stops when no action is left, and a text
            // that is no number gives 0 and removes nothing.
            int count = std::atoi(std::string(lines[i].substr(takenBack.size())).c_str());
            for (; count > 0 && !order.empty(); --count, --log.lineCount) {
                TUtils::CharStringArray& ofKind = log[order.back()];
                ofKind.resize(ofKind.length() - 1);
                order.pop_back();
            }
            continue;
        }
        const auto kind =
            std::ranges::find_if(kinds, [&](const auto& entry) { return lines[i].starts_with(entry.word); });
        // Lines of other kinds are not counted, so a number of actions taken back must not include
        // them either.
        if (kind == std::end(kinds)) continue;
        log[kind->kind].append(lines[i]);
        order.push_back(kind->kind);
        ++log.lineCount;
    }
    if (!order.empty()) log.lastKind = order.back();
    return {};
}

std::string unfinishedLogOf(const std::string& path)
{
    return path + ".part";
}

bool hasUnfinishedLog(const std::string& path)
{
    // Somebody else's could have any file removed. Installers run as root.
    const std::string place = unfinishedLogOf(path);
    const auto access = platform::examine_access(place);
    return access && access->owner == 0 && !platform::is_link(place);
}

// Adds to log the lines that the unfinished log has beyond it, with the exceptions below, and
// returns those additions. Without a usable unfinished log the result is empty and log is
// unchanged.
ParsedActionLog addUnfinishedLog(const std::string& path, ParsedActionLog& log, PConsole* console)
{
    const std::string place = unfinishedLogOf(path);
    ParsedActionLog unfinished, added;
    if (!hasUnfinishedLog(path) || readActionLog(place.c_str(), unfinished)) return added;
    PConsole::print(console, "The last installation was cut off. Its log is read: %s", place.c_str());
    std::set<std::string_view> folders;
    for (const ActionKind kind : {ActionKind::dir, ActionKind::file})
        for (const TUtils::CharString& line : unfinished[kind]) {
            // "DIR\t/opt/app/lib" gives the path /opt/app/lib and the folder /opt/app/. A path
            // without a separator gives an empty folder. The set holds views into unfinished,
            // which has to outlive it.
            const std::string_view written = line.view().substr(line.view().rfind('\t') + 1);
            folders.insert(written.substr(0, written.find_last_of("/\\") + 1));
        }
    for (const std::string_view folder : folders)
        if (TUtils::isAbsolutePath(std::string(folder).c_str())) platform::remove_remains_in(folder);
    for (int i = 0; i < actionKindCount; ++i) {
        const auto kind = static_cast<ActionKind>(i);
        const TUtils::CharStringArray& lines = unfinished[kind];
        std::set<std::string_view> known;
        for (const TUtils::CharString& line : log[kind])
            known.insert(line.view());
        // The last file may not have been written yet, and then its user's old one is there.
        const int count = lines.length() - (kind == ActionKind::file && unfinished.lastKind == kind);
        // If there are five FILE lines and the last action was a file, count is 4. Variables are
        // left out altogether, and so are files logged as "FILE\tOVER".
        for (int j = 0; j < count && kind != ActionKind::var; ++j)
            if (!lines[j].view().starts_with("FILE\tOVER") && !known.contains(lines[j].view()))
                added[kind].append(lines[j]);
    }
    // The sets above hold views into log, so it is not appended to until the comparing is done.
    // lineCount grows along, to stay the number of lines over the kinds.
    for (int i = 0; i < actionKindCount; ++i)
        for (const TUtils::CharString& line : added[static_cast<ActionKind>(i)]) {
            log[static_cast<ActionKind>(i)].append(line);
            ++log.lineCount;
        }
    return added;
}

// If the reading fails, a log that was parsed earlier and its flag stay as they were.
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

// Both members are reset together, since the flag is what initValuesFromLogFile and
// initUninstallFromLog test before they use the log.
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
        // The first bad line ends the loop, and the variables set before it keep their new values.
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
        // The result is not looked at. A line that does not split is kept, unless its name is
        // among the findings, and initValuesFromLogFile then reports it.
        splitVariable(line.view(), variable, value);
        // The findings are the control variables that come before mtllibDldDir, so the order of
        // that enumeration decides what is carried over. mtllibDldDir itself and those behind it
        // are kept.
        if (std::ranges::none_of(findings, [&](const auto& name) { return name.view() == variable; }))
            choices.append(line);
    }
    lines = std::move(choices);
    ErrorCode error = initValuesFromLogFile();
    // Done after an error too. The log has lost some of its VAR lines above, so it must not serve
    // a later step as if it were whole.
    clearParsedLog();
    return error;
}

// Takes the first match among the lines that follow NUMVARS. When the result is false, value is
// unchanged.
bool Installer::readLogVariable(const char* path, const char* name, std::string& value)
{
    FileBytes file;
    if (!path || !name || InstallerFileUtils::readFileBuf(path, file)) return false;
    const std::vector<std::string_view> lines = linesOf(file.view());
    constexpr std::string_view countWord = "NUMVARS";
    const auto head =
        std::ranges::find_if(lines, [&](std::string_view line) { return line.starts_with(countWord); });
    if (head == lines.end()) return false;
    const std::string number(head->substr(countWord.size()));
    // Base 0 also accepts 0x10 for 16, and reads 010 as 8. Without digits the count is 0 and
    // nothing is found.
    const long count = std::strtol(number.c_str(), nullptr, 0);
    auto line = head + 1;
    // The count covers lines of whatever sort, so one that is no variable uses up a place too.
    for (long i = 0; i < count && line != lines.end(); ++i, ++line) {
        std::string found, text;
        if (!splitVariable(*line, found, text) || found != name) continue;
        value = text;
        return true;
    }
    return false;
}

// The steps build on each other: the log names the description file, which is parsed before the
// product description and the file sets are read, and the logged variables come after them. A
// failure up to there throws InstallerError.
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
    // Variables that cannot be read do not stop the uninstallation. The error is printed and the
    // default values are initialized instead, after whatever the log had set before its bad line.
    if (!error) return;
    PConsole::print(console, "%s", error.toString().c_str());
    step("Initializing default values");
    if (initDefaultValues() != 0) throw InstallerError("ERROR: Unable to initialize default values");
}
