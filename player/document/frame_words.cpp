#include "player/document/frame_words.h"

#include "player/base/paths.h"
#include "player/document/sequence_pattern.h"
#include "player/formats/format.h"

#include <algorithm>

std::size_t count_other_frames(const std::string& path, std::span<const std::string> words)
{
    // A single file is left to those who open it: its disk may hang.
    if (!img::is_supported_image(path) || words.size() < 2 || words[0].starts_with("--")) return 0;
    const auto [folder, mask] = split_path(make_sequence_pattern(path));
    const auto is_frame = [&, &folder = folder, &mask = mask](const std::string& word) {
        const auto [directory, name] = split_path(full_path(word));
        return directory == folder && match_number_pattern(name, mask);
    };
    const auto end = std::ranges::find_if_not(words, is_frame);
    const bool stills = end != words.end() && *end == "--still_image";
    const auto count = static_cast<std::size_t>(end - words.begin());
    return mask.empty() || stills || count < 2 ? 0 : count;
}
