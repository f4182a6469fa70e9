#include "installer/records/installed_log.h"

#include "installer/payload/installer_files.h"
#include "installer/records/backup_file.h"
#include "installer/records/own_records.h"
#include "installer/records/temporary_file.h"
#include "installer/system/file_modification.h"
#include "platform/path.h"

#include <algorithm>

namespace {

// What the products of these logs have added to a file, unless one of them has replaced it since.
std::vector<InsertionGroup> findInsertions(const std::string& file, const std::vector<std::string>& logs)
{
    std::vector<LogLine> added;
    std::int64_t replaced = 0;
    for (const std::string& path : logs) {
        ParsedActionLog log;
        if (readActionLog(path.c_str(), log)) continue;
        for (const LogLine& line : log[ActionKind::file])
            if (line.isInBackup() && line.time() > replaced && platform::is_same_place(line.path(), file))
                replaced = line.time();
        for (LogLine& line : log[ActionKind::modifyFile])
            if (platform::is_same_place(line.path(), file)) added.push_back(std::move(line));
    }
    std::vector<InsertionGroup> groups;
    for (const LogLine& line : added)
        if (line.time() == 0 || line.time() > replaced)
            readInsertionGroups(line.addedLines().value_or(""), groups);
    return groups;
}

bool isInserted(const LogLine& line, const std::vector<std::string>& others)
{
    std::vector<InsertionGroup> groups;
    FileLineModifier file;
    if (!readInsertionGroups(line.addedLines().value_or(""), groups) || !file.open(line.path())) return true;
    const std::string text = file.text();
    file.removeInsertions(groups, findInsertions(line.path(), others));
    return file.text() != text;
}

// They may have replaced it since.
bool haveFound(const SettingChange& change, ActionKind kind, const std::vector<std::string>& others)
{
    const auto isIn = [&](const std::string& path) {
        ParsedActionLog log;
        if (readActionLog(path.c_str(), log)) return false;
        return std::ranges::any_of(log[kind], [&](const LogLine& line) {
            const auto found = line.setting();
            return found && found->isSamePlace(change) && found->time > change.time &&
                   found->old == change.written;
        });
    };
    return std::ranges::any_of(
        others, [&](const std::string& path) { return isIn(path) || isIn(unfinishedLogOf(path)); });
}

bool isMade(const LogLine& line, const std::vector<std::string>& others)
{
    switch (*line.kind) {
    case ActionKind::file:
    case ActionKind::shortcut:
        return platform::examine(line.path()).has_value();
    case ActionKind::modifyFile:
        return isInserted(line, others);
    case ActionKind::env:
    case ActionKind::ini:
    case ActionKind::regVal: {
        const auto change = line.setting();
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

std::optional<InstalledLog> InstalledLog::read(const std::string& path)
{
    platform::file lock;
    FileBytes file;
    if (!isOwnRecord(path) || !lockFile(path, lock) ||
        InstallerFileUtils::readFileBuf(path.c_str(), file, PFileStream::own) ||
        BackupFile::isBackup(file.view()))
        return {};
    InstalledLog log;
    const std::size_t end = file.view().rfind('\n') + 1;
    log.path_ = path;
    log.lines_ = splitActionLog(file.view().substr(0, end));
    log.rest_ = file.view().substr(end);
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
    for (LogLine& line : log->lines_)
        if (line.isGivenBack()) line.kind.reset();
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
int InstalledLog::noteUnmade(const std::string& path, std::vector<std::string> logs)
{
    std::erase(logs, path); // an earlier installation may have added the same lines
    auto log = read(unfinishedLogOf(path));
    if (!log) return 0;
    auto& lines = log->lines_;
    int count = 0;
    for (auto line = lines.rbegin(); line != lines.rend() && line->kind; ++line, ++count)
        if (isMade(*line, logs)) break;
    if (count == 0) return 0;
    lines.emplace_back(std::string(takenBack) + std::to_string(count));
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

std::int64_t InstalledLog::foundAt(const std::string& file) const
{
    const auto line = std::ranges::find_if(lines_, [&](const LogLine& one) {
        return one.isFile() && platform::is_same_place(one.path(), file);
    });
    return line == lines_.end() ? 0 : line->time();
}

void InstalledLog::setRecord(LogLine& line, std::string_view record)
{
    line = LogLine(*line.kind, record);
    isChanged_ = true;
}

void InstalledLog::insertFirst(const LogLine& line)
{
    const auto first = std::ranges::find(lines_, line.kind, &LogLine::kind);
    const auto known = std::ranges::find(lines_, line.text, &LogLine::text);
    if (known == first && known != lines_.end()) return;
    if (known == lines_.end())
        lines_.insert(first, line);
    else if (known->kind)
        lines_.splice(first, lines_, known);
    else
        return; // it was taken back
    isChanged_ = true;
}

void InstalledLog::remove(const LogLine& line)
{
    isChanged_ = std::erase(lines_, line) > 0 || isChanged_;
}
