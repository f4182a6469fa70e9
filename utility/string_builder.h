#pragma once

#include "utility/char_set.h"
#include "utility/grow_array.h"

#include <cstdarg>
#include <cstdint>
#include <memory>

namespace TUtils {

// A growing text. It can begin in a buffer of the caller's and moves to memory of its own once that is full;
// read the text from here, then, not from the buffer. Without memory an append throws std::bad_alloc.
class StringBuilder
{
  public:
    // Room comes in multiples of the granule (16 to 2^30). A factor above 1 makes it grow at least that much
    // each time.
    explicit StringBuilder(std::int64_t granule = 128, float growthFactor = 0);
    explicit StringBuilder(const char* text);
    StringBuilder(const StringBuilder& other);
    StringBuilder& operator=(const StringBuilder& other);

    enum AttachFlags { keepText = 2 };
    void attach(char* buffer, std::int64_t size, int flags = 0);
    void clear(); // keeps the room

    std::int64_t getGranule() const { return granule_; }
    void setGranule(std::int64_t granule);
    void setGrowthFactor(float factor);

    // NULs, null texts and empty ones add nothing.
    StringBuilder& appendChar(char c) { return appendRepeated(c, 1); }
    StringBuilder& appendRepeated(char c, unsigned count);
    StringBuilder& append(const char* text);
    StringBuilder& appendN(const char* text, std::int64_t n);
    StringBuilder& appendCharString(const CharString& text) { return append(text.c_str()); }
    StringBuilder& appendBuilder(const StringBuilder& other) { return appendN(other.buffer_, other.length_); }
    StringBuilder& appendInt(std::int64_t value, int radix = 10);
    StringBuilder& appendUInt64(std::uint64_t value);
    StringBuilder& appendJoined(const char* const* texts, int count, const char* separator);
    StringBuilder& appendJoined(const CharString* texts, int count, const char* separator);
    StringBuilder& appendJoined(const GrowArray<const char*>& texts, const char* separator);
    StringBuilder& appendJoined(const GrowArray<CharString>& texts, const char* separator);
    // Characters outside the set are replaced, or dropped when the replacement is NUL.
    StringBuilder& appendFiltered(const char* text, const CharSet& allowed, char replacement);
    [[gnu::format(printf, 2, 3)]] StringBuilder& appendFormat(const char* format, ...);
    [[gnu::format(printf, 2, 0)]] StringBuilder& appendFormat(const char* format, std::va_list arguments);

    // Null before the first append.
    const char* c_str() const { return buffer_; }
    std::string_view view() const { return {buffer_, static_cast<std::size_t>(length_)}; }
    std::int64_t length() const { return length_; }
    std::int64_t capacity() const { return capacity_; }
    CharString toCharString() const { return buffer_ ? CharString(view()) : CharString(); }

  private:
    std::unique_ptr<char[]> makeRoom(std::int64_t added);

    std::int64_t granule_;
    float growthFactor_;
    std::int64_t capacity_ = 0;
    std::int64_t length_ = 0;
    char* buffer_ = nullptr;
    std::unique_ptr<char[]> owned_; // holds the buffer unless it is the caller's
};

} // namespace TUtils
