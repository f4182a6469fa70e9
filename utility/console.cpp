/*
 * Builds log lines and hands them to a console's write(). print() and alert() format the message
 * in printFormatted() before any lock is taken; printLine() then adds the prefixes and writes
 * under the lock. PFileConsole sends each line to its log file and remembers the first failure.
 */
#include "utility/console.h"

#include "platform/system.h"
#include "platform/thread.h"
#include "utility/string_builder.h"

#include <algorithm>

using TUtils::ErrorCode;
using TUtils::LockGuard;
using TUtils::StringBuilder;

namespace {

void append_time(StringBuilder& line)
{
    constexpr const char* months[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                      "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
    const std::tm time = platform::local_time();
    line.appendFormat("[%i/%s/%i|%02i:%02i:%02i]    ", time.tm_year + 1900,
                      months[std::clamp(time.tm_mon, 0, 11)], time.tm_mday, time.tm_hour, time.tm_min,
                      time.tm_sec);
}

} // namespace

void PConsole::printFormatted(PConsole* console, const char* start, const char* format,
                              std::va_list arguments)
{
    // Spares the formatting when nothing would be printed. printLine() checks again under the
    // lock, since another thread may switch the console off in between.
    if (!console || !console->enabled_) return;
    char buffer[1024];
    StringBuilder text;
    text.attach(buffer, sizeof buffer);
    text.append(start).appendFormat(format, arguments);
    console->printLine(text.length() > 0 ? text.c_str() : "");
}

void PConsole::print(PConsole* console, const char* format, ...)
{
    std::va_list arguments;
    va_start(arguments, format);
    printFormatted(console, "", format, arguments);
    va_end(arguments);
}

void PConsole::alert(PConsole* console, const char* format, ...)
{
    std::va_list arguments;
    va_start(arguments, format);
    printFormatted(console, "*** ALERT! ", format, arguments);
    va_end(arguments);
}

void PConsole::printLine(const char* text)
{
    // Held from the numbering to the write, so that numbers rise in the order of the lines and no
    // two lines mix.
    const LockGuard guard(lock_);
    if (!enabled_) return;
    // With a four-digit year the prefixes take at most 13, 17 and 26 bytes and the line end 2,
    // together 58, which the 64 extra bytes hold.
    char buffer[1024 + 64];
    StringBuilder line;
    line.attach(buffer, sizeof buffer);
    if (prefix_ & lineNumber) line.appendFormat("%4u:  ", lines_++);
    if (prefix_ & threadId) line.appendFormat("[TID:0x%08X] ", platform::thread_id());
    if (prefix_ & localTime) append_time(line);
    line.append(text).append("\r\n");
    write(line.c_str(), static_cast<int>(line.length()));
}

ErrorCode PFileConsole::open(const char* name, std::uint32_t flags)
{
    const LockGuard guard(lock_);
    // Each open() starts afresh: flushing is off, and its own result replaces the error kept from
    // an earlier log.
    flushing_ = false;
    error_ = log_.Create(name, flags);
    return error_;
}

ErrorCode PFileConsole::close()
{
    const LockGuard guard(lock_);
    // A second close(), such as the destructor's, skips this and gives the kept error again.
    if (isOpen()) keep(log_.Close());
    return error_;
}

ErrorCode PFileConsole::getError()
{
    const LockGuard guard(lock_);
    return error_;
}

void PFileConsole::write(const char* bytes, int length)
{
    // Without an open file the line is dropped and no error is kept.
    if (!isOpen()) return;
    keep(log_.WriteBuffer(bytes, length));
    if (flushing_) keep(log_.Flush());
}

void PFileConsole::keep(ErrorCode error)
{
    // A later error is discarded, so a successful call or a second failure can't hide the first.
    if (!error_) error_ = std::move(error);
}
