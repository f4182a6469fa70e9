#pragma once

#include "platform/system.h"

#include <string>

namespace platform {

// physical_memory() with the system's /proc and /sys looked up below `root`.
memory_state read_physical_memory(const std::string& root);

} // namespace platform
