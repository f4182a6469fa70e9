/*
 * Formats into a buffer on the stack, so that a long text is cut, and passes it to the debugger.
 */
#include "utility/debug_print.h"

#include "platform/debugger.h"

#include <cstdarg>
#include <cstdio>

namespace TUtils {

void debugPrint(const char* format, ...)
{
    char text[4096] = "";
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    platform::write_to_debugger(text);
}

} // namespace TUtils
