#include "player/base/memory_load.h"

#include "platform/system.h"

#include <algorithm>

namespace {

std::int32_t percent_used(const platform::memory_state& memory)
{
    if (memory.total == 0) return 0;
    const std::uint64_t available = std::min(memory.available, memory.total);
    return static_cast<std::int32_t>(100 - available * 100 / memory.total);
}

} // namespace

std::int32_t memory_load_percent()
{
    return std::max(percent_used(platform::physical_memory()), percent_used(platform::address_space()));
}
