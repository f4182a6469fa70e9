#include "utility/progress_callback.h"

namespace TUtils {

void ProgressCallback::printMessage(int level, const char* format, ...)
{
    std::va_list arguments;
    va_start(arguments, format);
    vprintMessage(level, format, arguments);
    va_end(arguments);
}

} // namespace TUtils
