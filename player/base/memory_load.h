#pragma once

#include <cstdint>

// Memory in use, in percent: the larger of the machine's share (or that of the control group we run in) and
// the share of the address space that this process may take. Frames leave the cache when it gets too high.
std::int32_t memory_load_percent();
