#include "player/export/sequence_names.h"

#include "player/base/paths.h"
#include "utility/ascii.h"

#include <algorithm>
#include <charconv>

namespace {

struct numbering {
    std::int64_t first = 0;
    std::size_t width = 5;
};

// "%04d", as many programs write it. Returns an empty piece where there is none.
std::string_view find_printf_number(std::string_view stem, std::size_t& digits)
{
    for (std::size_t at = stem.find('%'); at != stem.npos; at = stem.find('%', at + 1)) {
        const std::size_t end = std::min(stem.find_first_not_of("0123456789", at + 1), stem.size());
        digits = 1;
        const auto read = std::from_chars(stem.data() + at + 1, stem.data() + end, digits);
        const bool is_word =
            end == at + 1 && end + 1 < stem.size() && TUtils::isLetter(stem[end + 1]); // "5%done"
        if (end < stem.size() && stem[end] == 'd' && !is_word && read.ec != std::errc::result_out_of_range &&
            digits <= 32)
            return stem.substr(at, end + 1 - at);
    }
    return {};
}

// Splits the stem where its number stands, and takes that out.
numbering take_number(std::string& stem, std::string& behind, int start)
{
    const std::size_t digits = stem.find_last_not_of("0123456789") + 1; // 0 when there is nothing else
    if (digits < stem.size() && (digits == 0 || stem[digits - 1] == '_' || stem[digits - 1] == '.')) {
        std::int32_t first = 0;
        const auto read = std::from_chars(stem.data() + digits, stem.data() + stem.size(), first);
        if (read.ec == std::errc()) {
            const numbering found{first, stem.size() - digits};
            stem.resize(digits);
            return found;
        }
    }
    const std::size_t signs = stem.find_last_not_of('#') + 1;
    if (signs < stem.size()) {
        const numbering found{start, stem.size() - signs};
        stem.resize(signs);
        return found;
    }
    std::size_t digits_wanted = 0;
    if (const std::string_view found = find_printf_number(stem, digits_wanted); !found.empty()) {
        const auto at = static_cast<std::size_t>(found.data() - stem.data());
        behind = stem.substr(at + found.size());
        stem.resize(at);
        return {start, digits_wanted};
    }
    stem += '.';
    return {.first = start};
}

} // namespace

std::string sequence_frame_name(const std::string& pattern, int frame, int last, int start)
{
    auto [directory, stem, extension] = split_path_parts(pattern);
    std::string behind;
    const numbering numbers = take_number(stem, behind, start);
    const std::string number = std::to_string(numbers.first + frame);
    const std::size_t width = std::max(numbers.width, std::to_string(numbers.first + last).size());
    return directory + stem + std::string(width - std::min(width, number.size()), '0') + number + behind +
           extension;
}
