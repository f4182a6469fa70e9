#include "platform/linux/windows_share.h"

#include <fcntl.h>
#include <linux/magic.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdint>
#include <cstdio>
#include <ctime>
#include <filesystem>
#include <string>

namespace platform {

namespace {

// fstatfs(), for thousands of files in a row: a server that takes long to answer is asked once a second.
bool find_disk(int handle, struct statfs& disk)
{
    thread_local struct {
        unsigned major, minor;
        time_t second;
        struct statfs disk;
    } last = {};
    struct statx status;
    if (statx(handle, "", AT_EMPTY_PATH | AT_STATX_DONT_SYNC, 0, &status) != 0) return false;
    const time_t now = time(nullptr);
    if (last.major != status.stx_dev_major || last.minor != status.stx_dev_minor || last.second != now) {
        if (fstatfs(handle, &last.disk) != 0) return false;
        last.major = status.stx_dev_major;
        last.minor = status.stx_dev_minor;
        last.second = now;
    }
    disk = last.disk;
    return true;
}

// A Windows server doesn't let a file go that somebody has open. The system then removes it, and fails all
// the same. So does GNOME, whose file manager has a disk of its own for such servers.
bool loses_open_files(int folder)
{
    struct statfs disk;
    if (!find_disk(folder, disk)) return false;
    if (is_windows_share(disk)) return true;
    if (static_cast<std::uint32_t>(disk.f_type) != FUSE_SUPER_MAGIC) return false;
    std::error_code error;
    const auto path = std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(folder), error);
    return path.native().find("/smb-share:") != std::string::npos;
}

int rename(int from, const std::string& old_name, int to, const std::string& new_name)
{
    return renameat(from, old_name.c_str(), to, new_name.c_str()) == 0 ? 0 : errno;
}

// Sets free the name of a file that somebody may have open. It is called `old` then; empty where that isn't
// needed.
int move_aside(int folder, const std::string& name, std::string& old)
{
    struct stat status;
    const auto is_there = [&](const std::string& file) {
        return fstatat(folder, file.c_str(), &status, AT_SYMLINK_NOFOLLOW) == 0;
    };
    if (!loses_open_files(folder) || !is_there(name) || !S_ISREG(status.st_mode)) return 0;
    const std::string first = name + ".replaced";
    std::string free = first;
    for (int number = 2; is_there(free); ++number)
        free = first + std::to_string(number);
    const int error = rename(folder, name, folder, free);
    if (error == 0) old = free;
    return error;
}

} // namespace

bool is_windows_share(const struct statfs& disk)
{
    const auto type = static_cast<std::uint32_t>(disk.f_type);
    return type == SMB_SUPER_MAGIC || type == CIFS_SUPER_MAGIC || type == SMB2_SUPER_MAGIC;
}

int lock(int handle, bool exclusive)
{
    struct statfs disk;
    if (!find_disk(handle, disk) || !is_windows_share(disk))
        return flock(handle, (exclusive ? LOCK_EX : LOCK_SH) | LOCK_NB) == 0 ? 0 : errno;
    struct flock beyond = {}; // a byte that no file has
    beyond.l_type = exclusive ? F_WRLCK : F_RDLCK;
    beyond.l_start = std::int64_t{1} << 62;
    beyond.l_len = 1;
    if (fcntl(handle, F_OFD_SETLK, &beyond) == 0) return 0;
    return errno == EACCES ? EWOULDBLOCK : errno;
}

int put_in_place(int source_folder, const char* source, int folder, const char* name)
{
    std::string old;
    if (const int error = move_aside(folder, name, old)) return error;
    const int error = rename(source_folder, source, folder, name);
    if (error && !old.empty())
        rename(folder, old, folder, name);
    else if (!old.empty())
        unlinkat(folder, old.c_str(), 0);
    return error;
}

int remove_at(int folder, const char* name)
{
    std::string old;
    if (move_aside(folder, name, old) != 0 || old.empty()) return unlinkat(folder, name, 0);
    if (unlinkat(folder, old.c_str(), 0) == 0) return 0;
    const int error = errno;
    rename(folder, old, folder, name);
    errno = error;
    return -1;
}

} // namespace platform
