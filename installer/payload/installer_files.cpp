#include "installer/payload/installer_files.h"

#include "platform/directory.h"
#include "platform/file.h"
#include "platform/path.h"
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

bool isRoot(std::string_view path)
{
    return path == "/" || path == "\\" || (path.size() == 2 && path[1] == ':');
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

int removeEmptyDirectoryChain(const char* path)
{
    if (view(path).size() > maxPathLength) return 0;
    int removed = 0;
    for (std::string_view folder = withoutTrailingSeparators(view(path)); !folder.empty(); ++removed) {
        const std::string_view parent = parentOf(folder);
        if (isRoot(folder) || isRoot(parent) || platform::remove_directory(folder) != 0) break;
        folder = parent;
    }
    return removed;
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

int createDirectories(const char* path, int* created)
{
    if (created) *created = 0;
    const std::string_view whole = view(path);
    // Behind the root, which is there.
    const std::size_t first = platform::is_windows_path(whole) ? 3 : 1;
    for (std::size_t end = whole.find_first_of(separators, first); end != whole.npos;
         end = whole.find_first_of(separators, end + 1)) {
        const std::string folder(whole.substr(0, end));
        if (isDirectory(folder.c_str())) continue;
        if (createPath(folder.c_str())) return -1;
        if (created) ++*created;
    }
    return 0;
}

CharString firstExistingParent(const char* path)
{
    for (std::string_view part = view(path); !part.empty(); part = parentOf(part)) {
        if (platform::examine(part)) return part;
    }
    return {};
}

CharString getTempDirectory()
{
    return withoutTrailingSeparators(getTempPath());
}

int renameFile(const char* from, const char* to)
{
    return platform::move_file(view(from), view(to)) == 0 ? 0 : -1;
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

int hexToBytes(unsigned char* buffer, int size, const char* text)
{
    if (!buffer || !text) return -1;
    const auto valueOf = [](char digit) { return (digit & 15) + (digit & 0x40 ? 9 : 0); };
    for (int i = 0; i < size && text[2 * i]; ++i) {
        if (!text[2 * i + 1]) return -1;
        buffer[i] = static_cast<unsigned char>(valueOf(text[2 * i]) * 16 + valueOf(text[2 * i + 1]));
    }
    return 0;
}

int bytesToHex(char* buffer, int size, const void* data, int count)
{
    if (!buffer || !data || count < 0 || size <= 0 || (size - 1) / 2 < count) return -1;
    const auto* bytes = static_cast<const unsigned char*>(data);
    for (int i = 0; i < count; ++i) {
        *buffer++ = "0123456789abcdef"[bytes[i] >> 4];
        *buffer++ = "0123456789abcdef"[bytes[i] & 15];
    }
    *buffer = '\0';
    return 0;
}

} // namespace TUtils
