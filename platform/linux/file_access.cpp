#include "platform/file_access.h"

#include "platform/path.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>

namespace platform {

static file_access access_of(const struct stat& status)
{
    return {status.st_mode & 07777, status.st_uid, status.st_gid};
}

std::optional<file_access> examine_access(std::string_view path)
{
    struct stat status;
    if (stat(native_path(path).c_str(), &status) != 0) return std::nullopt;
    return access_of(status);
}

std::optional<file_access> examine_access(const file& opened)
{
    struct stat status;
    if (fstat(opened.descriptor(), &status) != 0) return std::nullopt;
    return access_of(status);
}

int set_access(const file& opened, const file_access& access)
{
    // Only root may give a file away, and only to users that this system knows. What it runs as must not be
    // us then. The mode comes second: a new owner clears parts of it.
    const bool given = fchown(opened.descriptor(), access.owner, access.group) == 0;
    return set_mode(opened, given ? access.mode : access.mode & 0777);
}

int set_mode(const file& opened, std::uint32_t mode)
{
    return fchmod(opened.descriptor(), mode) == 0 ? 0 : errno;
}

void share_new_files()
{
    umask((umask(0) & 022) | 002);
}

int sync_volume(std::string_view path)
{
    const int descriptor = open(native_path(path).c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
    if (descriptor < 0) return errno;
    const int result = syncfs(descriptor) == 0 ? 0 : errno;
    close(descriptor);
    return result;
}

void sync_folder(std::string_view path)
{
    std::error_code error;
    std::filesystem::path folder = native_path(path);
    while (!std::filesystem::exists(folder, error) && folder.has_relative_path())
        folder = folder.parent_path();
    file opened(open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (opened.is_open()) opened.sync();
}

} // namespace platform
