/*
 * Parses numbers and colours from UTF-16 text by way of UTF-8 and the C library, and prints them
 * back. Unreadable input gives an empty result and no error. read_numbers leaves each piece
 * between slashes to read_number, so both accept the same spellings.
 */
#include "player/widgets/typed_values.h"

#include "player/base/printed.h"
#include "player/base/text.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>

namespace {

bool is_blank(char c)
{
    // strchr finds the terminating zero as well; without the first test, read_number would skip
    // past the end of its text.
    return c != 0 && std::strchr(" \t\r\n\v\f", c);
}

} // namespace

std::optional<double> read_number(const std::u16string& text)
{
    const std::string narrow = wide_to_utf8(text);
    const char* begin = narrow.c_str();
    while (is_blank(*begin))
        ++begin;
    char* end = nullptr;
    // Without a number strtod returns 0 and leaves `end` at `begin`. So an empty text gives 0, "12
    // px" gives 12, and "12px" and "abc" are refused.
    const double value = std::strtod(begin, &end);
    if ((*end != 0 && !is_blank(*end)) || !std::isfinite(value)) return {};
    return value;
}

std::vector<double> read_numbers(const std::u16string& text)
{
    std::vector<double> values;
    // The <= lets an empty last piece count: "1/" gives 1 and 0, and an empty text gives a single
    // 0.
    for (std::size_t begin = 0; begin <= text.size();) {
        const std::size_t end = std::min(text.find(u'/', begin), text.size());
        const std::optional<double> value = read_number(text.substr(begin, end - begin));
        if (!value) return {};
        values.push_back(*value);
        begin = end + 1;
    }
    return values;
}

std::optional<lib::color> read_color(const std::u16string& text)
{
    const std::string narrow = wide_to_utf8(text);
    const char* at = narrow.c_str();
    std::uint8_t parts[3];
    for (std::uint8_t& part : parts) {
        char* end = nullptr;
        // strtol skips the blanks in front of each number. Whatever follows the third one isn't
        // looked at.
        const long value = std::strtol(at, &end, 10); // the nearest long of a number that doesn't fit
        if (end == at || value < 0 || value > 255) return {};
        part = static_cast<std::uint8_t>(value);
        at = end;
    }
    return lib::color{255, parts[0], parts[1], parts[2]};
}

std::u16string format_number(const char* format, double value)
{
    // The first call only measures. The second needs room for a closing zero, which pop_back then
    // removes.
    const int length = std::snprintf(nullptr, 0, format, value);
    if (length < 0) return {};
    std::string text(static_cast<std::size_t>(length) + 1, '\0');
    std::snprintf(text.data(), text.size(), format, value);
    text.pop_back();
    return utf8_to_wide(text);
}

std::u16string color_text(lib::color color)
{
    return wide_printed("%d %d %d", color.red, color.green, color.blue);
}
