#include "platform/named_lock.h"

#include <fcntl.h>

#include <functional>

namespace platform {

// Each is a byte, which needn't be there.
bool try_lock_name(const file& locks, std::string_view name, bool exclusive)
{
    struct flock part = {};
    part.l_type = exclusive ? F_WRLCK : F_RDLCK;
    part.l_whence = SEEK_SET;
    part.l_start = static_cast<off_t>(std::hash<std::string_view>()(name) >> 2);
    part.l_len = 1;
    return fcntl(locks.descriptor(), F_OFD_SETLK, &part) == 0;
}

} // namespace platform
