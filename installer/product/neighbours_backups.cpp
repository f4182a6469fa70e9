#include "installer/product/neighbours.h"

#include <algorithm>

using TUtils::ErrorCode;

// A neighbour's backup has the files that it has replaced. Some of them were this product's, or this product
// had changed something in them.

void Neighbours::giveOldFile(const std::string& path, const std::string& oldFile, std::int64_t time)
{
    const Line heir = findHeir(LogLine::ofFile(ActionKind::file, true, path, time));
    if (heir.log) heir.log->toUndo[heir->path()].push_back({.path = path, .oldFile = oldFile});
}

// Who has found the file next has it with that change, or gets it from this product. Others have found
// another one.
bool Neighbours::removeFromBackups(const LaterChange& change)
{
    const std::vector<Line> later = findLater(change.path, change.time);
    for (const Line& file : later) {
        file.log->toUndo[file->path()].push_back(change);
        if (change.isTimeKnown()) break;
    }
    return !later.empty() && change.isTimeKnown();
}

std::vector<Neighbours::Line> Neighbours::findLater(const std::string& path, std::int64_t time) const
{
    std::vector<Line> later;
    for (const Line& file : allAt(path, files_))
        if (file->time() > time && (file.log->inherited.contains(file->path()) ||
                                    BackupFile::sumOfOld(file.log->backupPath(), file->path())))
            later.push_back(file);
    std::ranges::sort(later, {}, [](const Line& file) { return file->time(); });
    return later;
}

bool Neighbours::isReplacedSince(const std::string& path, std::int64_t time) const
{
    return !findLater(path, time).empty();
}

// Where the heir has replaced this product's file, its backup gets what this product had replaced, and its
// log the time of that. Others may have changed this product's file before the heir came: these changes go
// over to the old one.
ErrorCode Neighbours::changeBackup(Neighbour& heir, RecordTransaction& changes)
{
    FileChanges others;
    if (auto error = undoInBackup(heir, others, changes)) return error;
    if (heir.inherited.empty()) return {};
    if (auto error = BackupFile::passOn(ownBackup_, heir.backupPath(), heir.inherited, changes)) return error;
    std::set<std::string> paths;
    for (const auto& [path, file] : heir.inherited) {
        if (file.isKept) continue;
        if (!others[path].empty() || !heir.toUndo[path].empty()) paths.insert(path);
        const Line line = lineOf(heir, path);
        const bool isInBackup = line->isInBackup() && !file.isCreated;
        line.setRecord(LogLine::ofFile(*line->kind, isInBackup, path, file.time).record());
    }
    const auto edit = [&](const std::string& path, const std::string& copy) {
        undoOurs(heir, path, copy, true);
        repeat(others[path], copy, heir.inherited[path].time);
    };
    return paths.empty() ? ErrorCode() : BackupFile::change(heir.backupPath(), paths, edit, changes);
}

// BackupFile::passOn() knows this product's file by its content. So what was changed there goes first, and
// `others` gets it, but for this product's own changes.
ErrorCode Neighbours::undoInBackup(Neighbour& heir, FileChanges& others, RecordTransaction& changes)
{
    const std::vector<BackupFile::Record> records = BackupFile::recordsIn(ownBackup_);
    const auto edit = [&](const std::string& path, const std::string& copy) {
        const auto file = heir.inherited.find(path);
        const auto ours = std::ranges::find(records, file == heir.inherited.end() ? "" : file->second.path,
                                            &BackupFile::Record::path);
        if (ours == records.end()) return undoOurs(heir, path, copy, false);
        std::vector<LaterChange> later = findLaterChangesIn(copy, *ours, file->second.time,
                                                            lineOf(heir, path)->time()),
                                 theirs = later;
        while (!later.empty())
            undoLast(later, copy);
        if (!ours->isInstalled(sumOfFile(copy.c_str()))) return undoOurs(heir, path, copy, false); // it stays
        std::erase_if(theirs, [](const LaterChange& change) { return change.isOurs; });
        others[path] = theirs;
    };
    std::set<std::string> paths;
    for (const auto& [path, edits] : heir.toUndo)
        paths.insert(path);
    for (const auto& [path, file] : heir.inherited)
        if (edits_.contains(placeOf(path)) || ourEdits_.contains(placeOf(path))) paths.insert(path);
    return paths.empty() ? ErrorCode() : BackupFile::change(heir.backupPath(), paths, edit, changes);
}

// What this product had changed before it replaced the file is in the one that the heir gets, the rest in the
// one that the heir has.
void Neighbours::undoOurs(Neighbour& heir, const std::string& path, const std::string& copy,
                          bool isGiven) const
{
    const auto file = heir.inherited.find(path);
    const std::int64_t foundAt = isGiven ? file->second.time : lineOf(heir, path)->time();
    for (const LaterChange& change : heir.toUndo[path]) {
        const bool isBoth = !change.isTimeKnown() || file == heir.inherited.end();
        if (isBoth || (change.time < file->second.time) == isGiven)
            undo(change, copy, insertionsInto(path, foundAt));
    }
}

Neighbours::Line Neighbours::lineOf(const Neighbour& log, const std::string& path) const
{
    const auto files = allAt(path, files_);
    return *std::ranges::find(files, &log, &Line::log);
}
