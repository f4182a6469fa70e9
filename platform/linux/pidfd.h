#pragma once

#include <sys/syscall.h>
#include <unistd.h>

// By their numbers: the C library of older systems has no functions for them.
namespace platform {

inline int pidfd_open(int id)
{
    return static_cast<int>(syscall(SYS_pidfd_open, id, 0));
}

inline int pidfd_send_signal(int watched, int signal)
{
    return static_cast<int>(syscall(SYS_pidfd_send_signal, watched, signal, nullptr, 0));
}

} // namespace platform
