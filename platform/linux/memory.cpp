#include "platform/system.h"

#include <malloc.h>
#include <sys/mman.h>

#include <cstdint>

namespace platform {

namespace {

constexpr std::size_t page = 4096;
constexpr std::size_t huge_page = 2 << 20;

constexpr std::size_t round_up(std::size_t bytes, std::size_t unit)
{
    return (bytes + unit - 1) / unit * unit;
}

// The last huge page is worth having whole unless it would waste much: single pages cost more than their
// zeros.
constexpr std::size_t mapped_size(std::size_t bytes)
{
    const std::size_t huge = round_up(bytes, huge_page);
    return huge - bytes <= bytes / 8 ? huge : round_up(bytes, page);
}

void* map(std::size_t bytes)
{
    void* pages = mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    return pages == MAP_FAILED ? nullptr : pages;
}

} // namespace

// Frames are tens of megabytes: huge pages spare thousands of page faults for each. They only begin at
// multiples of their size.
void* map_pages(std::size_t bytes)
{
    const std::size_t size = mapped_size(bytes);
    if (size < huge_page) return map(size);
    char* const pages = static_cast<char*>(map(size + huge_page));
    if (!pages) return nullptr;
    const std::size_t before = -reinterpret_cast<std::uintptr_t>(pages) % huge_page;
    if (before) munmap(pages, before);
    munmap(pages + before + size, huge_page - before);
    char* const block = pages + before;
    madvise(block, size, MADV_HUGEPAGE);
    // The single pages after the last huge one come all at once.
    const std::size_t huge = size / huge_page * huge_page;
    if (size > huge) madvise(block + huge, size - huge, MADV_POPULATE_WRITE);
    return block;
}

void unmap_pages(void* pages, std::size_t bytes)
{
    munmap(pages, mapped_size(bytes));
}

void make_pages(void* block, std::size_t bytes)
{
    for (std::size_t i = 0; i < bytes; i += page)
        __atomic_fetch_or(static_cast<char*>(block) + i, 0, __ATOMIC_RELAXED);
}

void trim_heap()
{
    malloc_trim(0);
}

} // namespace platform
