#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <cstring>

namespace TUtils {

// Memory at a multiple of 128 bytes, so that threads don't share a cache line with the neighbours. Null when
// there is none.
inline void* alignedAlloc(std::size_t size)
{
    constexpr std::size_t line = 128;
    return size > SIZE_MAX - line ? nullptr : std::aligned_alloc(line, (size / line + 1) * line);
}

inline void alignedFree(void* memory)
{
    std::free(memory);
}

inline int zeroMemory(void* memory, std::size_t size)
{
    std::memset(memory, 0, size);
    return 0;
}

} // namespace TUtils
