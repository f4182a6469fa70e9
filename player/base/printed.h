#pragma once

#include <string>

// Numbers as the text that people read, at most 255 characters. The format is always one of our own
// constants.
[[gnu::format(printf, 1, 2)]] std::string printed(const char* format, ...);
// The same for drawing. Texts among the values are Latin-1.
[[gnu::format(printf, 1, 2)]] std::u16string wide_printed(const char* format, ...);
