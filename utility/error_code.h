#pragma once

#include "utility/char_string.h"

#include <cstdarg>
#include <memory>

namespace TUtils {

// Where a failure was seen, what it was, and the failure that caused it.
struct ErrorRecord {
    const char* location; // "PFileStream::Open" or "createPathImpl"; a literal, or null
    char message[512];
    int code; // the system's (platform/error_codes.h), one of the caller's own, or -1
    std::shared_ptr<ErrorRecord> cause;

    ErrorRecord(const char* place, int number, const char* text);
    ErrorRecord(const ErrorRecord&) = delete;
    ~ErrorRecord();
};

// The result of everything in this library and the installer that can fail: null for success, else a chain of
// records from the outermost operation down to the system call. As a condition it is true for a failure:
//
//     if (auto error = stream.Open(path)) return ErrorCode::wrap(std::move(error), "Engine::load", -1, ...);
//
// Messages are cut after 510 bytes. Texts from outside go through "%s".
class [[nodiscard]] ErrorCode
{
  public:
    ErrorCode() = default;

    static ErrorCode make(const char* location, int code); // without a message
    [[gnu::format(printf, 3, 4)]] static ErrorCode make(const char* location, int code, const char* format,
                                                        ...);
    // Null for 0, else the code with its text of resultCodeText.
    static ErrorCode fromResultCode(int code);
    // A new record in front of the source's chain, which the result takes over.
    static ErrorCode wrap(ErrorCode&& source, const char* location, int code);
    [[gnu::format(printf, 4, 5)]] static ErrorCode wrap(ErrorCode&& source, const char* location, int code,
                                                        const char* format, ...);
    // The same in place.
    void push(const char* location, int code);
    [[gnu::format(printf, 4, 5)]] void push(const char* location, int code, const char* format, ...);

    explicit operator bool() const { return newest_ != nullptr; }
    void release() { newest_.reset(); }

    // Of the record at that depth, the newest being 0; 0 behind the end of the chain.
    int getCode(int depth = 0) const;
    const ErrorRecord* newest() const { return newest_.get(); }
    // "[location] code: message | code: message", or "No error".
    CharString toString() const;
    // The same in a buffer; a piece that doesn't fit is left out with all that follow.
    void format(char* buffer, int size) const;

  private:
    void add(const char* location, int code, const char* message);
    [[gnu::format(printf, 4, 0)]] void addFormatted(const char* location, int code, const char* format,
                                                    std::va_list arguments);

    std::shared_ptr<ErrorRecord> newest_;
};

} // namespace TUtils
