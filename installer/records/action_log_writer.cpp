#include "installer/records/action_log_writer.h"

#include "installer/payload/installer_files.h"
#include "installer/records/action_log.h"
#include "platform/mount_point.h"

#include <algorithm>

using TUtils::ErrorCode;

ErrorCode ActionLogWriter::start(const char* path)
{
    path_ = path;
    lines_ = 0;
    starts_.clear();
    withdrawn_.clear();
    folders_.clear();
    disks_.clear();
    setPrefix(0);
    return open(path, 0);
}

void ActionLogWriter::moveTo(const std::string& path)
{
    if (getError() || flush() || close()) return; // its place has to name the folder that was made for it
    if (platform::move_file(path_, path) == 0) path_ = path;
    open(path_.c_str(), PFileStream::append | PFileStream::own).release();
}

ErrorCode ActionLogWriter::add(const LogLine& line)
{
    if (auto error = getError()) return error;
    const std::string_view first = WrittenLine::find(line.text) ? firstLineOf(line.text) : line.text;
    if (first.find_first_of("\r\n") != first.npos)
        return ErrorCode::make("ActionLogWriter::add", -1, "There is a line break in the text");
    printLine(line.text.c_str());
    return getError();
}

void ActionLogWriter::nameDisks(std::string_view path)
{
    const std::string folder(path.substr(0, path.find_last_of("/\\") + 1));
    if (folder.empty() || !folders_.insert(folder).second) return;
    for (const std::string& disk : platform::find_mount_points(folder))
        if (!breaksActionLog(disk) && !disks_.contains(disk)) printLine(("MOUNT\t" + disk).c_str());
}

void ActionLogWriter::write(const char* bytes, int length)
{
    const std::string_view text(bytes, static_cast<std::size_t>(length));
    const LogLine line(text.substr(0, text.find_last_not_of("\r\n") + 1));
    if (line.kind == ActionKind::mount) disks_.emplace(line.record());
    nameDisks(line.path());
    starts_.push_back(lines_ + 1);
    lines_ += static_cast<int>(std::count(bytes, bytes + length, '\n'));
    PFileConsole::write(bytes, length);
}

void ActionLogWriter::takeLastBack(int count)
{
    if (count <= 0) return;
    printLine((std::string(takenBack) + std::to_string(count)).c_str());
    const std::size_t first = starts_.size() - 1 - static_cast<std::size_t>(count);
    for (int line = starts_[first]; line <= lines_; ++line)
        withdrawn_.insert(line);
    starts_.resize(first);
}

void ActionLogWriter::addForUnfinished(const LogLine& line)
{
    printLine(line.text.c_str());
    for (int number = starts_.back(); number <= lines_; ++number)
        withdrawn_.insert(number);
}

ErrorCode ActionLogWriter::read(const std::string& backupPath, std::string& text) const
{
    FileBytes file;
    if (auto error = InstallerFileUtils::readFileBuf(path_.c_str(), file, PFileStream::own)) return error;
    const std::string_view whole = file.view();
    text.clear();
    // A last line without an end is the one that failed.
    std::size_t start = 0;
    for (int number = 1; start < whole.size(); ++number) {
        const std::size_t end = whole.find('\n', start);
        if (end == whole.npos) break;
        if (number == 2)
            text += backupPath + "\r\n";
        else if (!withdrawn_.contains(number))
            text += whole.substr(start, end + 1 - start);
        start = end + 1;
    }
    return {};
}
