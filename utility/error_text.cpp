#include "utility/error_text.h"

#include "platform/error_codes.h"
#include "platform/system.h"

#include <iterator>

namespace TUtils {

const char* resultCodeText(int code)
{
    static constexpr const char* texts[] = {
        "no error",
        "cannot open file",
        "error reading file",
        "error in file format",
        "cannot allocate memory",
        "format is not supported",
        "internal error",
        "error writing file",
    };
    return code >= 0 && code < static_cast<int>(std::size(texts)) ? texts[code] : "unknown error";
}

CharString getWinErrorText(std::uint32_t code)
{
    if (code == 0) return {};
    return "(" + std::to_string(code) + ") " + platform::code_text(static_cast<int>(code));
}

CharString getCrtErrorText(int error)
{
    return "(" + std::to_string(error) + ") " + (error ? platform::error_text(error) : "");
}

CharString systemErrorText(int error)
{
    const int code = platform::code_of_error(error);
    if (code == platform::general_failure)
        return "(" + std::to_string(code) + ") " + platform::error_text(error);
    return getWinErrorText(static_cast<std::uint32_t>(code));
}

std::string reasonOf(int error)
{
    return error == 0 ? std::string() : " (" + std::string(systemErrorText(error).view()) + ")";
}

ErrorCode systemFailure(const char* location, int error, const std::string& path)
{
    if (error == 0) return {};
    const std::string place = path.empty() ? path : path + ": ";
    return ErrorCode::make(location, platform::code_of_error(error), "%s%s", place.c_str(),
                           systemErrorText(error).c_str());
}

} // namespace TUtils
