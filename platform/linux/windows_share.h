#pragma once

#include <sys/vfs.h>

// Disks of Windows servers, or of those that speak like one. A lock there keeps everybody from reading and
// writing.
namespace platform {

bool is_windows_share(const struct statfs& disk);

// flock() without waiting, which keeps nobody from reading and writing there either. Returns an errno:
// EWOULDBLOCK when another one has the lock.
int lock(int handle, bool exclusive);

} // namespace platform
