#include "installer/product/neighbours.h"
#include "installer/system/file_copy.h"
#include "installer/system/file_modification.h"
#include "installer/system/undo_record.h"

#include <algorithm>

using TUtils::ErrorCode;

// Products change files that another one has put in the place of somebody's own.

void Neighbours::takeBack(const LaterChange& change, const std::string& copy,
                          const std::vector<std::string>& others) const
{
    if (!change.value) {
        removeInsertedLines(copy, change.lines, others);
        return;
    }
    SettingChange value = *change.value;
    value.place[0] = copy;
    system_.undoIniChange(value.record().c_str(), nullptr);
}

// Takes them back in a copy, the last one first, until that is what was installed.
std::vector<LaterChange> Neighbours::findLaterChanges(const BackupFile::Record& record) const
{
    const auto [first, last] = edits_.equal_range(placeOf(record.path));
    std::vector<LaterChange> changes;
    for (auto edit = first; edit != last; ++edit) {
        const LogLine& line = edit->second.log->lines()[edit->second.index];
        LaterChange change = {record.path, {}, {}};
        if (line.kind == ActionKind::ini)
            change.value = SettingChange::read(SettingChange::Kind::ini, recordOf(line.text));
        else
            change.lines = readInsertions(std::string(fieldsOf(line.text).back())).value_or("");
        if ((change.value && change.value->written) || !change.lines.empty())
            changes.push_back(std::move(change));
    }
    std::string copy;
    if (changes.empty() || temporaryFileName(copy) != 0) return {};
    // Each product adds its lines after its values.
    std::ranges::stable_sort(
        changes, {}, [](const LaterChange& change) { return change.value ? change.value->time : INT64_MAX; });
    const bool isCopied = !copyWhole(record.path, copy);
    const auto isInstalled = [&] { return record.isInstalled(sumOfFile(copy.c_str())); };
    std::vector<LaterChange> found;
    while (isCopied && !changes.empty() && !isInstalled()) {
        LaterChange change = std::move(changes.back());
        changes.pop_back();
        const auto before = sumOfFile(copy.c_str());
        std::vector<std::string> others;
        for (const LaterChange& other : changes)
            if (!other.value) others.push_back(other.lines);
        takeBack(change, copy, others);
        if (sumOfFile(copy.c_str()) != before) found.insert(found.begin(), std::move(change));
    }
    if (!isInstalled()) found.clear();
    platform::remove_file(copy);
    return found;
}

void Neighbours::repeat(const std::vector<LaterChange>& changes)
{
    for (const LaterChange& change : changes) {
        if (!change.value) {
            std::vector<std::string> others = insertionsInto(change.path);
            std::erase(others, change.lines);
            removeInsertedLines(change.path, change.lines, others); // the old file may have them already
            system_.modifyFileAddAfter(change.path.c_str(), change.lines, nullptr);
            continue;
        }
        const SettingChange& value = *change.value;
        const auto log = [&](const std::string& undo) {
            forEach(ActionKind::ini, [&](Line line, std::string_view text) {
                const auto other = SettingChange::read(value.kind, recordOf(text));
                if (other && other->isSamePlace(value) && other->time == value.time)
                    line.log->setRecord(line.index, undo);
                return true;
            });
            return true;
        };
        system_.changeIniFile(value.place[0].c_str(), value.place[1].c_str(), value.place[2].c_str(),
                              value.written->c_str(), log, nullptr, false, nullptr);
    }
}

void Neighbours::takeFromOldFiles(const LaterChange& change)
{
    const auto [first, last] = files_.equal_range(placeOf(change.path));
    for (auto file = first; file != last; ++file) {
        const InstalledLog* const log = file->second.log;
        const std::string_view line = log->lines()[file->second.index].text;
        const auto found = WrittenLine::find(line);
        const bool isLater = found && (!change.value || found->time > change.value->time);
        if (!isLater || !isInBackup(line) || !platform::examine(log->backupPath())) continue;
        const std::string path(splitRecord(recordOf(firstLineOf(line))).second);
        changedOldFiles_[log][path].push_back(change);
    }
}

ErrorCode Neighbours::changeOldFiles(const std::string& backup, const OldFileChanges& files,
                                     RecordChanges& changes) const
{
    std::set<std::string> paths;
    for (const auto& [path, edits] : files)
        paths.insert(path);
    const auto edit = [&](const std::string& path, const std::string& copy) {
        for (const LaterChange& change : files.at(path))
            takeBack(change, copy, insertionsInto(path));
    };
    return BackupFile::change(backup, paths, edit, changes);
}
