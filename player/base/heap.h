#pragma once

#include <atomic>
#include <cstddef>

// When memory runs out, what can be made again gives way: cached frames, for one. This holds for every `new`
// of the program, libraries included, and for the planes of images.
namespace lib {

// Frees some of it, if it can as much as `bytes`; false when there is nothing left. The frame cache sets
// this.
//
// It is called from the middle of an allocation, on any thread: it may not allocate, nor wait for a lock
// under which others allocate.
extern std::atomic<bool (*)(std::size_t bytes)> release_memory;

// Tries again when there is no memory, up to 16 times, and releases some each time. Null when that didn't
// help.
//
// Linux promises memory that it doesn't have and then ends the program that uses it. So a block of megabytes
// must fit into what is left: it fails here, where its user can be told.
using allocator = void* (*)(std::size_t bytes, std::size_t alignment);
void* allocate_patiently(allocator allocate, std::size_t bytes, std::size_t alignment = 16);

} // namespace lib
