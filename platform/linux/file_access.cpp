#include "platform/file_access.h"

#include "platform/path.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

namespace platform {

std::optional<file_access> examine_access(std::string_view path)
{
    struct stat status;
    if (stat(native_path(path).c_str(), &status) != 0) return std::nullopt;
    return file_access{status.st_mode & 07777, status.st_uid, status.st_gid};
}

int set_access(std::string_view path, const file_access& access)
{
    const std::string native = native_path(path);
    // Only root may give a file away, and only to users that this system knows. What it runs as must not be
    // us then. The mode comes second: a new owner clears parts of it.
    const bool given = chown(native.c_str(), access.owner, access.group) == 0;
    return chmod(native.c_str(), given ? access.mode : access.mode & 0777) == 0 ? 0 : errno;
}

int sync_volume(std::string_view path)
{
    const int descriptor = open(native_path(path).c_str(), O_RDONLY | O_CLOEXEC);
    if (descriptor < 0) return errno;
    const int result = syncfs(descriptor) == 0 ? 0 : errno;
    close(descriptor);
    return result;
}

} // namespace platform
