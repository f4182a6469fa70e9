#include "player/document/sequence_opening.h"

#include "player/base/command_messages.h"
#include "player/base/paths.h"
#include "player/document/sequence_pattern.h"
#include "player/media/folder_watch.h"
#include "player/media/source_opening.h"

#include <algorithm>
#include <cstdlib>
#include <tuple>
#include <utility>
#include <vector>

namespace {

// --- Which files there are

struct frame_file {
    std::int32_t number = 0;
    // Of two files with one number the one counts that the mask writes, and then one with its letters.
    bool other_digits = false;
    bool other_case = false;
    std::string name;
};

bool comes_before(const frame_file& a, const frame_file& b)
{
    const auto rank = [](const frame_file& file) {
        return std::tuple(file.number, file.other_digits, file.other_case);
    };
    return rank(a) != rank(b) ? rank(a) < rank(b) : natural_name_less(a.name, b.name);
}

std::vector<frame_file> numbered_files(std::vector<std::string>&& files, const std::string& mask)
{
    std::vector<frame_file> found;
    for (std::string& name : files) {
        const auto number = match_number_pattern(name, mask);
        if (number && img::is_supported_image(name))
            found.push_back({*number, name.size() != frame_file_name(mask, *number).size(),
                             !match_number_pattern(name, mask, true), std::move(name)});
    }
    std::ranges::sort(found, comes_before);
    // shot.1.exr, shot.01.exr and shot.1.EXR are one frame.
    const auto doubles = std::ranges::unique(found, {}, &frame_file::number);
    found.erase(doubles.begin(), doubles.end());
    return found;
}

// The mask for frames that are missing: a '*' stands for as many digits as the frame next to zero has.
std::string mask_for_gaps(const std::vector<frame_file>& found, const std::string& mask)
{
    const std::size_t star = mask.find('*');
    if (star == mask.npos) return mask;
    const auto shortest =
        std::ranges::min_element(found, {}, [](const frame_file& file) { return std::abs(file.number); });
    std::size_t places = shortest->name.size() + 1 - mask.size();
    // A sign takes the place of a zero, but -3 comes before 0.
    if (shortest->number < 0 && shortest->name[star + 1] != '0') places--;
    return std::string(mask).replace(star, 1, places, '?');
}

std::vector<std::string> list_frames(const std::string& folder, const std::string& mask)
{
    std::vector<std::string> files = list_files(folder);
    if (mask == "*") {
        std::erase_if(files, [](const std::string& name) { return !img::is_supported_image(name); });
        std::ranges::sort(files, natural_name_less);
        return files;
    }

    std::vector<frame_file> found = numbered_files(std::move(files), mask);
    std::vector<std::string> names;
    if (found.empty()) return names;
    const std::int64_t first = found.front().number;
    const std::int64_t places = found.back().number - first + 1;
    const bool keep_gaps = 10 * std::ssize(found) >= 7 * places;
    names.reserve(keep_gaps ? static_cast<std::size_t>(places) : found.size());
    const std::string gap = mask_for_gaps(found, mask);
    for (frame_file& file : found) {
        while (keep_gaps && first + std::ssize(names) < file.number)
            names.push_back(frame_file_name(gap, static_cast<std::int32_t>(first + std::ssize(names))));
        names.push_back(std::move(file.name));
    }
    return names;
}

[[maybe_unused]] static const auto connected = list_sequence_files_hook = list_frames;

// --- Layers

// The size comes with the picture, which stays with the layer: it is about to be shown.
void read_image_header(track_info& layer, const composition_context& at)
{
    try {
        layer.layers = img::read_layers(layer.source_file());
    } catch (const std::exception&) { // loading the picture tells what is wrong with the file
        layer.layers.clear();
    }
    composition_context whole = at;
    whole.resolution = cache_resolution_type::full;
    layer.width = layer.height = 0;
    layer.load_frame_fp(0, whole);
}

void begin_sequence(track_info& layer, const std::string& folder, const std::string& mask,
                    std::vector<std::string>&& names, const composition_context& at)
{
    begin_source(layer, ti_source_type::sequence, folder, static_cast<std::int32_t>(names.size()));
    layer.names = std::move(names);
    layer.mask = mask;
    layer.name = mask == "*" ? path_filename(strip_trailing_separator(folder)) : sequence_display_name(mask);
    read_image_header(layer, at);
}

} // namespace

bool open_image(track_info& layer, const std::string& path, std::int32_t length,
                const composition_context& at)
{
    begin_source(layer, ti_source_type::image, path, 1);
    layer.retime = length;
    read_image_header(layer, at);
    return layer.width > 0;
}

bool open_sequence(track_info& layer, const std::string& pattern, std::int32_t still_length,
                   const composition_context& at)
{
    const auto [folder, mask] = split_path(pattern);
    std::vector<std::string> names = list_frames(folder, mask);
    if (names.empty()) {
        report_no_images(pattern);
        return false;
    }
    if (names.size() == 1) return open_image(layer, folder + names.front(), still_length, at);
    begin_sequence(layer, folder, mask, std::move(names), at);
    return true;
}

bool open_growing_sequence(track_info& layer, const std::string& path, const composition_context& at)
{
    const std::string pattern = make_sequence_pattern(path);
    if (pattern.empty()) return false;
    const auto [folder, mask] = split_path(pattern);
    std::vector<std::string> names = list_frames(folder, mask);
    const std::string first = path_filename(path);
    if (names.empty() && match_number_pattern(first, mask) && img::is_supported_image(first))
        names.push_back(first);
    if (names.empty()) {
        report_no_images(pattern);
        return false;
    }
    begin_sequence(layer, folder, mask, std::move(names), at);
    return true;
}

bool open_folder_sequence(track_info& layer, const std::string& folder, std::int32_t still_length,
                          const composition_context& at)
{
    return open_sequence(layer, join_path(folder, "*"), still_length, at);
}

bool open_sequence_with_frames(track_info& layer, const std::string& pattern, const std::string& frame_list,
                               const composition_context& at)
{
    const auto [folder, mask] = split_path(pattern);
    std::vector<std::string> names;
    for (const std::int32_t frame : parse_frame_list(frame_list))
        names.push_back(frame_file_name(mask, frame));
    if (names.empty()) return false;
    begin_sequence(layer, folder, mask, std::move(names), at);
    layer.range = frame_list;
    return true;
}

void take_sequence_files(track_info& layer, std::vector<std::string>&& names)
{
    layer.change_frame_count(static_cast<std::int32_t>(names.size()));
    layer.names = std::move(names);
    layer.range.clear();
    layer.held.frame_states.assign(layer.names->size(), frame_state_type::unknown);
    layer.invalidate_images();
}
