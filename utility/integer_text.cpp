/*
 * Turns integers into text and back. Both writers reduce their value to a magnitude and a sign for
 * write_digits, which fills the buffer within its size. Of the parsers, parseInt works by hand and
 * answers bad text with 0, while the strict pair leave the digits to the C library and check
 * around it what that would let through.
 */
#include "utility/integer_text.h"

#include "utility/ascii.h"

#include <cctype>
#include <cerrno>
#include <cstdlib>
#include <limits>

namespace TUtils {

namespace {

// Collects digits from the lowest up, then writes them in reverse. 1234 in radix 10 with size 3
// gives "34". The minus sign needs a spare byte: -12 becomes "-12" with size 4, but "12" with size
// 3.
void write_digits(std::uint64_t value, bool negative, char* buffer, int radix, int size)
{
    if (size <= 0) return;
    char digits[64]; // the lowest first
    int count = 0;
    if (radix >= 2 && radix <= 16) {
        do {
            digits[count++] = "0123456789ABCDEF"[value % static_cast<unsigned>(radix)];
            value /= static_cast<unsigned>(radix);
        } while (value > 0 && count < size - 1);
    }
    // The loop makes one digit even for size 1, which has room for the NUL only.
    if (count > size - 1) count = size - 1;
    if (negative && radix == 10 && count < size - 1) *buffer++ = '-';
    while (count > 0)
        *buffer++ = digits[--count];
    *buffer = '\0';
}

} // namespace

void int64ToString(std::int64_t value, char* buffer, int radix, int size)
{
    const auto bits = static_cast<std::uint64_t>(value);
    // Negating the unsigned bits also works for the lowest int64, whose magnitude no int64 can
    // hold.
    write_digits(value < 0 ? 0 - bits : bits, value < 0, buffer, radix, size);
}

void uint64ToString(std::uint64_t value, char* buffer, int radix, int size)
{
    write_digits(value, false, buffer, radix, size);
}

std::int32_t parseInt(const char* text)
{
    if (!text) return 0;
    while (*text == ' ' || (*text >= '\t' && *text <= '\r'))
        ++text;
    const bool negative = *text == '-';
    if (negative || *text == '+') ++text;
    std::uint32_t value = 0;
    for (; *text; ++text) {
        // Blanks behind the number count as wrong too, so "12 " gives 0.
        if (!isDigit(*text)) return 0;
        value = value * 10 + static_cast<std::uint32_t>(*text - '0');
    }
    return static_cast<std::int32_t>(negative ? 0 - value : value);
}

bool parseInt32Strict(std::int32_t* output, const char* text)
{
    if (!text || !(isDigit(*text) || *text == '-' || *text == '+')) return false;
    char* end = nullptr;
    // strtol sets errno on overflow but never clears it, so an older error would look like a
    // failure here.
    errno = 0;
    const long value = std::strtol(text, &end, 10);
    if (errno || end == text || *end) return false;
    // long has 64 bits on some platforms, so strtol alone doesn't catch every value that is too
    // large.
    if (value < std::numeric_limits<std::int32_t>::min() || value > std::numeric_limits<std::int32_t>::max())
        return false;
    *output = static_cast<std::int32_t>(value);
    return true;
}

bool parseUInt32Strict(std::uint32_t* output, const char* text, int radix)
{
    // strtoul skips blanks, and it takes "-1" for a large number.
    if (!text || std::isspace(static_cast<unsigned char>(*text)) || *text == '-') return false;
    if (radix <= 10 && !isDigit(*text)) return false;
    char* end = nullptr;
    errno = 0;
    const unsigned long value = std::strtoul(text, &end, radix);
    if (errno || end == text || *end || value > std::numeric_limits<std::uint32_t>::max()) return false;
    *output = static_cast<std::uint32_t>(value);
    return true;
}

} // namespace TUtils
