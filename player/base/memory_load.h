#pragma once

#include "platform/system.h"

#include <cstdint>

// How much memory there is and how much is in use. The system is asked every 50 ms at most; in between, the
// large blocks that we take and free ourselves are counted, so that whoever frees frames sees the effect at
// once. All of this may be called in the middle of an allocation.

// In percent: what is used of the machine's memory (or that of the control group we run in), or what large
// blocks use of the address space that this process may still take, whichever is more. Frames leave the cache
// when it gets too high.
std::int32_t memory_load_percent();
// In bytes: what may still be taken until so many percent are in use; negative when it's more already.
std::int64_t memory_room(std::int32_t percent);
// What this process could still take, and what it could take at most.
std::uint64_t available_memory();
std::uint64_t total_memory();

// Notes a large block: its size when it is taken, minus its size when it is freed.
void count_memory(std::int64_t bytes);
// Memory on its way out, large blocks or not, is as good as free: its size when somebody sets out to free it,
// minus its size when that is done.
void count_leaving_memory(std::int64_t bytes);
// What is known of the machine is out of date: much has been given back that nobody counts.
void measure_memory_anew();

// For tests and measurements: a machine that always gives the same answer, and one that is measured in
// another way. Null returns to the real one.
void pretend_memory(const platform::memory_state* machine);
void measure_memory_with(platform::memory_state (*machine)());
