#include "installer/engine/errors.h"

#include "utility/text_buffer.h"

void GenericError::setMessage(const char* format, std::va_list arguments)
{
    char text[4096];
    TUtils::vformatToBuffer(text, sizeof text, format, arguments);
    message_ = text;
}

GenericError::GenericError(const char* format, ...)
{
    std::va_list arguments;
    va_start(arguments, format);
    setMessage(format, arguments);
    va_end(arguments);
}

InstallerError::InstallerError(const char* format, ...)
{
    std::va_list arguments;
    va_start(arguments, format);
    setMessage(format, arguments);
    va_end(arguments);
}

NonFatalError::NonFatalError(const char* format, ...)
{
    std::va_list arguments;
    va_start(arguments, format);
    setMessage(format, arguments);
    va_end(arguments);
}
