#pragma once

#include "utility/char_set.h"
#include "utility/grow_array.h"

namespace TUtils {

// These change a C text in place; for a CharString write text.edit(trim).

// Returns the number of white-space characters removed at both ends.
int trim(char* text);
int trimSet(char* text, const CharSet& set);
// Keeps a character equal to c and drops those behind it that are in the set (null: c alone). Backward it
// drops those before it. With a NUL for c this holds for every character that is kept, and what equals it
// goes too. Returns the number dropped, -1 for a null or empty text.
int squeezeChars(char* text, char c, const CharSet* set = nullptr, bool backward = false);
// Drops every escape character that stands before one of `escapable`. Returns their number, -1 for null
// texts.
int unescape(char* text, char escape, const char* escapable);

// Where texts to find overlap, the first in the text is replaced, and of several there the first in the list.
// Replacements aren't searched again. Null for a null text.
CharString replaceAll(const char* text, const StringPairArray& replacements);

// What lies between the first `start` and the last `end`, cut to fit. Without a start it begins with the
// text, without an end it goes on to the last character. False when the end comes before the start, or there
// is no text or no room.
bool substringBetweenToBuffer(const char* text, char start, char end, char* buffer, int size);

} // namespace TUtils
