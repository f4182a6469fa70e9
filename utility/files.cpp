#include "utility/files.h"

#include "platform/environment.h"
#include "platform/error_codes.h"
#include "platform/file.h"
#include "platform/path.h"
#include "utility/error_text.h"
#include "utility/path.h"
#include "utility/text_buffer.h"

#include <algorithm>
#include <cerrno>
#include <cstdint>
#include <ctime>

namespace TUtils {

using platform::is_separator;

namespace {

constexpr std::size_t windows_path_limit = 260;

// Behind the drive, the server or the root, none of which can be created.
std::size_t first_name(const std::string& path)
{
    std::size_t at = 0;
    while (at < path.size() && is_separator(path[at]))
        ++at;
    if (at >= 2)
        at = path.find(path[0], at); // the server's name
    else if (platform::is_windows_path(path))
        at = 2; // the drive
    while (at < path.size() && is_separator(path[at]))
        ++at;
    return std::min(at, path.size());
}

} // namespace

bool fileExists(const char* path)
{
    return path && platform::examine(path).has_value();
}

bool isDirectory(const char* path)
{
    const auto info = path ? platform::examine(path) : std::nullopt;
    return info && info->directory;
}

ErrorCode createPath(const char* path)
{
    constexpr const char* location = "createPathImpl";
    if (!path || !*path) return ErrorCode::make(location, -1, "Empty string argument");
    std::string whole = path;
    if (platform::is_windows_path(whole) && whole.size() >= windows_path_limit)
        return ErrorCode::make(location, -1, "Path length exceeds MAX_PATH");
    if (isDirectory(path)) return {};
    const char separator = separatorOf(path);
    std::replace_if(whole.begin(), whole.end(), is_separator, separator);

    // A folder that we may not even look into can still lead to one that is there, so only the last failure
    // counts.
    ErrorCode failure;
    for (std::size_t at = first_name(whole); at < whole.size();) {
        const std::size_t end = std::min(whole.find(separator, at), whole.size());
        at = std::min(end + 1, whole.size());
        // With a separator at its end, a file in the way would look as if nothing was there.
        const std::string folder = whole.substr(0, end);
        const std::string prefix = whole.substr(0, at);
        const int error = platform::make_directory(folder);
        if (error == 0 || isDirectory(folder.c_str())) {
            failure.release();
        } else if (error == EEXIST) {
            return ErrorCode::make(location, platform::already_exists,
                                   "%s already exists, but is not a valid directory", prefix.c_str());
        } else if (!failure) {
            failure = ErrorCode::make(location, platform::code_of_error(error), "%s %s", prefix.c_str(),
                                      systemErrorText(error).c_str());
        }
    }
    return failure;
}

const char* getTempPath()
{
    static const std::string folder = [] {
        std::string path = platform::temporary_directory();
        if (path.empty() || !is_separator(path.back())) path += separatorOf(path.c_str());
        return path;
    }();
    return folder.c_str();
}

CharString randomName(const char* prefix, const char* suffix)
{
    const std::string before = prefix ? prefix : "";
    const std::string after = suffix ? suffix : "";
    std::uint64_t state = static_cast<std::uint64_t>(std::time(nullptr)) ^ 0x38ecac5fb3251675;
    const auto next = [&] {
        state ^= state >> 20;
        state ^= state << 41;
        state ^= state >> 5;
        return state * 0x6a5d39eae116586d;
    };
    state = next();
    for (int attempt = 0; attempt < 280000; ++attempt) {
        std::string name = before;
        std::uint64_t random = next();
        for (int i = 0; i < 7; ++i, random /= 36)
            name += "abcdefghijklmnopqrstuvwxyz0123456789"[random % 36];
        name += after;
        platform::file file;
        const int error = file.open(name, platform::open_mode::create_private);
        if (error == 0) return name;
        if (error != EEXIST) break; // no other name will do better
    }
    return {};
}

bool getModuleFileName(char* buffer, int size, int process)
{
    const std::string path = platform::program_path(process);
    copyStringN(buffer, path.c_str(), size);
    return !path.empty();
}

bool getModuleDirectory(char* buffer, int size)
{
    const std::string path = platform::program_path();
    copyStringN(buffer, path.substr(0, path.rfind('/') + 1).c_str(), size);
    return !path.empty();
}

int setEnvironmentVariable(const char* name, const char* value)
{
    if (!name || !*name) return -1;
    return platform::override_environment(name, value ? value : "") ? 0 : -1;
}

} // namespace TUtils
