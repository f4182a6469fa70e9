#include "installer/engine/variable_references.h"

#include <algorithm>

namespace {

constexpr std::string_view letters = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz_$";

} // namespace

bool takeBracketName(std::string_view& text, std::string_view& before, std::string_view& name)
{
    const auto begins = [&](std::size_t i) {
        return i < text.size() && (letters.find(text[i]) != text.npos || text[i] == '/' || text[i] == '?');
    };
    std::size_t start = text.find('[');
    while (start != text.npos && !begins(start + 1))
        start = text.find('[', start + 1);
    before = text.substr(0, start);
    if (start == text.npos) return false;
    text.remove_prefix(start + 1);
    name = text.substr(0, text.find(']'));
    text.remove_prefix(std::min(name.size() + 1, text.size()));
    return true;
}

bool takeDollarName(std::string_view& text, std::string_view& before, std::string_view& name)
{
    const std::size_t start = text.find('$');
    before = text.substr(0, start);
    if (start == text.npos) return false;
    text.remove_prefix(start + 1);
    name = text.substr(0, text.find_first_not_of(letters));
    text.remove_prefix(name.size());
    return true;
}
