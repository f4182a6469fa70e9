#include "player/base/text.h"

#include "utility/ascii.h"

#include <algorithm>
#include <charconv>
#include <cstdint>

namespace {

void append_code_point(std::u16string& wide, char32_t code)
{
    if (code < 0x10000) {
        wide += static_cast<char16_t>(code);
        return;
    }
    wide += static_cast<char16_t>(0xD800 | ((code - 0x10000) >> 10 & 0x3FF));
    wide += static_cast<char16_t>(0xDC00 | ((code - 0x10000) & 0x3FF));
}

bool is_high_surrogate(char16_t unit)
{
    return unit >= 0xD800 && unit < 0xDC00;
}

bool is_low_surrogate(char16_t unit)
{
    return unit >= 0xDC00 && unit < 0xE000;
}

} // namespace

std::u16string utf8_to_wide(std::string_view text)
{
    std::u16string wide;
    wide.reserve(text.size());
    for (std::size_t i = 0; i < text.size();) {
        const auto lead = static_cast<unsigned char>(text[i++]);
        if (lead < 0x80) {
            wide += lead;
            continue;
        }
        const std::size_t more = (lead & 0xE0) == 0xC0 ? 1 : (lead & 0xF0) == 0xE0 ? 2 : 3;
        if (more > text.size() - i) break;
        char32_t code = lead & (0x3F >> more);
        for (std::size_t end = i + more; i < end; ++i)
            code = code << 6 | (text[i] & 0x3F);
        // Four bytes always make a pair, also for the values below 0x10000 that only malformed text holds.
        if (more == 3 && code < 0x10000) code += 0x100000;
        append_code_point(wide, code);
    }
    return wide;
}

std::string wide_to_utf8(std::u16string_view text)
{
    std::string narrow;
    narrow.reserve(text.size());
    const auto append = [&](char32_t byte) { narrow += static_cast<char>(byte); };
    for (std::size_t i = 0; i < text.size(); ++i) {
        char32_t code = text[i];
        if (is_high_surrogate(text[i]) && i + 1 < text.size() && is_low_surrogate(text[i + 1]))
            code = 0x10000 + (code - 0xD800) * 1024 + (text[++i] - 0xDC00);

        if (code < 0x80) {
            append(code);
            continue;
        }
        if (code < 0x800) {
            append(0xC0 | code >> 6);
        } else {
            if (code < 0x10000) {
                append(0xE0 | code >> 12);
            } else {
                append(0xF0 | code >> 18);
                append(0x80 | (code >> 12 & 0x3F));
            }
            append(0x80 | (code >> 6 & 0x3F));
        }
        append(0x80 | (code & 0x3F));
    }
    return narrow;
}

std::u16string widen_latin1(std::string_view text)
{
    std::u16string wide(text.size(), u'\0');
    std::transform(text.begin(), text.end(), wide.begin(),
                   [](char c) { return static_cast<unsigned char>(c); });
    return wide;
}

bool is_utf8(std::string_view text)
{
    return wide_to_utf8(utf8_to_wide(text)) == text;
}

std::string to_lower(std::string_view text, const std::locale& locale)
{
    std::string lower(text);
    std::use_facet<std::ctype<char>>(locale).tolower(lower.data(), lower.data() + lower.size());
    return lower;
}

std::u16string elide_middle(const std::u16string& text, std::size_t length)
{
    if (text.size() <= length) return text;
    return text.substr(0, length / 2) + u"..." + text.substr(text.size() - length / 2);
}

void remove_byte_order_mark(std::string& text)
{
    if (text.starts_with("\xEF\xBB\xBF")) text.erase(0, 3);
}

std::vector<std::string> split_at_char(std::string_view text, char separator)
{
    std::vector<std::string> pieces;
    while (!text.empty()) {
        const std::size_t end = std::min(text.find(separator), text.size());
        pieces.emplace_back(text.substr(0, end));
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return pieces;
}

namespace {

struct entity {
    char character;
    std::string_view text;
};
constexpr entity entities[] = {
    {'&', "&amp;"}, {'<', "&lt;"}, {'>', "&gt;"}, {'"', "&quot;"}, {'\'', "&apos;"},
};

// A signed decimal number's lowest 8 bits, 0 without digits.
char lowest_byte(std::string_view digits)
{
    std::size_t i = std::min(digits.find_first_not_of(" \t\n\v\f\r"), digits.size());
    const bool negative = i < digits.size() && digits[i] == '-';
    if (i < digits.size() && (digits[i] == '-' || digits[i] == '+')) ++i;
    std::uint8_t value = 0;
    for (; i < digits.size() && TUtils::isDigit(digits[i]); ++i)
        value = static_cast<std::uint8_t>(value * 10 + (digits[i] - '0'));
    return static_cast<char>(negative ? -value : value);
}

// Other programs write "233" or "xE9" where xml_escape leaves the letter as it is.
std::string character_of_number(std::string_view digits)
{
    const bool is_hex = digits.starts_with('x');
    std::uint32_t code = 0;
    std::from_chars(digits.data() + is_hex, digits.data() + digits.size(), code, is_hex ? 16 : 10);
    if (code < (is_hex ? 1 : 128) || code > 0x10FFFF) return std::string(1, lowest_byte(digits));
    std::u16string wide;
    append_code_point(wide, code);
    return wide_to_utf8(wide);
}

} // namespace

std::string xml_escape(std::string_view text)
{
    std::string escaped;
    escaped.reserve(text.size() + text.size() / 8);
    for (const char c : text) {
        if (static_cast<unsigned char>(c) <= ' ') {
            escaped += "&#" + std::to_string(int{c}) + ';';
            continue;
        }
        const auto* found = std::find_if(std::begin(entities), std::end(entities),
                                         [&](const entity& e) { return e.character == c; });
        if (found != std::end(entities))
            escaped += found->text;
        else
            escaped += c;
    }
    return escaped;
}

std::string xml_unescape(std::string_view text)
{
    std::string plain;
    plain.reserve(text.size());
    const std::size_t last_semicolon = text.rfind(';');
    for (std::size_t i = 0; i < text.size();) {
        const std::string_view rest = text.substr(i);
        if (rest.starts_with("&#") && last_semicolon != text.npos && i < last_semicolon) {
            const std::size_t semicolon = rest.find(';');
            plain += character_of_number(rest.substr(2, semicolon - 2));
            i += semicolon + 1;
            continue;
        }
        const auto* found = std::end(entities);
        if (rest[0] == '&')
            found = std::find_if(std::begin(entities), std::end(entities),
                                 [&](const entity& e) { return rest.starts_with(e.text); });
        if (found != std::end(entities)) {
            plain += found->character;
            i += found->text.size();
        } else {
            plain += rest[0];
            ++i;
        }
    }
    return plain;
}

std::string url_encode(std::string_view text, bool encode_slash, bool space_as_plus)
{
    static constexpr char hex[] = "0123456789ABCDEF";
    std::string encoded;
    for (const char c : text) {
        const bool plain =
            TUtils::isLetterOrDigit(c) || c == '-' || c == '.' || c == '_' || (c == '/' && !encode_slash);
        if (plain) {
            encoded += c;
        } else if (c == ' ' && space_as_plus) {
            encoded += '+';
        } else {
            const auto byte = static_cast<unsigned char>(c);
            encoded += {'%', hex[byte >> 4], hex[byte & 15]};
        }
    }
    return encoded;
}

std::string base64_decode(std::string_view text)
{
    static constexpr std::string_view digits =
        "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
    std::string bytes;
    std::uint32_t bits = 0;
    int count = 0;
    for (const char c : text.substr(0, text.find('\0'))) {
        const std::size_t digit = c == '-' ? 63 : digits.find(c);
        if (digit == digits.npos) continue;
        bits = bits << 6 | static_cast<std::uint32_t>(digit);
        count += 6;
        if (count < 8) continue;
        count -= 8;
        bytes += static_cast<char>(bits >> count & 0xFF);
    }
    return bytes;
}
