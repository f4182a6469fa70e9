#include "platform/own_file.h"

#include "platform/linux/links.h"
#include "platform/path.h"

#include <fcntl.h>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

namespace platform {

int open_own_file(file& opened, std::string_view path, open_mode mode)
{
    if (geteuid() != 0) return opened.open(path, mode);
    const std::string native = native_path(path);
    if (const int error = check_way(native)) return error;
    const int access = mode == open_mode::read ? O_RDONLY : O_RDWR;
    // Without O_NONBLOCK a pipe would keep us waiting.
    file found(open(native.c_str(), access | O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK));
    if (!found.is_open()) return errno == ELOOP ? EPERM : errno;
    struct stat status;
    if (fstat(found.descriptor(), &status) != 0) return errno;
    if (S_ISDIR(status.st_mode)) return EISDIR;
    if (!S_ISREG(status.st_mode) || status.st_uid != 0 || (status.st_mode & (S_IWGRP | S_IWOTH)))
        return EPERM;
    opened = std::move(found);
    return 0;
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
