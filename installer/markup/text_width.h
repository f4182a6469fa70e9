#pragma once

#include <algorithm>
#include <string_view>

// Columns on a console: the characters of a UTF-8 text.
inline int textWidth(std::string_view text)
{
    return static_cast<int>(
        std::ranges::count_if(text, [](char c) { return (static_cast<unsigned char>(c) & 0xC0) != 0x80; }));
}
