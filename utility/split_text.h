#pragma once

#include "utility/grow_array.h"

#include <cstdint>

namespace TUtils {

enum SplitFlags {
    splitAppend = 1,    // behind what the output holds already
    splitKeepEmpty = 2, // as null handles; otherwise empty items are dropped
    splitNoNulls = 4    // with splitKeepEmpty: as empty texts, and the output's older null handles too
};

// These return the number of items that they added; null and empty texts have none.
int splitString(const char* text, char separator, CharStringArray& output, int flags = 0);
int splitAtChars(const char* text, const char* separators, CharStringArray& output, int flags = 0);

// In two steps: where the separators are, then the items between them. The finders append the offsets and
// return the text's length. With a NUL as separator the text is a list that ends with an empty item.
int findCharPositions(const char* text, char separator, GrowArray<int>& positions);
int findCharSetPositions(const char* text, const char* separators, GrowArray<int>& positions);
int splitByPositions(const char* text, int length, CharStringArray& output, GrowArray<int>* itemLengths,
                     const GrowArray<int>& positions, int flags = 0);

// What stands before and behind the first separator. Nothing before it is a null text, nothing behind it an
// empty one; without a separator the second text is null.
void splitAtSeparator(StringPair& output, const char* text, char separator);
void splitAtSeparatorSet(StringPair& output, const char* text, const char* separators);
// "a=1;b=2": items at any of `itemSeparators`, each cut at its first `valueSeparator`.
int splitPairs(const char* text, StringPairArray& output, const char* itemSeparators, char valueSeparator,
               int flags = 0);

// Bit i (of 64, cyclically) is set when the list's i-th item that isn't empty is among the value's items,
// without regard to case.
std::uint64_t matchFlags(const char* value, const char* names, char separator);

} // namespace TUtils
