#include "player/base/memory_load.h"

#include <algorithm>
#include <atomic>
#include <exception>

namespace {

using platform::memory_state;

constexpr std::int64_t never = INT64_MIN / 2;
constexpr std::int64_t holds_for_ms = 50;

// Atomic, because threads that find one of them measuring go on with what was last known.
struct measured {
    std::atomic<std::uint64_t> total{0};
    std::atomic<std::uint64_t> available{0};

    void set(const memory_state& state)
    {
        total = state.total;
        available = std::min(state.available, state.total);
    }
    // `taken` are the blocks taken since, without those freed. Everything when there is no limit.
    memory_state now(std::int64_t taken) const
    {
        const std::uint64_t most = total;
        if (most == 0) return {UINT64_MAX, UINT64_MAX};
        const std::int64_t left = static_cast<std::int64_t>(available.load()) - taken;
        return {most, static_cast<std::uint64_t>(std::clamp<std::int64_t>(left, 0, most))};
    }
};

constinit measured machine;
constinit measured address_space;
constinit std::atomic<std::int64_t> taken_since{0};
constinit std::atomic<std::int64_t> taken_in_all{0};
constinit std::atomic<std::int64_t> leaving{0};
constinit std::atomic<std::int64_t> measured_at{never};
constinit std::atomic<bool> measuring{false};
constinit std::atomic<bool> pretended{false};
constinit std::atomic<memory_state (*)()> measure_machine{platform::physical_memory};

// What large blocks may have of the address space, and what is left of that. Everything else that fills it
// stays however many frames go, and it grows: by threads, windows and files.
memory_state room_for_blocks()
{
    const memory_state space = platform::address_space();
    const std::uint64_t used = space.total - space.available;
    const auto blocks = static_cast<std::uint64_t>(std::max<std::int64_t>(taken_in_all, 0));
    const std::uint64_t room = space.total - (used - std::min(used, blocks));
    const std::uint64_t for_others = std::min<std::uint64_t>(room / 3, 256 << 20);
    return {room - for_others, space.available - std::min(space.available, for_others)};
}

void measure()
{
    if (pretended || platform::clock_ms() - measured_at < holds_for_ms || measuring.exchange(true)) return;
    try {
        // Blocks go on being taken while the system answers.
        const std::int64_t known = taken_since;
        machine.set(measure_machine.load()());
        address_space.set(room_for_blocks());
        taken_since -= known;
    } catch (const std::exception&) { // no memory even for this: what we know has to do
    }
    measured_at = platform::clock_ms();
    measuring = false;
}

std::int64_t taken()
{
    return taken_since - leaving;
}

std::int64_t room_in(const memory_state& memory, std::int32_t percent)
{
    if (memory.total == UINT64_MAX) return INT64_MAX;
    const std::uint64_t others = memory.total / 100 * static_cast<std::uint64_t>(100 - percent);
    return static_cast<std::int64_t>(memory.available) - static_cast<std::int64_t>(others);
}

std::int32_t percent_used(const memory_state& memory)
{
    if (memory.total == UINT64_MAX) return 0;
    return static_cast<std::int32_t>(100 - memory.available * 100 / memory.total);
}

} // namespace

std::int32_t memory_load_percent()
{
    measure();
    const std::int64_t since = taken();
    return std::max(percent_used(machine.now(since)), percent_used(address_space.now(since)));
}

std::int64_t memory_room(std::int32_t percent)
{
    measure();
    const std::int64_t since = taken();
    return std::min(room_in(machine.now(since), percent), room_in(address_space.now(since), percent));
}

std::uint64_t available_memory()
{
    measure();
    const std::int64_t since = taken();
    return std::min(machine.now(since).available, address_space.now(since).available);
}

std::uint64_t total_memory()
{
    measure();
    return std::min(machine.now(0).total, address_space.now(0).total);
}

void count_memory(std::int64_t bytes)
{
    taken_since.fetch_add(bytes, std::memory_order_relaxed);
    taken_in_all.fetch_add(bytes, std::memory_order_relaxed);
}

void count_leaving_memory(std::int64_t bytes)
{
    leaving.fetch_add(bytes, std::memory_order_relaxed);
}

void measure_memory_anew()
{
    if (!pretended) measured_at = never;
}

void pretend_memory(const memory_state* state)
{
    pretended = state != nullptr;
    measured_at = never;
    if (!state) return;
    machine.set(*state);
    address_space.set({});
    taken_since = 0;
}

void measure_memory_with(memory_state (*machine_state)())
{
    measure_machine = machine_state ? machine_state : platform::physical_memory;
    measured_at = never;
}
