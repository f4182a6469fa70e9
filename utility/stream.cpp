/*
 * Builds exact and length-prefixed transfers, and copying between streams, on the virtual Read and
 * Write. Those may succeed with fewer bytes, so the functions here compare the counts and turn a
 * shortfall into a failure. An ErrorCode tests true when it holds an error, and {} is success.
 * After a failure nothing moves the position back, so part of the data may already have been
 * transferred.
 */
#include "utility/stream.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <new>
#include <string>

using TUtils::CharString;
using TUtils::ErrorCode;

// What a stream gets that doesn't override it: a failure, with nothing changed.
ErrorCode PStream::Truncate()
{
    return ErrorCode::make("PStream::Truncate", -1, "Not implemented");
}

ErrorCode PStream::WriteBuffer(const void* data, std::int32_t n)
{
    std::int32_t written = 0;
    if (auto error = Write(data, n, &written)) return error;
    if (written == n) return {};
    return ErrorCode::make("PStream::WriteBuffer", -1, "%i of %i bytes written", written, n);
}

ErrorCode PStream::ReadBuffer(void* data, std::int32_t n)
{
    std::int32_t got = 0;
    if (auto error = Read(data, n, &got)) return error;
    // On a shortfall the bytes that did arrive stay in the caller's memory, although the call
    // fails.
    if (got == n) return {};
    return ErrorCode::make("PStream::ReadBuffer", -1, "Expected %i bytes, got %i", n, got);
}

ErrorCode PStream::WriteString(const char* text)
{
    return WriteBuffer(text, static_cast<std::int32_t>(std::strlen(text)));
}

ErrorCode PStream::WritePascalStr(const char* data, std::uint16_t n, std::int32_t* written)
{
    constexpr const char* location = "PStream::WritePascalStr";
    constexpr int length_size = sizeof n;
    if (auto error = Write(&n, length_size, written)) return error;
    if (*written != length_size)
        return ErrorCode::make(location, -1, "%i of %i bytes written", *written, length_size);
    if (n == 0) return {};
    // Counted apart, because *written already holds the two bytes of the length. "abcd" ends with
    // 6.
    std::int32_t bytes = 0;
    auto error = Write(data, n, &bytes);
    *written += bytes;
    // An error from Write keeps its own message; the shortfall is reported only when Write itself
    // succeeded.
    if (!error && bytes != n) error.push(location, -1, "%i of %i bytes written", bytes, n);
    return error;
}

ErrorCode PStream::ReadPascalStr1(char* data, std::uint16_t* sizeThenLength, std::int32_t* got)
{
    constexpr const char* location = "PStream::ReadPascalStr1";
    // Saved first, since the same variable takes the result. It is overwritten only on success, so
    // after a failure it still holds the size.
    const std::uint16_t size = *sizeThenLength;
    std::uint16_t n = 0;
    if (auto error = Read(&n, sizeof n, got)) return error;
    if (*got != sizeof n)
        return ErrorCode::make(location, -1, "expected %i bytes, got %i", int{sizeof n}, *got);
    if (n > 0) {
        // The subtraction is done in int, so a size of 0 gives -1 and is refused instead of
        // wrapping round. Four characters need a size of 5.
        if (size - 1 < n)
            return ErrorCode::make(location, -1, "Buffer length = %i too short for %i characters", size, n);
        if (auto error = ReadBuffer(data, n)) return error;
        data[n] = '\0';
    }
    *got += n;
    *sizeThenLength = n;
    return {};
}

ErrorCode PStream::WriteCharString(const CharString& text)
{
    const std::int32_t n = text.length();
    if (auto error = WriteBuffer(&n, sizeof n)) return error;
    return WriteBuffer(text.view().data(), n);
}

ErrorCode PStream::ReadCharString(CharString& text)
{
    std::int32_t n = 0;
    if (auto error = ReadBuffer(&n, sizeof n)) return error;
    // From here on the old text is gone, even if the call fails. A length of 0 leaves the null
    // handle, so an empty text comes back as null.
    text.release();
    if (n == 0) return {};
    // What a damaged file states must not decide how much memory we take.
    const std::int64_t left = GetSize() - Tell();
    // A position behind the end would make the rest negative; it counts as 0. The number also
    // serves the message below when nothing is read.
    std::int32_t got = static_cast<std::int32_t>(std::clamp<std::int64_t>(left, 0, INT32_MAX));
    // A negative length, or one beyond the rest of the stream, skips the allocation and ends in
    // the error below, as a short read does.
    if (n > 0 && n <= got) {
        std::string bytes(static_cast<std::size_t>(n), '\0');
        if (auto error = Read(bytes.data(), n, &got)) return error;
        if (got == n) {
            text = bytes;
            return {};
        }
    }
    return ErrorCode::make("PStream::ReadCharString", -1, "expected %i bytes, got %i", n, got);
}

namespace TUtils {

ErrorCode copyStream(PStream& destination, PStream& source, std::int64_t count, std::int64_t* readTotal,
                     std::int64_t* writtenTotal, std::int32_t chunk)
{
    constexpr std::int32_t usual_chunk = 32768, largest_chunk = 32 << 20;
    *readTotal = *writtenTotal = 0;
    if (count <= 0) return {};
    // A larger chunk than 32 MiB is cut down to that; 0 or less selects the usual one.
    chunk = chunk > 0 ? std::min(chunk, largest_chunk) : usual_chunk;
    // The nothrow form turns a lack of memory into an error code, as nothing here may throw.
    const std::unique_ptr<char[]> block(new (std::nothrow) char[static_cast<std::size_t>(chunk)]);
    if (!block) return ErrorCode::fromResultCode(4);

    while (*writtenTotal < count) {
        // The last round takes what remains: 7 bytes in chunks of 3 go as 3, 3 and 1.
        const auto wanted = static_cast<std::int32_t>(std::min<std::int64_t>(chunk, count - *writtenTotal));
        std::int32_t read = 0, written = 0;
        auto error = source.Read(block.get(), wanted, &read);
        *readTotal += read;
        if (error) return error;
        // A short read is still written before the mismatch is reported, so the destination gets
        // the bytes that the source gave. Both totals are updated before their error is checked.
        error = destination.Write(block.get(), read, &written);
        *writtenTotal += written;
        if (error) return error;
        if (read != wanted || written != wanted)
            return ErrorCode::make("TUtils::copyStream", -1,
                                   "Copy stream mismatch: wanted %lli bytes, read %lli, written %lli",
                                   static_cast<long long>(count), static_cast<long long>(*readTotal),
                                   static_cast<long long>(*writtenTotal));
    }
    return {};
}

} // namespace TUtils
