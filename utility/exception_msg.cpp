#include "utility/exception_msg.h"

#include "utility/text_buffer.h"

namespace TUtils {

ExceptionMsg::ExceptionMsg(const char* format, ...)
{
    std::va_list arguments;
    va_start(arguments, format);
    vformatToBuffer(text_, sizeof text_, format, arguments);
    va_end(arguments);
}

} // namespace TUtils
