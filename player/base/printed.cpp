/*
 * Both functions format through print(), which cuts long texts, and the wide one then widens the
 * result from Latin-1.
 */
#include "player/base/printed.h"

#include "player/base/text.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>

[[gnu::format(printf, 1, 0)]] static std::string print(const char* format, std::va_list values)
{
    char text[256];
    const int length = std::vsnprintf(text, sizeof text, format, values);
    // vsnprintf returns the length before the cut, or a negative number on failure: 300 becomes
    // 255, and -1 gives an empty text.
    return {text, static_cast<std::size_t>(std::clamp<int>(length, 0, sizeof text - 1))};
}

std::string printed(const char* format, ...)
{
    std::va_list values;
    va_start(values, format);
    std::string text = print(format, values);
    va_end(values);
    return text;
}

std::u16string wide_printed(const char* format, ...)
{
    std::va_list values;
    va_start(values, format);
    std::u16string text = widen_latin1(print(format, values));
    va_end(values);
    return text;
}
