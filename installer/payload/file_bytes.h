#pragma once

#include <cstdint>
#include <memory>
#include <new>
#include <string_view>

// A file's content in memory, with a NUL behind it.
struct FileBytes {
    std::unique_ptr<char[]> data;
    std::int64_t size = 0;

    std::string_view view() const { return {data.get(), static_cast<std::size_t>(size)}; }

    // Room for that many bytes and the NUL, in place of the old content. False without memory.
    bool allocate(std::int64_t bytes)
    {
        data.reset(new (std::nothrow) char[static_cast<std::size_t>(bytes) + 1]);
        size = data ? bytes : 0;
        if (data) data[static_cast<std::size_t>(bytes)] = '\0';
        return data != nullptr;
    }
};
