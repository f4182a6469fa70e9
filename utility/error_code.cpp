/*
 * Builds, extends and prints chains of error records, newest first. All ways to make, wrap or push
 * an error end in add(), which puts one record in front of the chain it takes over. Copies of an
 * error share their records, so a record's cause is set only while the record is new, and cleared
 * only by its last owner. Running out of memory never turns a failure into success.
 */
#include "utility/error_code.h"

#include "utility/error_text.h"
#include "utility/string_builder.h"
#include "utility/text_buffer.h"

#include <algorithm>
#include <new>
#include <utility>

namespace TUtils {

namespace {

constexpr int message_limit = 511;

// Stands in for a record that there was no memory for, since a null chain would mean success.
std::shared_ptr<ErrorRecord> out_of_memory()
{
    static ErrorRecord record(nullptr, 4, resultCodeText(4));
    // The use count is 0, so the loop in the destructor stops here and leaves the static record
    // alone.
    return {std::shared_ptr<void>(), &record}; // owns nothing, so it needs no memory either
}

} // namespace

ErrorRecord::ErrorRecord(const char* place, int number, const char* text) : location(place), code(number)
{
    copyStringN(message, text, message_limit);
}

// One record after the other: a chain may be longer than the stack is deep.
ErrorRecord::~ErrorRecord()
{
    auto next = std::move(cause);
    // A record with another owner ends the walk, as that owner still needs the rest. Otherwise the
    // cause is taken out first, so the record dies without a chain of its own and nothing
    // recurses.
    while (next.use_count() == 1)
        next = std::exchange(next->cause, nullptr);
}

void ErrorCode::push(const char* location, int code)
{
    add(location, code, "");
}

void ErrorCode::add(const char* location, int code, const char* message)
{
    std::shared_ptr<ErrorRecord> record;
    try {
        // Made before the chain is touched: if this fails, an existing chain stays whole and only
        // the new record is lost.
        record = std::make_shared<ErrorRecord>(location, code, message);
    } catch (const std::bad_alloc&) {
        if (!newest_) newest_ = out_of_memory();
        return;
    }
    record->cause = std::move(newest_);
    newest_ = std::move(record);
}

void ErrorCode::addFormatted(const char* location, int code, const char* format, std::va_list arguments)
{
    char message[message_limit] = "";
    if (format) vformatToBuffer(message, message_limit, format, arguments);
    add(location, code, message);
}

void ErrorCode::push(const char* location, int code, const char* format, ...)
{
    std::va_list arguments;
    va_start(arguments, format);
    addFormatted(location, code, format, arguments);
    va_end(arguments);
}

ErrorCode ErrorCode::make(const char* location, int code)
{
    return wrap({}, location, code);
}

ErrorCode ErrorCode::make(const char* location, int code, const char* format, ...)
{
    ErrorCode error;
    std::va_list arguments;
    va_start(arguments, format);
    error.addFormatted(location, code, format, arguments);
    va_end(arguments);
    return error;
}

ErrorCode ErrorCode::fromResultCode(int code)
{
    // The text goes through "%s" so that a percent sign in it isn't read as a format.
    return code == 0 ? ErrorCode() : make(nullptr, code, "%s", resultCodeText(code));
}

ErrorCode ErrorCode::wrap(ErrorCode&& source, const char* location, int code)
{
    // Leaves the source null, that is, without an error.
    ErrorCode error = std::move(source);
    error.push(location, code);
    return error;
}

ErrorCode ErrorCode::wrap(ErrorCode&& source, const char* location, int code, const char* format, ...)
{
    ErrorCode error = std::move(source);
    std::va_list arguments;
    va_start(arguments, format);
    error.addFormatted(location, code, format, arguments);
    va_end(arguments);
    return error;
}

int ErrorCode::getCode(int depth) const
{
    // A negative depth gives 0, like one behind the end.
    const ErrorRecord* record = depth < 0 ? nullptr : newest_.get();
    for (; record && depth > 0; --depth)
        record = record->cause.get();
    return record ? record->code : 0;
}

CharString ErrorCode::toString() const
{
    if (!newest_) return "No error";
    StringBuilder text(128, 1.7F);
    for (const ErrorRecord* record = newest_.get(); record; record = record->cause.get()) {
        if (record != newest_.get()) text.append(" | ");
        if (record->location) text.appendChar('[').append(record->location).append("] ");
        text.appendInt(record->code);
        if (*record->message) text.append(": ").append(record->message);
    }
    return text.toCharString();
}

void ErrorCode::format(char* buffer, int size) const
{
    if (!newest_) {
        copyStringN(buffer, "No error", size);
        return;
    }
    if (size > 0) *buffer = '\0';
    // Moves on behind a piece that was written, so that size is always the room left from buffer
    // on. A negative length means that the piece didn't fit, and what was written of it is erased.
    const auto advance = [&](int length) {
        if (length < 0) *buffer = '\0';
        buffer += std::max(length, 0);
        size -= std::max(length, 0);
        return length >= 0;
    };
    // Below 2 bytes there is no room for a character and its NUL.
    for (const ErrorRecord* record = newest_.get(); record && size >= 2; record = record->cause.get()) {
        // The count includes the NUL, which the next piece overwrites: 4 for the separator, so the
        // buffer moves by 3.
        if (record != newest_.get()) advance(copyStringN(buffer, " | ", size) - 1);
        if (record->location && !advance(formatToBuffer(buffer, size, "[%s] ", record->location))) return;
        const char* colon = *record->message ? ": " : "";
        if (!advance(formatToBuffer(buffer, size, "%d%s%s", record->code, colon, record->message))) return;
    }
}

} // namespace TUtils
