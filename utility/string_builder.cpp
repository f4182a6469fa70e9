/*
 * Keeps a text in one block, the caller's or its own, and replaces the block by a larger one when
 * it is full. An append finds out how much it adds, has makeRoom provide for it, writes behind
 * length_ and restores the terminator. While there is a buffer, length_ is below capacity_ and
 * buffer_[length_] is NUL between calls. Text may be appended from the builder itself, which is
 * why several functions hold the block that makeRoom returns until they have finished copying.
 */
#include "utility/string_builder.h"

#include "utility/integer_text.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

namespace TUtils {

namespace {

std::int64_t length_of(const char* text)
{
    return text ? static_cast<std::int64_t>(std::strlen(text)) : 0;
}

// The next multiple of the granule: 21 with 16 gives 32.
std::int64_t round_up(std::int64_t size, std::int64_t granule)
{
    return (size + granule - 1) / granule * granule;
}

} // namespace

// The setters give both members their first values, so the limits hold from the start: a granule
// of 10 becomes 16.
StringBuilder::StringBuilder(std::int64_t granule, float growthFactor)
{
    setGranule(granule);
    setGrowthFactor(growthFactor);
}

StringBuilder::StringBuilder(const char* text) : StringBuilder(1024)
{
    if (const std::int64_t length = length_of(text)) {
        // The smallest power of two, from 16, that isn't below the length: 20 characters give 32.
        // A null or empty text keeps 1024 and takes no memory.
        std::int64_t granule = 16;
        while (granule < length)
            granule *= 2;
        setGranule(granule);
        appendN(text, length);
    }
}

StringBuilder::StringBuilder(const StringBuilder& other)
    : granule_(other.granule_), growthFactor_(other.growthFactor_)
{
    // makeRoom adds the terminator itself, hence the 1 less. The copy gets memory of its own, even
    // when the other one still uses a caller's buffer.
    if (other.buffer_) makeRoom(std::max(other.capacity_ - 1, other.length_));
    appendBuilder(other);
}

StringBuilder& StringBuilder::operator=(const StringBuilder& other)
{
    if (this == &other) return *this;
    // Copied in full before anything changes here, so a failed allocation leaves this text as it
    // was.
    StringBuilder copy(other);
    granule_ = copy.granule_;
    growthFactor_ = copy.growthFactor_;
    capacity_ = copy.capacity_;
    length_ = copy.length_;
    buffer_ = copy.buffer_;
    // Frees the old block. Moving the pointer doesn't move the memory, so buffer_ stays valid.
    owned_ = std::move(copy.owned_);
    return *this;
}

void StringBuilder::attach(char* buffer, std::int64_t size, int flags)
{
    // Settings made before attach are lost; set granule and factor after it.
    granule_ = 1024;
    growthFactor_ = 0;
    // Frees the builder's own memory, so the buffer passed in must not be part of it.
    owned_.reset();
    buffer_ = size > 0 ? buffer : nullptr;
    capacity_ = buffer_ ? size : 0;
    length_ = 0;
    if (!buffer_) return;
    // The limit of size - 1 keeps room for the terminator: four bytes "abcd" without a NUL become
    // "abc". Without the flag the text starts empty.
    if (flags & keepText)
        length_ =
            std::min(static_cast<std::int64_t>(strnlen(buffer, static_cast<std::size_t>(size))), size - 1);
    buffer_[length_] = '\0';
}

void StringBuilder::clear()
{
    length_ = 0;
    if (buffer_) *buffer_ = '\0';
}

void StringBuilder::setGranule(std::int64_t granule)
{
    granule_ = std::clamp<std::int64_t>(granule, 16, 0x40000000);
}

void StringBuilder::setGrowthFactor(float factor)
{
    // Factors up to 1 become 0, which makeRoom takes as no factor.
    growthFactor_ = factor > 1 ? std::min(factor, 1024.0F) : 0;
}

// Returns the old buffer, if it had to be replaced: what is appended next may lie in it.
std::unique_ptr<char[]> StringBuilder::makeRoom(std::int64_t added)
{
    // One more for the terminator.
    const std::int64_t required = length_ + added + 1;
    if (buffer_ && required <= capacity_) return nullptr;
    std::int64_t capacity = round_up(required, granule_);
    // The factor applies to the old capacity, and the larger result wins. With 32 bytes, granule
    // 16 and factor 2, a need of 33 gives 48 by granule but 64 by factor.
    if (growthFactor_ > 1) {
        const double grown = static_cast<double>(capacity_) * static_cast<double>(growthFactor_);
        if (grown > static_cast<double>(capacity))
            capacity = round_up(static_cast<std::int64_t>(grown), granule_);
    }
    // If this throws, no member has changed yet and the text is intact.
    std::unique_ptr<char[]> larger(new char[static_cast<std::size_t>(capacity)]);
    if (length_ > 0) std::memcpy(larger.get(), buffer_, static_cast<std::size_t>(length_));
    larger[length_] = '\0';
    buffer_ = larger.get();
    capacity_ = capacity;
    // Afterwards larger holds the block owned before, or null when the text lay in the caller's
    // buffer, which is never freed here.
    owned_.swap(larger);
    return larger;
}

StringBuilder& StringBuilder::appendRepeated(char c, unsigned count)
{
    if (c == '\0' || count == 0) return *this;
    // The old block can go at once, as the fill reads nothing from it.
    makeRoom(count);
    std::memset(buffer_ + length_, c, count);
    length_ += count;
    buffer_[length_] = '\0';
    return *this;
}

StringBuilder& StringBuilder::append(const char* text)
{
    return appendN(text, length_of(text));
}

StringBuilder& StringBuilder::appendN(const char* text, std::int64_t n)
{
    if (!text || n <= 0) return *this;
    // n is only an upper limit: the text ends at its first NUL, so length_ never counts one.
    const std::size_t length = strnlen(text, static_cast<std::size_t>(n));
    if (length == 0) return *this;
    // Held to the end of the function, because text may point into it.
    const auto old = makeRoom(static_cast<std::int64_t>(length));
    std::memcpy(buffer_ + length_, text, length);
    length_ += static_cast<std::int64_t>(length);
    buffer_[length_] = '\0';
    return *this;
}

StringBuilder& StringBuilder::appendInt(std::int64_t value, int radix)
{
    char digits[34];
    int64ToString(value, digits, radix, sizeof digits);
    return append(digits);
}

StringBuilder& StringBuilder::appendUInt64(std::uint64_t value)
{
    char digits[65];
    uint64ToString(value, digits, 10, sizeof digits);
    return append(digits);
}

// The lengths are measured first, so that the text grows once.
StringBuilder& StringBuilder::appendJoined(const char* const* texts, int count, const char* separator)
{
    if (!texts || count <= 0) return *this;
    // One separator fewer than texts, and null texts count as 0.
    std::int64_t length = length_of(separator) * (count - 1);
    for (int i = 0; i < count; ++i)
        length += length_of(texts[i]);
    // Kept through the whole loop, since the texts may lie in the old block. The appends below
    // then find room enough.
    const auto old = makeRoom(length);
    // A null text still gets its separators: "a", null and "b" give "a, , b".
    for (int i = 0; i < count; ++i)
        (i ? append(separator) : *this).append(texts[i]);
    return *this;
}

StringBuilder& StringBuilder::appendJoined(const CharString* texts, int count, const char* separator)
{
    if (!texts || count <= 0) return *this;
    // Borrowed pointers, so the strings must stay alive until the join is done.
    std::vector<const char*> plain;
    for (int i = 0; i < count; ++i)
        plain.push_back(texts[i].c_str());
    return appendJoined(plain.data(), count, separator);
}

StringBuilder& StringBuilder::appendJoined(const GrowArray<const char*>& texts, const char* separator)
{
    return appendJoined(texts.begin(), texts.length(), separator);
}

StringBuilder& StringBuilder::appendJoined(const GrowArray<CharString>& texts, const char* separator)
{
    return appendJoined(texts.begin(), texts.length(), separator);
}

StringBuilder& StringBuilder::appendFiltered(const char* text, const CharSet& allowed, char replacement)
{
    // Collected apart first, so the source may be this builder's own text.
    std::string filtered;
    for (; text && *text; ++text) {
        // The cast keeps characters above 127 from becoming negative indexes where char is signed.
        const char c = allowed[static_cast<unsigned char>(*text)] ? *text : replacement;
        if (c) filtered += c;
    }
    return append(filtered.c_str());
}

StringBuilder& StringBuilder::appendFormat(const char* format, ...)
{
    std::va_list arguments;
    va_start(arguments, format);
    appendFormat(format, arguments);
    va_end(arguments);
    return *this;
}

StringBuilder& StringBuilder::appendFormat(const char* format, std::va_list arguments)
{
    if (!format || !*format) return *this;
    const auto print = [&](std::int64_t room) {
        std::va_list again;
        // Printing uses up the list, and a second try may be needed, so each one works on a copy.
        va_copy(again, arguments);
        const int size = std::vsnprintf(room > 0 ? buffer_ + length_ : nullptr,
                                        static_cast<std::size_t>(room), format, again);
        va_end(again);
        return size;
    };
    const std::int64_t room = capacity_ - length_;
    int size = print(room);
    // The size excludes the terminator, so a size equal to the room is one byte too long. An error
    // is negative and adds nothing.
    if (size >= room) {
        if (buffer_) buffer_[length_] = '\0'; // an argument may be this text
        // Stays alive during the second print, which may read its arguments from it.
        const auto old = makeRoom(size);
        size = print(capacity_ - length_);
    }
    if (size > 0) length_ += size;
    if (buffer_) buffer_[length_] = '\0';
    return *this;
}

} // namespace TUtils
