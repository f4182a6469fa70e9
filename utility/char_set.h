#pragma once

#include <bitset>

namespace TUtils {

// A set of byte values. Index it with an unsigned char.
using CharSet = std::bitset<256>;

CharSet charsOf(const char* text);
// Blank, tab, line feed, carriage return, vertical tab, form feed.
const CharSet& whitespaceCharset();

} // namespace TUtils
