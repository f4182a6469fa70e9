#pragma once

#include <cstdarg>

namespace TUtils {

// How a long operation tells of its progress and learns that it should stop.
class ProgressCallback
{
  public:
    virtual ~ProgressCallback() = default;

    virtual void setProgress(int done) = 0;
    // Not 0 asks for an end; it becomes the operation's result.
    virtual int checkAbort() = 0;
    // True when the calling thread has a window whose messages must go on while it waits.
    virtual int hasMessageLoop() = 0;
    virtual void processMessages() = 0;
    [[gnu::format(printf, 3, 4)]] virtual void printMessage(int level, const char* format, ...);
    virtual void onRunBegin() = 0;
    virtual void onRunEnd() = 0;
    // Every message ends up here.
    virtual void vprintMessage(int level, const char* format, std::va_list arguments) = 0;
};

} // namespace TUtils
