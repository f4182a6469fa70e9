#include "platform/linux/windows_share.h"

#include <fcntl.h>
#include <linux/magic.h>
#include <sys/file.h>

#include <cerrno>
#include <cstdint>

namespace platform {

bool is_windows_share(const struct statfs& disk)
{
    const auto type = static_cast<std::uint32_t>(disk.f_type);
    return type == SMB_SUPER_MAGIC || type == CIFS_SUPER_MAGIC || type == SMB2_SUPER_MAGIC;
}

int lock(int handle, bool exclusive)
{
    struct statfs disk;
    if (fstatfs(handle, &disk) != 0 || !is_windows_share(disk))
        return flock(handle, (exclusive ? LOCK_EX : LOCK_SH) | LOCK_NB) == 0 ? 0 : errno;
    struct flock beyond = {}; // a byte that no file has
    beyond.l_type = exclusive ? F_WRLCK : F_RDLCK;
    beyond.l_start = std::int64_t{1} << 62;
    beyond.l_len = 1;
    if (fcntl(handle, F_OFD_SETLK, &beyond) == 0) return 0;
    return errno == EACCES ? EWOULDBLOCK : errno;
}

} // namespace platform
