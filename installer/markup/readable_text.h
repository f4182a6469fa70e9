#pragma once

#include <string>
#include <string_view>

// The characters above 127 of Windows-1252; 0 for those that it lacks.
char16_t fromWindows1252(unsigned char byte);

// A text file of the payload as UTF-8, whoever wrote it: up to a NUL, without a byte order mark, and with
// bytes that aren't UTF-8 read as Windows-1252.
std::string readableText(std::string_view file);
