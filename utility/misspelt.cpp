/*
 * Compares two names by removing their number at the end and then the front and back they share,
 * ignoring case; what is left shows the slip.
 */
#include "utility/misspelt.h"

#include "utility/ascii.h"

#include <algorithm>
#include <utility>

namespace {

std::string_view withoutNumber(std::string_view name)
{
    // A name of digits only becomes empty, as npos + 1 is 0.
    return name.substr(0, name.find_last_not_of("0123456789") + 1);
}

} // namespace

bool TUtils::isMisspelt(std::string_view name, std::string_view right)
{
    std::string_view one = withoutNumber(name), other = withoutNumber(right);
    if (std::max(one.size(), other.size()) < 3 || one == other) return false;
    const auto same = [](char a, char b) { return sameIgnoringCase({&a, 1}, {&b, 1}); };
    if (one.size() > other.size()) std::swap(one, other);
    while (!one.empty() && same(one.front(), other.front())) {
        one.remove_prefix(1);
        other.remove_prefix(1);
    }
    while (!one.empty() && same(one.back(), other.back())) {
        one.remove_suffix(1);
        other.remove_suffix(1);
    }
    // "abcd" and "abd" leave "c" and nothing, "form" and "from" leave "or" and "ro".
    return other.size() <= 1 ||
           (one.size() == 2 && other.size() == 2 && same(one[0], other[1]) && same(one[1], other[0]));
}
