#include "installer/records/installed_log.h"

#include "installer/payload/installer_files.h"
#include "installer/records/backup_file.h"
#include "installer/records/own_records.h"

#include <algorithm>

bool lockInstalledLog(const std::string& path, platform::file& lock)
{
    return lock.open(path, platform::open_mode::read) == 0 && lock.try_lock(true);
}

std::optional<InstalledLog> InstalledLog::read(const std::string& path)
{
    platform::file lock;
    FileBytes file;
    if (!isOwnRecord(path) || !lockInstalledLog(path, lock) ||
        InstallerFileUtils::readFileBuf(path.c_str(), file, PFileStream::own))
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

std::optional<InstalledLog> InstalledLog::openUnfinished(const std::string& path, PConsole* console)
{
    auto log = read(unfinishedLogOf(path));
    std::string failure;
    if (!log || log->backupPath().empty() ||
        !BackupFile::restoreUnfinished(log->backupPath() + BackupFile::unfinished, console, failure))
        return {};
    for (LogLine& line : log->lines_)
        if (isInBackup(line.text)) line.kind.reset();
    return log;
}

int InstalledLog::save()
{
    if (!isChanged_) return 0;
    std::string text;
    for (const LogLine& line : lines_)
        text += line.text + "\r\n";
    text += rest_;
    const int error = writeRecord(path_, text);
    if (error == 0) isChanged_ = false;
    return error;
}

void InstalledLog::setRecord(std::size_t line, std::string_view record)
{
    std::string& text = lines_[line].text;
    text = text.substr(0, text.find('\t') + 1).append(record);
    isChanged_ = true;
}

void InstalledLog::insertFirst(ActionKind kind, std::string_view line)
{
    if (std::ranges::count(lines_, line, &LogLine::text) > 0) return;
    const auto first = std::ranges::find(lines_, std::optional(kind), &LogLine::kind);
    lines_.insert(first, {kind, std::string(line)});
    isChanged_ = true;
}
