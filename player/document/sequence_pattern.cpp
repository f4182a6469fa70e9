#include "player/document/sequence_pattern.h"

#include "player/base/paths.h"
#include "utility/ascii.h"

#include <algorithm>
#include <charconv>

using TUtils::isDigit;
using TUtils::lowerCase;

namespace {

constexpr std::size_t most_frames = 10'000'000;
constexpr std::size_t most_digits = 32;

bool is_wildcard(char c)
{
    return c == '?' || c == '*';
}

// Whether a number that begins at `at` can have a sign there.
bool can_have_sign(std::string_view name, std::size_t at)
{
    return at == 0 || name[at - 1] == '.' || name[at - 1] == '_';
}

// Whether a number that begins at `at` can have more digits than its pattern: 10000 comes after 9999.
bool can_grow(std::string_view name, std::size_t at)
{
    return name[at] != '0' && (at == 0 || !isDigit(name[at - 1]));
}

std::string_view number_at(std::string_view text, std::size_t at)
{
    std::size_t end = at;
    while (end < text.size() && isDigit(text[end]))
        end++;
    return text.substr(at, end - at);
}

// Reads a number with an optional sign off the front of a text.
bool take_number(std::string_view& text, std::int32_t& number)
{
    const bool plus = text.starts_with('+');
    const std::string_view digits = text.substr(plus);
    if (plus && digits.starts_with('-')) return false;
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number);
    if (error != std::errc()) return false;
    text.remove_prefix(static_cast<std::size_t>(end - text.data()));
    return true;
}

bool take_character(std::string_view& text, char c)
{
    if (!text.starts_with(c)) return false;
    text.remove_prefix(1);
    return true;
}

// "%04d" in a name becomes "????".
bool replace_printf_number(std::string& stem)
{
    for (std::size_t at = stem.find('%'); at != stem.npos; at = stem.find('%', at + 1)) {
        const std::string_view digits = number_at(stem, at + 1);
        const std::size_t end = at + 1 + digits.size();
        std::size_t count = 0;
        const auto [rest, error] = std::from_chars(digits.data(), digits.data() + digits.size(), count);
        if (error != std::errc() || count < 1 || count > most_digits || end == stem.size() ||
            stem[end] != 'd')
            continue;
        stem.replace(at, end + 1 - at, count, '?');
        return true;
    }
    return false;
}

bool has_frame(const std::string& folder, const std::string& mask)
{
    return std::ranges::any_of(list_files(folder), [&](const std::string& name) {
        return match_number_pattern(name, mask).has_value();
    });
}

} // namespace

std::string make_sequence_pattern(const std::string& path)
{
    auto [folder, stem, extension] = split_path_parts(path);
    // All of these are legal in names too.
    if (!is_regular_file(path)) {
        if (std::ranges::any_of(stem, is_wildcard)) return path;
        if (replace_printf_number(stem)) return folder + stem + extension;
        if (stem.find('#') != stem.npos) {
            std::ranges::replace(stem, '#', '?');
            return folder + stem + extension;
        }
    } else if (std::ranges::any_of(stem, is_wildcard)) {
        return {};
    }

    std::size_t first = stem.find_last_not_of("0123456789") + 1; // npos is -1
    const bool is_negative = first > 0 && stem[first - 1] == '-' && can_have_sign(stem, first - 1);
    if (is_negative) first--;
    const std::string number = stem.substr(first);
    std::int32_t value = 0;
    if (std::from_chars(number.data(), number.data() + number.size(), value).ec != std::errc()) return {};
    stem.resize(first);

    // 1042 may come after 0999 or after 999, and -12 after -013 or after -13.
    const std::string places(number.size(), '?');
    const bool is_padded =
        number.size() > 1 &&
        (number[is_negative] == '0' || has_frame(folder, stem + '0' + places.substr(1) + extension));
    return folder + stem + (is_padded ? places : "*") + extension;
}

bool has_too_large_numbers(const std::string& path)
{
    const auto [folder, stem, extension] = split_path_parts(path);
    const std::size_t first = stem.find_last_not_of("0123456789") + 1; // npos is -1
    const std::string_view digits = std::string_view(stem).substr(first);
    std::int64_t number = 0;
    const auto read = std::from_chars(digits.data(), digits.data() + digits.size(), number);
    if (read.ec != std::errc() || number < INT32_MAX || number == INT64_MAX) return false;
    const auto is_there = [&, &folder = folder, &stem = stem, &extension = extension](std::int64_t other) {
        const std::string name = std::to_string(other);
        const std::string zeros(digits.size() - std::min(digits.size(), name.size()), '0');
        return is_regular_file(folder + stem.substr(0, first) + zeros + name + extension);
    };
    return is_there(number + 1) || (number > INT32_MAX && is_there(number - 1));
}

std::optional<std::int32_t> match_number_pattern(std::string_view name, std::string_view pattern,
                                                 bool exact_case)
{
    std::int64_t value = 0;
    char sign = 0;
    int digits = 0;
    bool any_wildcard = false;
    const auto take_digit = [&](std::size_t at) {
        if (at >= name.size() || !isDigit(name[at])) return false;
        value = value * 10 + (name[at] - '0');
        digits++;
        return true;
    };

    const std::size_t longer =
        pattern.find('*') == pattern.npos ? name.size() - std::min(name.size(), pattern.size()) : 0;
    std::size_t at = 0;
    for (const char c : pattern) {
        if (!is_wildcard(c)) {
            if (at >= name.size()) return {};
            if (exact_case ? name[at] != c : lowerCase(name[at]) != lowerCase(c)) return {};
            at++;
            continue;
        }
        any_wildcard = true;
        if (at < name.size() && !sign && !digits && (name[at] == '+' || name[at] == '-') &&
            can_have_sign(name, at))
            sign = name[at];
        else if (!take_digit(at))
            return {};
        at++;
        std::size_t more = c == '*' ? name.size() : digits == 1 && can_grow(name, at - 1) ? longer : 0;
        for (; more > 0 && value <= INT32_MAX && take_digit(at); more--)
            at++;
        if (value > INT32_MAX) return {};
    }
    if (at != name.size() || (any_wildcard && !digits)) return {};
    return static_cast<std::int32_t>(sign == '-' ? -value : value);
}

std::string frame_file_name(std::string_view mask, std::int32_t number)
{
    std::string name(mask);
    std::string digits = std::to_string(number < 0 ? -std::int64_t{number} : number);
    std::size_t leftmost = name.npos;
    for (std::size_t i = name.size(); i-- > 0;) {
        if (!is_wildcard(name[i])) continue;
        leftmost = i;
        name[i] = digits.empty() ? '0' : digits.back();
        if (!digits.empty()) digits.pop_back();
    }
    if (leftmost == name.npos) return name;
    const bool has_room = digits.empty() && name[leftmost] == '0';
    name.insert(leftmost, digits);
    if (number >= 0) return name;
    if (has_room)
        name[leftmost] = '-';
    else
        name.insert(leftmost, 1, '-');
    return name;
}

std::vector<std::int32_t> parse_frame_list(std::string_view text)
{
    std::vector<std::int32_t> frames;
    std::int32_t first = 0;
    while (frames.size() < most_frames && take_number(text, first)) {
        std::int32_t last = first;
        std::int32_t step = 1;
        std::string_view rest = text;
        if (take_character(rest, '-') && take_number(rest, last)) text = rest;
        rest = text;
        if (take_character(rest, '/') && take_number(rest, step)) text = rest;
        for (std::int64_t frame = first; frame <= last && frames.size() < most_frames;
             frame += std::max(step, 1))
            frames.push_back(static_cast<std::int32_t>(frame));
        if (!take_character(text, ',')) break;
    }
    return frames;
}

std::string sequence_display_name(std::string_view mask)
{
    std::string name(mask);
    if (name.find('#') == name.npos) std::ranges::replace(name, '?', '#');
    return name;
}

bool natural_name_less(std::string_view a, std::string_view b)
{
    // Names of a sequence are alike for most of their length. Numbers count from their first digit.
    std::size_t i = static_cast<std::size_t>(std::ranges::mismatch(a, b).in1 - a.begin());
    while (i > 0 && isDigit(a[i - 1]))
        i--;
    std::size_t j = i;
    while (i < a.size() && j < b.size()) {
        if (isDigit(a[i]) && isDigit(b[j])) {
            std::string_view x = number_at(a, i);
            std::string_view y = number_at(b, j);
            i += x.size();
            j += y.size();
            x.remove_prefix(std::min(x.find_first_not_of('0'), x.size()));
            y.remove_prefix(std::min(y.find_first_not_of('0'), y.size()));
            if (x.size() != y.size()) return x.size() < y.size();
            if (x != y) return x < y;
        } else {
            const auto c = static_cast<unsigned char>(lowerCase(a[i++]));
            const auto d = static_cast<unsigned char>(lowerCase(b[j++]));
            if (c != d) return c < d;
        }
    }
    if (i < a.size() || j < b.size()) return i == a.size();
    return a < b;
}
