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

void Neighbours::removeFromBackups(const LaterChange& change)
{
    const std::int64_t time = change.value ? change.value->time : 0;
    for (const Line& file : allAt(change.path, files_))
        if (file->time() > time && file->isInBackup() && platform::examine(file.log->backupPath()))
            file.log->toUndo[file->path()].push_back(change);
}

// Where the heir has replaced this product's file, its backup gets what this product had replaced. Others may
// have changed this product's file before the heir came: these changes go over to the old one.
ErrorCode Neighbours::changeBackup(Neighbour& heir, RecordTransaction& changes)
{
    FileChanges others;
    if (auto error = undoInBackup(heir, others, changes)) return error;
    if (heir.inherited.empty()) return {};
    if (auto error = BackupFile::passOn(ownBackup_, heir.backupPath(), heir.inherited, changes)) return error;
    std::set<std::string> paths;
    for (const auto& [path, edits] : others)
        if (!edits.empty() || !heir.toUndo[path].empty()) paths.insert(path);
    const auto edit = [&](const std::string& path, const std::string& copy) {
        undoOurs(heir, path, copy);
        repeat(others[path], copy, foundAt(heir, path));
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
        if (ours == records.end()) return undoOurs(heir, path, copy);
        std::vector<LaterChange> later = findLaterChangesIn(copy, *ours, file->second.time), theirs = later;
        while (!later.empty())
            undoLast(later, copy);
        if (!ours->isInstalled(sumOfFile(copy.c_str()))) return undoOurs(heir, path, copy); // it stays
        std::erase_if(theirs, [](const LaterChange& change) { return change.isOurs; });
        others[path] = theirs;
        // The old one has only what this product had changed before it replaced that.
        std::erase_if(heir.toUndo[path], [&](const LaterChange& change) {
            return change.value && change.value->time > foundAt(heir, path);
        });
    };
    std::set<std::string> paths;
    for (const auto& [path, edits] : heir.toUndo)
        paths.insert(path);
    for (const auto& [path, file] : heir.inherited)
        if (edits_.contains(placeOf(path)) || ourEdits_.contains(placeOf(path))) paths.insert(path);
    return paths.empty() ? ErrorCode() : BackupFile::change(heir.backupPath(), paths, edit, changes);
}

void Neighbours::undoOurs(Neighbour& heir, const std::string& path, const std::string& copy) const
{
    for (const LaterChange& change : heir.toUndo[path])
        undo(change, copy, insertionsInto(path));
}

// By this product, if the heir has got its line.
std::int64_t Neighbours::foundAt(const Neighbour& heir, const std::string& path) const
{
    const auto files = allAt(path, files_);
    return (*std::ranges::find(files, &heir, &Line::log))->time();
}
