#pragma once

#include "platform/system.h"

#include <cstdint>
#include <memory>
#include <new>
#include <string_view>

struct ReleaseBytes {
    std::size_t mapped = 0; // 0 for memory of the heap

    void operator()(char* memory) const
    {
        if (mapped > 0)
            platform::unmap_pages(memory, mapped);
        else
            delete[] memory;
    }
};

// A file's content in memory, with a NUL behind it.
struct FileBytes {
    std::unique_ptr<char[], ReleaseBytes> data;
    std::int64_t size = 0;

    std::string_view view() const { return {data.get(), static_cast<std::size_t>(size)}; }

    // Room for that many bytes and the NUL, in place of the old content. False without memory.
    bool allocate(std::int64_t bytes)
    {
        const std::size_t room = static_cast<std::size_t>(bytes) + 1;
        // Touching a gigabyte for the first time takes longer than filling it, unless its pages are large.
        constexpr std::size_t large = 4 << 20;
        if (room >= large)
            data = {static_cast<char*>(platform::map_pages(room)), ReleaseBytes{room}};
        else
            data = {new (std::nothrow) char[room], ReleaseBytes{}};
        size = data ? bytes : 0;
        if (data) data[static_cast<std::size_t>(bytes)] = '\0';
        return data != nullptr;
    }
};
