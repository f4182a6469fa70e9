#include "installer/payload/installer_files.h"

#include "platform/directory.h"
#include "platform/file.h"
#include "utility/directory_list.h"
#include "utility/file_stream.h"
#include "utility/files.h"
#include "utility/path.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <string>
#include <string_view>

namespace {

constexpr std::string_view separators = "/\\";
constexpr std::size_t maxPathLength = 1559;

std::string_view view(const char* text)
{
    return text ? text : "";
}

std::string_view withoutTrailingSeparators(std::string_view path)
{
    while (path.size() > 1 && separators.find(path.back()) != separators.npos)
        path.remove_suffix(1);
    return path;
}

// Empty for a name alone; "/" above "/opt".
std::string_view parentOf(std::string_view path)
{
    const std::size_t last = path.find_last_of(separators);
    if (last == path.npos || path.size() == 1) return {};
    return withoutTrailingSeparators(path.substr(0, std::max<std::size_t>(last, 1)));
}

} // namespace

namespace InstallerFileUtils {

using TUtils::ErrorCode;

ErrorCode readFileBuf(const char* path, FileBytes& file, std::uint32_t flags)
{
    constexpr const char* here = "InstallerFileUtils::readFileBuf";
    if (view(path).empty()) return ErrorCode::make(here, -1, "Invalid input arguments - empty file name!");
    PFileStream stream;
    if (auto error = stream.OpenFile(path, PFileStream::readAccess, flags)) return error;
    const std::int64_t size = stream.GetSize();
    FileBytes content;
    if (size < 0 || !content.allocate(size)) {
        return ErrorCode::make(here, -2, "Failed to allocate memory for file reading (%s, size: %lld)!", path,
                               static_cast<long long>(size + 1));
    }
    if (size > 0) {
        if (auto error = readStream(stream, size, content.data.get())) return error;
    }
    file = std::move(content);
    return {};
}

ErrorCode readStream(PStream& stream, std::int64_t n, void* buffer)
{
    constexpr const char* here = "InstallerFileUtils::readStream";
    if (!buffer || n < 1) return ErrorCode::make(here, -1, "Empty output buffer");
    if (stream.GetOpenCount() < 1)
        return ErrorCode::make(here, -1, "Data stream is not opened (%d)!", stream.GetOpenCount());
    for (std::int64_t done = 0; done < n;) {
        const auto piece = static_cast<std::int32_t>(std::min<std::int64_t>(n - done, INT32_MAX));
        if (auto error = stream.ReadBuffer(static_cast<char*>(buffer) + done, piece)) return error;
        done += piece;
    }
    return {};
}

int removeFilesRecursive(const char* folder, const char* pattern, bool removeEmptied,
                         const std::function<bool(const char*)>& keeps)
{
    if (!folder || !pattern || !TUtils::isDirectory(folder)) return -1;
    const std::string inside = std::string(folder) + TUtils::separatorOf(folder);
    if (inside.size() > maxPathLength) return 0;
    const auto isOwnFolder = [](const std::string& path) {
        return TUtils::isDirectory(path.c_str()) && !platform::is_link(path);
    };
    int removed = 0;
    std::vector<platform::directory_entry> entries;
    platform::read_directory(folder, entries);
    for (const auto& entry : entries) {
        const std::string path = inside + entry.name;
        if (entry.directory && entry.name != "." && !entry.name.starts_with("..") && isOwnFolder(path))
            removed += std::max(0, removeFilesRecursive(path.c_str(), pattern, removeEmptied, keeps));
    }
    const TUtils::DirectoryList matches((inside + pattern).c_str());
    for (int i = 0; i < matches.count(); ++i) {
        const char* path = matches.item(i);
        if (isOwnFolder(path) || (keeps && keeps(path))) continue;
        if (platform::remove_file(path) == 0) ++removed;
    }
    if (removeEmptied) platform::remove_directory(folder); // refused while anything is left
    return removed;
}

TUtils::CharString formatByteSize(std::int64_t bytes)
{
    char text[40];
    static constexpr struct {
        int power;
        const char* name;
    } units[] = {{30, "GB"}, {20, "MB"}, {10, "KB"}};
    for (const auto& unit : units) {
        const std::int64_t size = std::int64_t(1) << unit.power;
        if (bytes < size) continue;
        std::snprintf(text, sizeof text, "%.1f %s", static_cast<double>(bytes) / static_cast<double>(size),
                      unit.name);
        return text;
    }
    std::snprintf(text, sizeof text, "%lld B", static_cast<long long>(bytes));
    return text;
}

} // namespace InstallerFileUtils

namespace TUtils {

CharString firstExistingParent(const char* path)
{
    for (std::string_view part = view(path); !part.empty(); part = parentOf(part)) {
        if (platform::examine(part)) return part;
    }
    return {};
}

std::string folderAbove(std::string_view path)
{
    return std::string(parentOf(path));
}

bool stripExtension(char* path)
{
    const std::string_view whole = view(path);
    const std::size_t dot = whole.find_last_of("./\\");
    if (dot == whole.npos || dot == 0 || whole[dot] != '.' ||
        std::string_view("./\\").find(whole[dot - 1]) != std::string_view::npos)
        return false;
    path[dot] = '\0';
    return true;
}

} // namespace TUtils
