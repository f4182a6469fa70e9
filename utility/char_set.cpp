#include "utility/char_set.h"

#include <algorithm>

namespace TUtils {

CharSet charsOf(const char* text)
{
    CharSet set;
    for (; text && *text; ++text)
        set.set(static_cast<unsigned char>(*text));
    return set;
}

CharSet charRange(signed char from, signed char to)
{
    CharSet set;
    for (int c = std::min(from, to); c <= std::max(from, to); ++c)
        set.set(static_cast<unsigned char>(c));
    return set;
}

const CharSet& whitespaceCharset()
{
    static const CharSet set = charsOf(" \t\n\r\v\f");
    return set;
}

const CharSet& textCharset()
{
    static const CharSet set = charRange(' ', '~') | charRange(-128, -1);
    return set;
}

bool testChars(const char* text, const char* chars, int mode)
{
    if (!text || !*text || !chars || !*chars) return mode == sharesNone || mode == onlyThese;
    const CharSet wanted = charsOf(chars);
    const CharSet held = charsOf(text);
    switch (mode) {
    case sharesAny:
        return (wanted & held).any();
    case holdsAll:
        return (wanted & ~held).none();
    case sharesNone:
        return (wanted & held).none();
    case onlyThese:
        return (held & ~wanted).none();
    default:
        return false;
    }
}

} // namespace TUtils
