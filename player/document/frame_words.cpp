#include "player/document/frame_words.h"

#include "player/base/paths.h"
#include "player/document/patient_work.h"
#include "player/document/sequence_opening.h"
#include "player/document/sequence_pattern.h"
#include "player/formats/format.h"

#include <algorithm>

std::size_t count_other_frames(const std::string& path, std::span<const std::string> words)
{
    // A single file is left to those who open it: its disk may hang.
    if (!img::is_supported_image(path) || words.size() < 2 || words[0].starts_with("--")) return 0;
    const auto [folder, mask] = split_path(find_pattern_patiently(path));
    std::vector<std::string> names{path_filename(path)};
    for (const std::string& word : words) {
        const auto [directory, name] = split_path(full_path(word));
        if (directory != folder || !match_number_pattern(name, mask)) break;
        names.push_back(name);
    }
    const std::int32_t last = last_frame_among(names, mask);
    const auto end = std::find_if(names.begin() + 1, names.end(), [&, &mask = mask](const std::string& name) {
        return match_number_pattern(name, mask) > last;
    });
    const auto count = static_cast<std::size_t>(end - names.begin()) - 1;
    const bool stills = count < words.size() && words[count] == "--still_image";
    return mask.empty() || stills || count < 2 ? 0 : count;
}
