#pragma once

#include <initializer_list>
#include <string>
#include <string_view>
#include <variant>

// Message texts hold numbered placeholders: "{1}" is the first argument, and "{2:04d}" the second one with at
// least four digits. After the colon come, all of them optional and in this order: '-' to align left, '+',
// '#', '0' to fill with zeros, the width, '.' and the precision, and a letter as printf has it (d i o x X f e
// E).
// "{{" stays as it is. A placeholder that can't be filled becomes a text in brackets that says so.

namespace lib {

// Texts are not copied.
template <class Char>
using message_argument = std::variant<int, unsigned int, double, std::basic_string_view<Char>>;

template <class Char>
std::basic_string<Char> fill_placeholders(std::basic_string_view<Char> text,
                                          std::initializer_list<message_argument<Char>> arguments);

} // namespace lib

template <class... Arguments>
std::u16string format_message(std::u16string_view text, const Arguments&... arguments)
{
    return lib::fill_placeholders<char16_t>(text, {lib::message_argument<char16_t>(arguments)...});
}

template <class... Arguments>
std::string format_message_narrow(std::string_view text, const Arguments&... arguments)
{
    return lib::fill_placeholders<char>(text, {lib::message_argument<char>(arguments)...});
}
