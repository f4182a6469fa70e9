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

// A failure for one of errno's numbers, with its code of platform/error_codes.h; null for 0.
ErrorCode systemFailure(const char* location, int error);
// The same with errno's own number and text, for people; behind the path, if there is one.
ErrorCode crtFailure(const char* location, int error, const std::string& path = {});

} // namespace TUtils
