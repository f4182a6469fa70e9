#include "player/base/format_message.h"

#include <algorithm>
#include <ios>
#include <sstream>

namespace lib {

namespace {

// More than any text needs; a mistyped width mustn't fill the memory.
constexpr int widest = 1000;

struct type_letter {
    char letter;
    std::ios::fmtflags flags;
    std::ios::fmtflags alternate;
};

constexpr type_letter type_letters[] = {
    {'d', std::ios::dec, {}},
    {'i', std::ios::dec, {}},
    {'o', std::ios::oct, std::ios::showbase},
    {'x', std::ios::hex, std::ios::showbase},
    {'X', std::ios::hex | std::ios::uppercase, std::ios::showbase},
    {'f', std::ios::fixed, std::ios::showpoint},
    {'e', std::ios::scientific, std::ios::showpoint},
    {'E', std::ios::scientific | std::ios::uppercase, std::ios::showpoint},
};

struct format_spec {
    bool left = false;
    bool plus = false;
    bool alternate = false;
    bool zeros = false;
    int width = 0;
    int precision = -1;
    std::ios::fmtflags flags = std::ios::dec;
};

template <class Char>
bool take(std::basic_string_view<Char>& text, char wanted)
{
    if (text.empty() || text.front() != Char(wanted)) return false;
    text.remove_prefix(1);
    return true;
}

// -1 when there are no digits; numbers above `most` become `most`.
template <class Char>
int take_number(std::basic_string_view<Char>& text, int most)
{
    int number = -1;
    while (!text.empty() && text.front() >= Char('0') && text.front() <= Char('9')) {
        number = std::min(most, std::max(number, 0) * 10 + static_cast<int>(text.front() - Char('0')));
        text.remove_prefix(1);
    }
    return number;
}

template <class Char>
format_spec parse_spec(std::basic_string_view<Char> text)
{
    format_spec spec;
    spec.left = take(text, '-');
    spec.plus = take(text, '+');
    spec.alternate = take(text, '#');
    spec.zeros = take(text, '0');
    spec.width = std::max(0, take_number(text, widest));
    if (take(text, '.')) spec.precision = take_number(text, widest);
    for (const auto& [letter, flags, alternate] : type_letters) {
        if (take(text, letter)) {
            spec.flags = spec.alternate ? flags | alternate : flags;
            break;
        }
    }
    return spec;
}

template <class Char>
std::basic_string<Char> print(std::basic_string_view<Char> text, const format_spec&)
{
    return std::basic_string<Char>(text);
}

template <class Char, class Number>
std::basic_string<Char> print(Number number, const format_spec& spec)
{
    std::ostringstream out;
    out.imbue(std::locale::classic());
    out.flags(spec.flags);
    if (spec.plus) out << std::showpos;
    if (spec.precision >= 0) out.precision(spec.precision);
    out << number;
    const std::string text = out.str();
    return {text.begin(), text.end()};
}

template <class Char>
std::basic_string<Char> format_argument(const message_argument<Char>& argument, const format_spec& spec)
{
    auto text = std::visit([&](auto value) { return print<Char>(value, spec); }, argument);
    const std::size_t width = spec.width;
    if (text.size() < width) {
        text.insert(spec.left ? text.size() : 0, width - text.size(), spec.zeros ? Char('0') : Char(' '));
    }
    return text;
}

template <class Char>
void append(std::basic_string<Char>& result, std::string_view ascii)
{
    result.append(ascii.begin(), ascii.end());
}

} // namespace

template <class Char>
std::basic_string<Char> fill_placeholders(std::basic_string_view<Char> text,
                                          std::initializer_list<message_argument<Char>> arguments)
{
    std::basic_string<Char> result;
    for (;;) {
        const std::size_t open = text.find(Char('{'));
        result += text.substr(0, open);
        if (open == text.npos) return result;
        text.remove_prefix(open);
        if (text.size() > 1 && text[1] == Char('{')) {
            result += text.substr(0, 2);
            text.remove_prefix(2);
            continue;
        }
        const std::size_t close = text.find(Char('}'));
        if (close == text.npos) {
            append(result, "[error: parse error at '");
            result += text;
            append(result, "']");
            return result;
        }
        const auto inside = text.substr(1, close - 1);
        const std::size_t colon = std::min(inside.find(Char(':')), inside.size());
        const auto name = inside.substr(0, colon);
        auto digits = name;
        const int number = take_number(digits, widest);
        if (digits.empty() && number >= 1 && number <= static_cast<int>(arguments.size())) {
            const auto spec = parse_spec(inside.substr(std::min(colon + 1, inside.size())));
            result += format_argument(arguments.begin()[number - 1], spec);
        } else {
            append(result, "[error: argument '");
            result += name;
            append(result, "' missing]");
        }
        text.remove_prefix(close + 1);
    }
}

template std::string fill_placeholders(std::string_view, std::initializer_list<message_argument<char>>);
template std::u16string fill_placeholders(std::u16string_view,
                                          std::initializer_list<message_argument<char16_t>>);

} // namespace lib
