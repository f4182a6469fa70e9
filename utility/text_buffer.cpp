/*
 * Appending measures the present text and leaves the rest to the copying function; the variadic
 * formatter likewise hands its arguments to the va_list one.
 */
#include "utility/text_buffer.h"

#include <cstdio>
#include <cstring>

namespace TUtils {

int copyStringN(char* buffer, const char* text, int n)
{
    if (n <= 0) return 0;
    const std::size_t length = text ? strnlen(text, static_cast<std::size_t>(n - 1)) : 0;
    if (length) std::memcpy(buffer, text, length);
    buffer[length] = '\0';
    return static_cast<int>(length) + 1;
}

int appendStringN(char* buffer, const char* text, int size)
{
    if (size <= 0) return 0;
    const int length = static_cast<int>(strnlen(buffer, static_cast<std::size_t>(size)));
    if (length >= size - 1) return 0;
    // With size 8 and 5 bytes present, 3 are left: two for text and one for the NUL.
    return copyStringN(buffer + length, text, size - length);
}

int formatToBuffer(char* buffer, int size, const char* format, ...)
{
    std::va_list arguments;
    va_start(arguments, format);
    const int length = vformatToBuffer(buffer, size, format, arguments);
    va_end(arguments);
    return length;
}

int vformatToBuffer(char* buffer, int size, const char* format, std::va_list arguments)
{
    if (size <= 0) return 0;
    const int length = std::vsnprintf(buffer, static_cast<std::size_t>(size), format, arguments);
    if (length < 0) buffer[0] = '\0';
    // vsnprintf returns the length that the whole text needs, so at size 8 a length of 7 fits and
    // 8 was cut.
    return length < size ? length : -1;
}

} // namespace TUtils
