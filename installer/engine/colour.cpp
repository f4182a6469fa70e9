#include "installer/engine/colour.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <string>

namespace {

std::uint32_t hexNumber(std::string_view text)
{
    std::uint32_t number = 0;
    std::from_chars(text.data(), text.data() + text.size(), number, 16);
    return number;
}

std::uint32_t opacityOf(std::string_view text)
{
    const std::size_t sign = text.find('%');
    if (sign == text.npos) return std::min(hexNumber(text), 255U);
    const std::string number(text.substr(0, sign));
    char* end = nullptr;
    const unsigned long percent = std::strtoul(number.c_str(), &end, 0);
    if (number.empty() || *end || number[0] == '-') return 255;
    return static_cast<std::uint32_t>(std::min(percent, 100UL)) * 255 / 100;
}

} // namespace

Colour parseColour(const char* colour, const char* opacity)
{
    const std::uint32_t rgb = hexNumber(colour ? colour : "");
    const std::uint32_t alpha = opacity ? opacityOf(opacity) : 255;
    return (rgb >> 16 & 0xff) | (rgb & 0xff00) | (rgb & 0xff) << 16 | alpha << 24;
}
