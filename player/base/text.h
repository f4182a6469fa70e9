#pragma once

#include <locale>
#include <string>
#include <string_view>
#include <vector>

// Text is UTF-8 in narrow strings. Where its length in characters counts, it is UTF-16 in std::u16string,
// which QString takes and gives as it is. Nothing here fails: malformed text is converted as far as it goes.

// A sequence cut off by the end of the text is dropped.
std::u16string utf8_to_wide(std::string_view text);
// Surrogates without a partner become three bytes each, so that no text is lost on the way there and back.
std::string wide_to_utf8(std::u16string_view text);
// Each byte becomes the character of the same value.
std::u16string widen_latin1(std::string_view text);
// False for Latin-1 and other old encodings, which file names may still have.
bool is_utf8(std::string_view text);

// Byte by byte: the classic locale changes A to Z only.
std::string to_lower(std::string_view text, const std::locale& locale = std::locale::classic());

// Editors of other systems put one before the first letter.
void remove_byte_order_mark(std::string& text);

// The beginning and the end of a text that is longer than that, with "..." between them.
std::u16string elide_middle(const std::u16string& text, std::size_t length);

// "a,,b" has an empty piece between the others, "a," only one piece.
std::vector<std::string> split_at_char(std::string_view text, char separator);

// Spaces and control characters become numbers, so that attributes come back with their line ends.
std::string xml_escape(std::string_view text);
std::string xml_unescape(std::string_view text);

std::string url_encode(std::string_view text, bool encode_slash, bool space_as_plus);
// Skips what isn't a digit, line ends for example. '-' counts as '/': web logins may arrive that way.
std::string base64_decode(std::string_view text);
