/*
 * Gets zeroed blocks either as pages from the system or from the heap, and copies them, in
 * parallel when large. The size alone decides where a block comes from, so free_block() must be
 * given the size that allocate_block() got.
 */
#include "player/base/block_memory.h"

#include "platform/system.h"
#include "player/base/heap.h"
#include "player/base/memory_load.h"
#include "player/base/parallel.h"

#include <algorithm>
#include <cstdlib>
#include <new>

namespace lib {

void* allocate_block(std::size_t bytes)
{
    void* block = nullptr;
    if (bytes >= own_pages) {
        block = allocate_patiently([](std::size_t size, std::size_t) { return platform::map_pages(size); },
                                   bytes);
        if (block) count_memory(static_cast<std::int64_t>(bytes));
    } else {
        // aligned_alloc() wants a multiple of the alignment: 100 bytes become 128. Heap memory may
        // hold old values, hence the memset.
        block = allocate_patiently([](std::size_t size, std::size_t) { return std::aligned_alloc(64, size); },
                                   (bytes + 63) / 64 * 64);
        if (block) std::memset(block, 0, bytes);
    }
    if (!block) throw std::bad_alloc();
    return block;
}

void free_block(void* block, std::size_t bytes) noexcept
{
    if (bytes >= own_pages) {
        platform::unmap_pages(block, bytes);
        count_memory(-static_cast<std::int64_t>(bytes));
    } else {
        std::free(block);
    }
}

void copy_block(void* to, const void* from, std::size_t bytes)
{
    constexpr std::size_t step = 256 * 1024;
    if (bytes <= step) {
        // memcpy() mustn't get null pointers even for 0 bytes, and an empty plane has one.
        if (bytes) std::memcpy(to, from, bytes);
        return;
    }
    // 600,000 bytes make 3 steps, the last of which ends at `bytes` and copies 75,712.
    const int steps = static_cast<int>((bytes + step - 1) / step);
    parallel_ranges(steps, static_cast<std::int64_t>(bytes), [&](int begin, int end) {
        const std::size_t first = begin * step;
        const std::size_t last = std::min(bytes, end * step);
        std::memcpy(static_cast<char*>(to) + first, static_cast<const char*>(from) + first, last - first);
    });
}

} // namespace lib
