#pragma once

#include <cstdarg>

namespace TUtils {

// Texts in buffers of a fixed size. All of these end the text with a NUL within the size.

// Copies at most n-1 bytes. Returns the number copied + 1; 0 for an n of 0 or less, which writes nothing.
int copyStringN(char* buffer, const char* text, int n);
// Appends what fits and returns the number of bytes appended + 1; 0 when there was no room for anything.
int appendStringN(char* buffer, const char* text, int size);
// Returns the length, or -1 when the text had to be cut; 0 for a size of 0 or less, which writes nothing.
[[gnu::format(printf, 3, 4)]] int formatToBuffer(char* buffer, int size, const char* format, ...);
[[gnu::format(printf, 3, 0)]] int vformatToBuffer(char* buffer, int size, const char* format,
                                                  std::va_list arguments);

} // namespace TUtils
