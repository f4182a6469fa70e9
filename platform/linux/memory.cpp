#include "platform/system.h"

#include <malloc.h>
#include <sys/mman.h>

namespace platform {

void* map_pages(std::size_t bytes)
{
    void* pages = mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (pages == MAP_FAILED) return nullptr;
    // Frames are tens of megabytes: huge pages spare thousands of page faults for each.
    madvise(pages, bytes, MADV_HUGEPAGE);
    return pages;
}

void unmap_pages(void* pages, std::size_t bytes)
{
    munmap(pages, bytes);
}

void trim_heap()
{
    malloc_trim(0);
}

} // namespace platform
