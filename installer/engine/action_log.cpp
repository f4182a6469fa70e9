#include "installer/engine/action_log.h"

#include "installer/payload/installer_files.h"

#include <algorithm>

using TUtils::ErrorCode;

bool breaksActionLog(std::string_view field)
{
    return field.find_first_of("\r\n\t") != field.npos;
}

std::pair<std::string_view, std::string_view> splitRecord(std::string_view record)
{
    const std::size_t tab = std::min(record.find('\t'), record.size());
    return {record.substr(0, tab), record.substr(std::min(tab + 1, record.size()))};
}

ErrorCode ActionLogWriter::start(const char* path)
{
    path_ = path;
    lines_ = 0;
    withdrawn_.clear();
    setPrefix(0);
    return open(path, 0);
}

void ActionLogWriter::moveTo(const std::string& path)
{
    if (getError() || close()) return;
    if (platform::move_file(path_, path) == 0) path_ = path;
    open(path_.c_str(), PFileStream::append).release();
}

ErrorCode ActionLogWriter::add(std::initializer_list<std::string_view> fields)
{
    constexpr const char* here = "ActionLogWriter::add";
    if (auto error = getError()) return error;
    std::string line;
    for (const std::string_view field : fields) {
        if (breaksActionLog(field))
            return ErrorCode::make(here, -1, "There is a tab or a line break in the text");
        if (!line.empty()) line += '\t';
        line += field;
    }
    printLine(line.c_str());
    return getError();
}

ErrorCode ActionLogWriter::addRecord(const char* kind, std::string_view record)
{
    if (auto error = getError()) return error;
    if (record.find_first_of("\r\n") != record.npos)
        return ErrorCode::make("ActionLogWriter::addRecord", -1, "There is a line break in the text");
    printLine((std::string(kind) + '\t' + std::string(record)).c_str());
    return getError();
}

void ActionLogWriter::write(const char* bytes, int length)
{
    ++lines_;
    PFileConsole::write(bytes, length);
}

void ActionLogWriter::takeLastBack(int count)
{
    if (count <= 0) return;
    for (int i = 0; i < count; ++i)
        withdrawn_.insert(lines_ - i);
    printLine((std::string(takenBack) + std::to_string(count)).c_str());
    withdrawn_.insert(lines_);
}

ErrorCode ActionLogWriter::read(const std::string& backupPath, std::string& text) const
{
    FileBytes file;
    if (auto error = InstallerFileUtils::readFileBuf(path_.c_str(), file)) return error;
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
