#pragma once

#include <bitset>

namespace TUtils {

// A set of byte values. Index it with an unsigned char.
using CharSet = std::bitset<256>;

CharSet charsOf(const char* text);
// Both ends included, in either order, as signed values: -128 to 127 is the full set.
CharSet charRange(signed char from, signed char to);
// Blank, tab, line feed, carriage return, vertical tab, form feed.
const CharSet& whitespaceCharset();
// All but the control characters and 127.
const CharSet& textCharset();

enum TestMode {
    sharesAny = 0,  // a character of the text is among `chars`
    holdsAll = 1,   // every one of `chars` is in the text
    sharesNone = 2, // no character of the text is among `chars`
    onlyThese = 3   // the text has no character but `chars`
};
// Null and empty texts or chars: true for the last two modes.
bool testChars(const char* text, const char* chars, int mode);

} // namespace TUtils
