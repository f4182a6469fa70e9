#include "player/export/sequence_names.h"

#include "player/base/paths.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace {

struct numbering {
    std::int64_t first = 0;
    std::size_t width = 5;
};

// Takes the number off the stem's end.
numbering take_number(std::string& stem, int start)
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
    stem += '.';
    return {.first = start};
}

} // namespace

std::string sequence_frame_name(const std::string& pattern, int frame, int last, int start)
{
    auto [directory, stem, extension] = split_path_parts(pattern);
    const numbering numbers = take_number(stem, start);
    const std::string number = std::to_string(numbers.first + frame);
    const std::size_t width = std::max(numbers.width, std::to_string(numbers.first + last).size());
    return directory + stem + std::string(width - std::min(width, number.size()), '0') + number + extension;
}

std::int64_t frame_to_audio_sample(std::int64_t frame, int rate)
{
    return std::llround(static_cast<double>(frame) * 100 / rate * 48000);
}
