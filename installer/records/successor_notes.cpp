#include "installer/records/successor_notes.h"

#include "installer/records/own_records.h"
#include "platform/replace_file.h"

#include <algorithm>

std::vector<std::string> foldersLeftOf(const ParsedActionLog& old)
{
    std::vector<std::string> records;
    for (const LogLine& line : old[ActionKind::dir]) {
        const std::vector<std::string> folders = line.newFolders();
        const auto left = std::ranges::find_if(
            folders, [](const std::string& folder) { return platform::examine(folder).has_value(); });
        if (left != folders.end()) records.push_back(std::to_string(folders.end() - left) + "\t" + *left);
    }
    return records;
}

void writeSuccessorNotes(const std::string& log, const ParsedActionLog& old)
{
    std::string text = old.descriptionPath + "\r\n" + old.backupPath + "\r\nNUMVARS\t" +
                       std::to_string(old[ActionKind::var].size()) + "\r\n";
    for (const ActionKind kind : {ActionKind::var, ActionKind::mount, ActionKind::cleanup})
        for (const LogLine& line : old[kind]) // a disk may be away by now
            text += line.text + "\r\n";
    for (const std::string& folders : foldersLeftOf(old))
        text += "DIR\t" + folders + "\r\n";
    writeRecord(unfinishedLogOf(log), text);
}

bool readSuccessorNotes(const std::string& log, ParsedActionLog& notes)
{
    if (readActionLog(unfinishedLogOf(log).c_str(), notes)) return false;
    for (const ActionKind kind : kindsFrom(ActionKind::var)) {
        const bool isNoted = kind == ActionKind::var || kind == ActionKind::mount ||
                             kind == ActionKind::cleanup || kind == ActionKind::dir;
        if (!isNoted && !notes[kind].empty()) return false;
    }
    return true;
}

void dropSuccessorNotes(const std::string& log)
{
    ParsedActionLog notes;
    if (readSuccessorNotes(log, notes)) platform::remove_file(unfinishedLogOf(log));
}

void removeSuccessorNotes(const std::string& log)
{
    ParsedActionLog notes;
    if (!readSuccessorNotes(log, notes)) return;
    platform::remove_remains_in(
        log.substr(0, log.find_last_of("/\\") + 1)); // of notes that were being written
    platform::remove_file(unfinishedLogOf(log));
    for (const LogLine& line : notes[ActionKind::dir] | std::views::reverse)
        for (const std::string& folder : line.newFolders())
            if (platform::remove_directory(folder) != 0) break;
}
