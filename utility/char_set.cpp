/*
 * Builds sets of byte values from C texts; a null text gives an empty set.
 */
#include "utility/char_set.h"

namespace TUtils {

CharSet charsOf(const char* text)
{
    CharSet set;
    for (; text && *text; ++text)
        set.set(static_cast<unsigned char>(*text));
    return set;
}

const CharSet& whitespaceCharset()
{
    static const CharSet set = charsOf(" \t\n\r\v\f");
    return set;
}

} // namespace TUtils
