/*
 * Classifies, trims and compares characters by fixed ASCII ranges, without asking the C locale.
 * Bytes above 127 are therefore neither letters nor digits, and sameIgnoringCase() matches them
 * only when they are equal.
 */
#pragma once

#include <algorithm>
#include <string_view>

// What ASCII says of characters, whatever the user's language.
namespace TUtils {

template <class Char>
constexpr bool isDigit(Char c)
{
    return c >= '0' && c <= '9';
}

template <class Char>
constexpr bool isLetter(Char c)
{
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

template <class Char>
constexpr bool isLetterOrDigit(Char c)
{
    return isLetter(c) || isDigit(c);
}

constexpr char lowerCase(char c)
{
    return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c;
}

// Its value, or -1.
constexpr int hexDigit(char c)
{
    if (isDigit(c)) return c - '0';
    c = lowerCase(c);
    return c >= 'a' && c <= 'f' ? c - 'a' + 10 : -1;
}

constexpr std::string_view trimmed(std::string_view text, std::string_view blanks = " \t\n\r\v\f")
{
    // In a text of blanks alone the search gives npos. Here min() turns that into the whole
    // length, and below npos + 1 wraps to 0, so the result is empty.
    text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size()));
    return text.substr(0, text.find_last_not_of(blanks) + 1);
}

constexpr bool sameIgnoringCase(std::string_view a, std::string_view b)
{
    return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [](char x, char y) { return lowerCase(x) == lowerCase(y); });
}

} // namespace TUtils
