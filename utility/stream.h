#pragma once

#include "utility/error_code.h"

#include <cstdint>

// A row of bytes with a position: a file, or a block of memory. Nothing here throws.
//
// Lengths in front of texts are little-endian, and no terminator is stored.
class PStream
{
  public:
    virtual ~PStream() = default;

    virtual TUtils::ErrorCode Open() = 0;
    virtual TUtils::ErrorCode Close() = 0;
    virtual TUtils::ErrorCode Flush() = 0;
    // How often it has been opened and not closed yet. Whoever is handed a stream opens it when this is 0.
    virtual int GetOpenCount() const = 0;

    // Both succeed with fewer bytes, which they count; Read does so at the end.
    virtual TUtils::ErrorCode Write(const void* data, std::int32_t n, std::int32_t* written) = 0;
    virtual TUtils::ErrorCode Read(void* data, std::int32_t n, std::int32_t* got) = 0;
    // All n bytes, or a failure.
    TUtils::ErrorCode WriteBuffer(const void* data, std::int32_t n);
    TUtils::ErrorCode ReadBuffer(void* data, std::int32_t n);

    TUtils::ErrorCode WriteString(const char* text); // the bytes alone
    // A length of 16 bits, then the bytes. The counts include the length.
    TUtils::ErrorCode WritePascalStr(const char* data, std::uint16_t n, std::int32_t* written);
    // Takes the buffer's size and gives the text's length. The buffer has to hold a terminator, too.
    TUtils::ErrorCode ReadPascalStr1(char* data, std::uint16_t* sizeThenLength, std::int32_t* got);
    // A length of 32 bits, then the bytes.
    TUtils::ErrorCode WriteCharString(const TUtils::CharString& text);
    TUtils::ErrorCode ReadCharString(TUtils::CharString& text);

    virtual TUtils::ErrorCode Seek(std::int64_t position) = 0;
    virtual TUtils::ErrorCode SeekOff(std::int64_t distance) = 0;
    // Files and memory count differently: see there.
    virtual TUtils::ErrorCode SeekEnd(std::int64_t offset) = 0;
    virtual std::int64_t GetSize() = 0; // -1 on failure
    virtual std::int64_t Tell() = 0;    // -1 on failure
    virtual bool IsEOF() = 0;
    virtual TUtils::ErrorCode Truncate(); // ends the stream at its position
};

namespace TUtils {

// Moves `count` bytes from position to position, `chunk` bytes at a time (0: 32768). A source that ends early
// is a failure. The totals tell how far it came.
ErrorCode copyStream(PStream& destination, PStream& source, std::int64_t count, std::int64_t* readTotal,
                     std::int64_t* writtenTotal, std::int32_t chunk = 0);

} // namespace TUtils
