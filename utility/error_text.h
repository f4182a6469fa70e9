#pragma once

#include "utility/char_string.h"
#include "utility/error_code.h"

#include <cstdint>
#include <string>

namespace TUtils {

// The library's own result codes, 0 to 7: "cannot open file" and so on.
const char* resultCodeText(int code);

// "(5) Access is denied." for a code of platform/error_codes.h; a null text for 0.
CharString getWinErrorText(std::uint32_t code);
inline CharString describeWinError(std::uint32_t code)
{
    return getWinErrorText(code);
}

// "(2) No such file or directory" for one of errno's numbers.
CharString getCrtErrorText(int error);

// The installer tells each of errno's numbers in this way: with its code of platform/error_codes.h and that
// one's text, or the system's own for a number without a code.
CharString systemErrorText(int error);
// The same in parentheses, as the end of a message; empty for 0.
std::string reasonOf(int error);
// A failure with that code and text, the text behind the path if there is one; null for 0.
ErrorCode systemFailure(const char* location, int error, const std::string& path = {});

} // namespace TUtils
