#pragma once

// Debian 12 began with a C library whose header doesn't say that these are C functions.
extern "C" {
#include <sys/pidfd.h>
}
