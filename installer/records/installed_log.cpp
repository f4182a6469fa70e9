#include "installer/records/installed_log.h"

#include "installer/payload/installer_files.h"
#include "installer/records/backup_file.h"
#include "installer/records/logged_settings.h"
#include "installer/records/own_records.h"
#include "installer/system/file_modification.h"

#include <algorithm>

namespace {

// What the products of these logs have added to a file.
std::vector<InsertionGroup> findInsertions(const std::string& file, const std::vector<std::string>& logs)
{
    std::vector<InsertionGroup> groups;
    const auto target = platform::examine(file);
    for (const std::string& path : logs) {
        ParsedActionLog log;
        if (readActionLog(path.c_str(), log)) continue;
        for (const TUtils::CharString& line : log[ActionKind::modifyFile]) {
            const auto fields = fieldsOf(line.view());
            const auto other = fields.size() > 2 ? platform::examine(fields[2]) : std::nullopt;
            if (!target || !other || other->identity != target->identity) continue;
            if (const auto lines = log.insertionOf(std::string(recordOf(line.view()))))
                readInsertionGroups(*lines, groups);
        }
    }
    return groups;
}

// True while a file has the lines of a MODIFYFILE. Those stand in the line before.
bool isInserted(std::string_view line, std::string_view before, const std::vector<std::string>& others)
{
    const auto fields = fieldsOf(line);
    std::vector<InsertionGroup> groups;
    FileLineModifier file;
    if (fields.size() < 3 || !before.starts_with(insertedLines) ||
        !readInsertionGroups(unescapedField(before.substr(before.rfind('\t') + 1)), groups) ||
        !file.open(std::string(fields[2])))
        return true;
    const std::string text = file.text();
    file.removeInsertions(groups, findInsertions(std::string(fields[2]), others));
    return file.text() != text;
}

// They may have replaced it since.
bool haveFound(const SettingChange& change, ActionKind kind, const std::vector<std::string>& others)
{
    const auto isIn = [&](const std::string& path) {
        ParsedActionLog log;
        if (readActionLog(path.c_str(), log)) return false;
        return std::ranges::any_of(log[kind], [&](const TUtils::CharString& line) {
            const auto found = SettingChange::read(change.kind, recordOf(line.view()));
            return found && found->isSamePlace(change) && found->time > change.time &&
                   found->old == change.written;
        });
    };
    return std::ranges::any_of(
        others, [&](const std::string& path) { return isIn(path) || isIn(unfinishedLogOf(path)); });
}

// The line before it may belong to it.
bool isMade(const LogLine& line, std::string_view before, const std::vector<std::string>& others)
{
    switch (*line.kind) {
    case ActionKind::file:
    case ActionKind::shortcut:
        return platform::examine(pathIn(line.text)).has_value();
    case ActionKind::modifyFile:
        return isInserted(line.text, before, others);
    case ActionKind::env:
    case ActionKind::ini:
    case ActionKind::regVal: {
        const auto change = SettingChange::read(settingKindOf(*line.kind), recordOf(line.text));
        return !change || change->isInEffect() || haveFound(*change, *line.kind, others);
    }
    case ActionKind::var:
    case ActionKind::mount:
    case ActionKind::cleanup:
    case ActionKind::dir:
    case ActionKind::firewall:
    case ActionKind::regKey:
        break;
    }
    return true;
}

} // namespace

bool lockInstalledLog(const std::string& path, platform::file& lock)
{
    return lock.open(path, platform::open_mode::read) == 0 && lock.try_lock(true);
}

std::optional<InstalledLog> InstalledLog::read(const std::string& path)
{
    platform::file lock;
    FileBytes file;
    if (!isOwnRecord(path) || !lockInstalledLog(path, lock) ||
        InstallerFileUtils::readFileBuf(path.c_str(), file, PFileStream::own) ||
        BackupFile::isBackup(file.view()))
        return {};
    InstalledLog log;
    const std::size_t end = file.view().rfind('\n') + 1;
    log.path_ = path;
    log.lines_ = splitActionLog(file.view().substr(0, end));
    log.rest_ = file.view().substr(end);
    const auto gone = undoneLines(log.lines_);
    for (LogLine& line : log.lines_)
        if (gone.contains(line.text)) line.kind.reset();
    return log.lines_.size() > 1 ? std::optional(std::move(log)) : std::nullopt;
}

std::optional<InstalledLog> InstalledLog::open(const std::string& path)
{
    auto log = read(path);
    // An uninstallation that went well has left a log without its description.
    if (log && !platform::examine(log->descriptionPath())) log.reset();
    return log;
}

std::optional<InstalledLog> InstalledLog::openUnfinished(const std::string& path)
{
    auto log = read(unfinishedLogOf(path));
    if (!log || log->backupPath().empty() || log->isUnsettled()) return {};
    std::vector<LogLine*> changes;
    for (LogLine& line : log->lines_) {
        if (line.kind) changes.push_back(&line);
        if (isGivenBack(line.text)) line.kind.reset();
        if (!line.text.starts_with(takenBack)) continue;
        int count = std::atoi(line.text.substr(takenBack.size()).c_str());
        for (; count > 0 && !changes.empty(); --count, changes.pop_back())
            changes.back()->kind.reset();
    }
    return log;
}

std::optional<InstalledLog> InstalledLog::openUnsettled(const std::string& path)
{
    auto log = read(unfinishedLogOf(path));
    return log && log->isUnsettled() ? std::move(log) : std::nullopt;
}

bool InstalledLog::isUnsettled() const
{
    return !backupPath().empty() && isOwnRecord(backupPath() + BackupFile::unfinished);
}

// The log names a change before it is made, and variables all at once.
int InstalledLog::noteUnmade(const std::string& path, const std::vector<std::string>& logs)
{
    auto log = read(unfinishedLogOf(path));
    if (!log) return 0;
    auto& lines = log->lines_;
    int count = 0;
    for (auto line = lines.rbegin(); line != lines.rend() && line->kind; ++line, ++count)
        if (isMade(*line, std::next(line)->text, logs)) break;
    if (count == 0) return 0;
    lines.push_back({{}, std::string(takenBack) + std::to_string(count)});
    log->isChanged_ = true;
    return log->save();
}

std::string InstalledLog::text() const
{
    std::string text;
    for (const LogLine& line : lines_)
        text += line.text + "\r\n";
    return text + rest_;
}

int InstalledLog::save()
{
    const int error = isChanged_ ? writeRecord(path_, text()) : 0;
    if (error == 0) isChanged_ = false;
    return error;
}

void InstalledLog::setRecord(LogLine& line, std::string_view record)
{
    line.text = line.text.substr(0, line.text.find('\t') + 1).append(record);
    isChanged_ = true;
}

void InstalledLog::insertFirst(ActionKind kind, std::string_view line)
{
    const auto first = std::ranges::find(lines_, std::optional(kind), &LogLine::kind);
    const auto known = std::ranges::find(lines_, line, &LogLine::text);
    if (known == first && known != lines_.end()) return;
    if (known == lines_.end())
        lines_.insert(first, {kind, std::string(line)});
    else if (known->kind)
        lines_.splice(first, lines_, known);
    else
        return; // it was taken back
    isChanged_ = true;
}

void InstalledLog::remove(std::string_view line)
{
    const auto isIt = [&](const LogLine& one) { return one.kind && one.text == line; };
    isChanged_ = std::erase_if(lines_, isIt) > 0 || isChanged_;
}
