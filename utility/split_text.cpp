/*
 * Cuts C strings into items in two steps: a finder notes the separators' offsets and returns the
 * text's length, then splitByPositions copies what lies between them. splitString and splitAtChars
 * chain the two steps, and splitPairs and matchFlags build on those. The two splitAtSeparator
 * functions cut once and need no positions. No state is kept between calls.
 */
#include "utility/split_text.h"

#include "utility/ascii.h"
#include "utility/char_set.h"

#include <cstring>

namespace TUtils {

namespace {

struct item {
    int begin;
    int length;
};

// The items before, between and behind the positions.
template <class Use>
int for_each_item(int length, const GrowArray<int>& positions, int flags, Use use)
{
    int count = 0;
    int begin = 0;
    // One round more than there are positions: the last item ends at the length. "a,,b" has
    // positions 1 and 2 and length 4, which gives (0,1), (2,0) and (3,1); the empty middle one
    // goes unless splitKeepEmpty is set.
    for (int i = 0; i <= positions.length(); ++i) {
        const int end = i < positions.length() ? positions[i] : length;
        if (end > begin || flags & splitKeepEmpty) {
            use(item{begin, end - begin});
            ++count;
        }
        begin = end + 1;
    }
    return count;
}

} // namespace

int findCharPositions(const char* text, char separator, GrowArray<int>& positions)
{
    if (!text) return 0;
    int at = 0;
    // With a NUL as separator, one NUL parts two items and a second one right behind it ends the
    // list: "a\0b\0\0" gives position 1 and length 3. An empty first item stops the loop before
    // anything behind it is read.
    for (; text[at] || (separator == '\0' && at > 0 && text[at + 1]); ++at)
        if (text[at] == separator) positions.append(at);
    return at;
}

int findCharSetPositions(const char* text, const char* separators, GrowArray<int>& positions)
{
    const CharSet set = charsOf(separators);
    int at = 0;
    for (; text && text[at]; ++at)
        if (set[static_cast<unsigned char>(text[at])]) positions.append(at);
    return at;
}

int splitByPositions(const char* text, int length, CharStringArray& output, GrowArray<int>* itemLengths,
                     const GrowArray<int>& positions, int flags)
{
    // Comes before the check of the text, so that a null or empty text still clears the outputs.
    if (!(flags & splitAppend)) {
        output.resize(0);
        if (itemLengths) itemLengths->resize(0);
    }
    if (!text || length <= 0) return 0;
    const int before = output.length();
    output.resize(before + positions.length() + 1, true);
    output.resize(before);
    const int count = for_each_item(length, positions, flags, [&](item found) {
        output.append(CharString().assignBytes(text + found.begin, found.length));
        if (itemLengths) itemLengths->append(found.length);
    });
    if ((flags & splitKeepEmpty) && (flags & splitNoNulls))
        for (CharString& text_or_null : output)
            if (text_or_null.isNull()) text_or_null = "";
    return count;
}

int splitString(const char* text, char separator, CharStringArray& output, int flags)
{
    GrowArray<int> positions(0);
    const int length = findCharPositions(text, separator, positions);
    return splitByPositions(text, length, output, nullptr, positions, flags);
}

int splitAtChars(const char* text, const char* separators, CharStringArray& output, int flags)
{
    GrowArray<int> positions(0);
    const int length = findCharSetPositions(text, separators, positions);
    return splitByPositions(text, length, output, nullptr, positions, flags);
}

void splitAtSeparator(StringPair& output, const char* text, char separator)
{
    // A NUL as separator makes this an empty set, which leaves both texts null.
    const char separators[] = {separator, '\0'};
    splitAtSeparatorSet(output, text, separators);
}

void splitAtSeparatorSet(StringPair& output, const char* text, const char* separators)
{
    StringPair cut;
    if (text && *text && separators && *separators) {
        // Without a separator this is the whole length, and the NUL found there keeps the second
        // text null. "a=1=2" cut at '=' gives "a" and "1=2".
        const std::size_t length = std::strcspn(text, separators);
        cut.first.assignBytes(text, static_cast<int>(length));
        if (text[length]) cut.second = text + length + 1;
    }
    output = std::move(cut); // the text may be one of the output's
}

int splitPairs(const char* text, StringPairArray& output, const char* itemSeparators, char valueSeparator,
               int flags)
{
    CharStringArray items;
    // The flags aren't passed on: empty items are dropped here in any case, and only splitAppend
    // has an effect.
    const int count = splitAtChars(text, itemSeparators, items);
    if (!(flags & splitAppend)) output.resize(0);
    for (const CharString& item : items)
        splitAtSeparator(output.append({}), item.c_str(), valueSeparator);
    return count;
}

std::uint64_t matchFlags(const char* value, const char* names, char separator)
{
    // With a NUL, findCharPositions would look behind the terminator of an ordinary string.
    if (separator == '\0') return 0;
    CharStringArray wanted;
    CharStringArray known;
    splitString(value, separator, wanted);
    splitString(names, separator, known);
    std::uint64_t bits = 0;
    // For the names "read,write,run" the value "RUN,read" sets bits 2 and 0, which is 5. The 65th
    // name shares bit 0 with the first.
    for (int i = 0; i < known.length(); ++i)
        for (const CharString& item : wanted)
            if (sameIgnoringCase(item.view(), known[i].view())) bits |= std::uint64_t{1} << (i % 64);
    return bits;
}

} // namespace TUtils
