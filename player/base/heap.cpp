#include "player/base/heap.h"

#include "player/base/memory_load.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <new>

namespace lib {

constinit std::atomic<bool (*)(std::size_t bytes)> release_memory{nullptr};

namespace {

// From here on it is worth to look at what is left.
constexpr std::size_t large = 1 << 20;

// Left to everybody else as long as there is something to release: threads need stacks, files buffers.
std::uint64_t reserve()
{
    return std::min<std::uint64_t>(total_memory() / 32, 256 << 20);
}

} // namespace

void* allocate_patiently(allocator allocate, std::size_t bytes, std::size_t alignment)
{
    // The emptiest cache wouldn't make room for this. A damaged file may have asked for it.
    if (bytes >= large && bytes > std::min<std::uint64_t>(total_memory(), PTRDIFF_MAX)) return nullptr;
    for (int tries = 0; tries < 16; ++tries) {
        if (bytes < large || available_memory() >= bytes + reserve())
            if (void* block = allocate(bytes, alignment)) return block;
        const auto release = release_memory.load(std::memory_order_acquire);
        if (!release || !release(bytes)) break;
    }
    return bytes < large || available_memory() >= bytes ? allocate(bytes, alignment) : nullptr;
}

} // namespace lib

// The program's own `new`. It stands in this file because planes need the function above: a linker takes from
// a library only what somebody asks for. The sanitizers bring theirs.
#if !defined(ZANTOR_SANITIZED)

namespace {

void* heap_block(std::size_t bytes, std::size_t)
{
    return std::malloc(bytes);
}

void* aligned_heap_block(std::size_t bytes, std::size_t alignment)
{
    return std::aligned_alloc(alignment, (bytes + alignment - 1) / alignment * alignment);
}

void* allocate_or_throw(lib::allocator allocate, std::size_t bytes, std::size_t alignment)
{
    bytes = std::max<std::size_t>(bytes, 1);
    void* block = bytes < lib::large ? allocate(bytes, alignment) : nullptr;
    if (!block) block = lib::allocate_patiently(allocate, bytes, alignment);
    if (!block) throw std::bad_alloc();
    return block;
}

} // namespace

// The other forms of `new`, those for arrays and those that don't throw, call one of these.
void* operator new(std::size_t bytes)
{
    return allocate_or_throw(heap_block, bytes, 16);
}

void* operator new(std::size_t bytes, std::align_val_t alignment)
{
    return allocate_or_throw(aligned_heap_block, bytes, static_cast<std::size_t>(alignment));
}

void operator delete(void* block) noexcept
{
    std::free(block);
}

void operator delete(void* block, std::size_t) noexcept
{
    std::free(block);
}

void operator delete(void* block, std::align_val_t) noexcept
{
    std::free(block);
}

void operator delete(void* block, std::size_t, std::align_val_t) noexcept
{
    std::free(block);
}

#endif
