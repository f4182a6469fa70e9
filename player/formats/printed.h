#pragma once

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <string>

namespace img {

// Numbers of a file's header as the text that people read. The format is always one of our own constants.
[[gnu::format(printf, 1, 2)]] inline std::string printed(const char* format, ...)
{
    char text[256];
    va_list values;
    va_start(values, format);
    const int length = std::vsnprintf(text, sizeof text, format, values);
    va_end(values);
    return {text, static_cast<std::size_t>(std::clamp<int>(length, 0, sizeof text - 1))};
}

} // namespace img
