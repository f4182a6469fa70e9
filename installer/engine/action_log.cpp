#include "installer/engine/action_log.h"

#include "installer/payload/installer_files.h"

using TUtils::ErrorCode;

bool breaksActionLog(std::string_view field)
{
    return field.find_first_of("\r\n\t") != field.npos;
}

ErrorCode ActionLogWriter::start(const char* path)
{
    path_ = path;
    lines_ = 0;
    withdrawn_.clear();
    setPrefix(0);
    return open(path, 0);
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

void ActionLogWriter::write(const char* bytes, int length)
{
    ++lines_;
    PFileConsole::write(bytes, length);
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
