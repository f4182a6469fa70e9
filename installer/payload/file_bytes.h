#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

// A file's content in memory, with a NUL behind it.
struct FileBytes {
    std::unique_ptr<char[]> data;
    std::int64_t size = 0;

    std::string_view view() const { return {data.get(), static_cast<std::size_t>(size)}; }
};
