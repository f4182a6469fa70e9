#pragma once

#include <sys/vfs.h>

// Disks of Windows servers, or of those that speak like one. A lock there keeps everybody from reading and
// writing, and what somebody has open keeps its name.
namespace platform {

bool is_windows_share(const struct statfs& disk);

// flock() without waiting, which keeps nobody from reading and writing there either. Returns an errno:
// EWOULDBLOCK when another one has the lock.
int lock(int handle, bool exclusive);

// renameat() for a file, which loses nothing there either. Returns an errno.
//
// The old file is called NAME.replaced until its place is taken, and for as long as somebody has it open. The
// server removes it then. Who finds a whole one has lost power or connection between the two names.
int put_in_place(int source_folder, const char* source, int folder, const char* name);

// unlinkat() for a file, after which its name is free there, too.
int remove_at(int folder, const char* name);

} // namespace platform
