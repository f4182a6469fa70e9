#include "platform/path.h"

#include "platform/caller.h"
#include "platform/environment.h"
#include "platform/linux/place.h"
#include "platform/other_writers.h"

#include <fcntl.h>
#include <limits.h>
#include <pwd.h>
#include <unistd.h>

#include <algorithm>
#include <cctype>
#include <cerrno>
#include <vector>

namespace platform {

namespace {

constexpr std::string_view separators = "/\\";

// "C:" alone or before a separator. "a:b" is an ordinary name here.
bool has_drive(std::string_view path)
{
    return path.size() >= 2 && path[1] == ':' && std::isalpha(static_cast<unsigned char>(path[0])) &&
           (path.size() == 2 || is_separator(path[2]));
}

bool exists(const std::string& path)
{
    return faccessat(AT_FDCWD, path.c_str(), F_OK, AT_SYMLINK_NOFOLLOW) == 0;
}

std::string drive_folder(char letter)
{
    const char upper = static_cast<char>(std::toupper(static_cast<unsigned char>(letter)));
    std::string folder = get_environment(std::string("ZANTOR_DRIVE_") + upper).value_or("");
    while (!folder.empty() && folder.back() == '/')
        folder.pop_back();
    return folder;
}

} // namespace

std::string native_path(std::string_view path)
{
    std::string native(path);
    const bool drive = has_drive(path);
    if ((!drive && path.find('\\') == path.npos) || exists(native)) return native;

    // A folder whose own name holds a backslash keeps it, also for what doesn't exist in it yet.
    std::size_t kept = native.rfind('/');
    while (kept != native.npos && kept > 0 && !exists(native.substr(0, kept)))
        kept = native.rfind('/', kept - 1);
    if (kept == native.npos) kept = 0;
    std::replace(native.begin() + static_cast<std::ptrdiff_t>(kept), native.end(), '\\', '/');

    if (drive && kept == 0) {
        native = drive_folder(path[0]) + native.substr(2);
        if (native.empty()) native = "/";
    }
    return native;
}

bool is_windows_path(std::string_view path)
{
    return has_drive(path) || (path.size() >= 2 && is_separator(path[0]) && is_separator(path[1]));
}

std::string absolute_path(std::string_view path)
{
    const bool windows = is_windows_path(path);
    // Elsewhere a backslash is a separator only where native_path() finds that it isn't part of a name.
    std::string whole = windows ? std::string(path) : native_path(path);
    if (!windows && (whole.empty() || whole[0] != '/')) whole = current_directory() + "/" + whole;
    const std::string_view between = windows ? separators : "/";
    const char separator = windows ? '\\' : '/';

    std::string root;
    std::size_t fixed = 0; // parts that ".." doesn't take away: server and share
    std::size_t at = 0;
    if (windows && has_drive(path)) {
        root = whole.substr(0, 2) + separator;
        at = 2;
    } else {
        root = windows ? "\\\\" : "/";
        fixed = windows ? 2 : 0;
    }

    std::vector<std::string_view> parts;
    const std::string_view text = whole;
    while ((at = text.find_first_not_of(between, at)) != text.npos) {
        const std::size_t end = std::min(text.find_first_of(between, at), text.size());
        const std::string_view part = text.substr(at, end - at);
        if (part == "..") {
            if (parts.size() > fixed) parts.pop_back();
        } else if (part != ".") {
            parts.push_back(part);
        }
        at = end;
    }
    std::string result = root;
    for (std::size_t i = 0; i < parts.size(); i++) {
        if (i) result += separator;
        result += parts[i];
    }
    return result;
}

std::string real_folder(std::string_view path)
{
    std::string folder = native_path(path), missing;
    for (;;) {
        place there;
        const int error = there.find(folder + "/");
        if (error == 0) {
            char buffer[PATH_MAX];
            const std::string link = "/proc/self/fd/" + std::to_string(there.folder());
            const ssize_t length = readlink(link.c_str(), buffer, sizeof buffer);
            if (length <= 0 || buffer[0] != '/') return std::string(path);
            const std::string found(buffer, static_cast<std::size_t>(length));
            return found == "/" && !missing.empty() ? missing : found + missing;
        }
        const std::size_t name = folder.rfind('/');
        if (error != ENOENT || name == folder.npos) return std::string(path);
        missing.insert(0, folder, name);
        folder.resize(name);
    }
}

bool is_same_place(std::string_view a, std::string_view b)
{
    if (a == b) return true;
    const std::size_t name = a.rfind('/'), other_name = b.rfind('/');
    if (name == a.npos || other_name == b.npos || a.substr(name) != b.substr(other_name)) return false;
    const std::string folder = real_folder(a.substr(0, name)), other = real_folder(b.substr(0, other_name));
    const auto found = examine(folder), other_found = examine(other); // it may be mounted in two places
    return folder == other || (found && other_found && found->identity == other_found->identity);
}

std::string current_directory()
{
    std::vector<char> buffer(PATH_MAX);
    while (!getcwd(buffer.data(), buffer.size())) {
        if (errno != ERANGE) return "/";
        buffer.resize(buffer.size() * 2);
    }
    return buffer.data();
}

other_directory::other_directory(const std::string& path)
{
    if (path.empty()) return;
    own_ = open(".", O_PATH | O_DIRECTORY | O_CLOEXEC);
    if (own_ < 0 || chdir(native_path(path).c_str()) == 0) return;
    close(own_);
    own_ = -1;
}

other_directory::~other_directory()
{
    if (own_ < 0) return;
    // A disk that is gone by now leaves us where we are.
    static_cast<void>(!fchdir(own_));
    close(own_);
}

std::string program_path(int process)
{
    const std::string link = "/proc/" + (process ? std::to_string(process) : "self") + "/exe";
    char buffer[PATH_MAX];
    const ssize_t length = readlink(link.c_str(), buffer, sizeof buffer);
    if (length <= 0) return {};
    std::string path(buffer, static_cast<std::size_t>(length));
    // What the system adds to the name of a file that is gone.
    constexpr std::string_view mark = " (deleted)";
    if (path.ends_with(mark) && !exists(path)) path.resize(path.size() - mark.size());
    return path;
}

std::string home_directory()
{
    return served_caller() ? served_caller()->home : own_home_directory();
}

std::string own_home_directory()
{
    if (auto home = get_environment("HOME")) return *home;
    const passwd* user = getpwuid(getuid());
    return user && user->pw_dir ? user->pw_dir : "/";
}

std::string temporary_directory()
{
    constexpr const char* usual = "/tmp";
    const auto folder = get_environment("TMPDIR");
    // Root runs programs there, and brings files back from there.
    const bool is_shared = folder && geteuid() == 0 && find_other_writer(*folder);
    return folder && !is_shared ? *folder : usual;
}

} // namespace platform
