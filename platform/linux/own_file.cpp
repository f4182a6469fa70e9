#include "platform/own_file.h"

#include "platform/caller.h"
#include "platform/linux/place.h"
#include "platform/path.h"

#include <fcntl.h>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

namespace platform {

const char* const own_program = "/proc/self/exe";

int open_own_file(file& opened, std::string_view path, open_mode mode, bool callers_too)
{
    if (geteuid() != 0) return opened.open(path, mode);
    place at;
    if (const int error = at.find(path)) return error;
    file found;
    struct stat status;
    // Without O_NONBLOCK a pipe would keep us waiting.
    const int access = mode == open_mode::read ? O_RDONLY : O_RDWR;
    if (const int error = at.open_entry(found, access | O_NONBLOCK)) return error == ELOOP ? EPERM : error;
    if (fstat(found.descriptor(), &status) != 0) return errno;
    if (S_ISDIR(status.st_mode)) return EISDIR;
    const auto& caller = served_caller();
    const bool is_callers = callers_too && caller && caller->may_be_root && status.st_uid == caller->id;
    if (!S_ISREG(status.st_mode) || (status.st_uid != 0 && !is_callers) ||
        (status.st_mode & (S_IWGRP | S_IWOTH)))
        return EPERM;
    opened = std::move(found);
    return 0;
}

std::string link_in_way(std::string_view path)
{
    place at;
    if (at.find(path) == 0) at.follow();
    return at.barred();
}

std::string owner_name(std::string_view path)
{
    struct stat status;
    if (lstat(native_path(path).c_str(), &status) != 0) return {};
    char buffer[4096];
    passwd entry, *found = nullptr;
    if (getpwuid_r(status.st_uid, &entry, buffer, sizeof buffer, &found) == 0 && found) return entry.pw_name;
    return std::to_string(status.st_uid);
}

} // namespace platform
