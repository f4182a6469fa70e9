#include "player/document/sequence_opening.h"

#include "platform/directory.h"
#include "platform/file.h"
#include "platform/system.h"
#include "player/base/command_messages.h"
#include "player/base/paths.h"
#include "player/document/sequence_pattern.h"
#include "player/media/folder_watch.h"
#include "player/media/frame_cache.h"
#include "player/media/source_opening.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <optional>
#include <span>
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

// The numbers may outgrow the mask's digits: 10000 follows 9999. A date among the frames doesn't, nor does
// take10001 follow take0100.
void remove_strays(std::vector<frame_file>& found, const std::string& mask)
{
    if (mask.find('*') != mask.npos) return;
    const auto first =
        std::ranges::find(found, mask.size(), [](const frame_file& f) { return f.name.size(); });
    if (first == found.end()) return found.clear();
    const auto last = std::adjacent_find(first, found.end(), [](const frame_file& a, const frame_file& b) {
        return b.name.size() > a.name.size() && std::int64_t{b.number} - a.number > b.number / 10;
    });
    if (last != found.end()) found.erase(last + 1, found.end());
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
    remove_strays(found, mask);
    return found;
}

// The mask for frames that are missing: a '*' stands for as many digits as the frame next to zero has.
std::string mask_for_gaps(std::span<const frame_file> found, const std::string& mask)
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

std::vector<std::string> list_folder(const std::string& folder)
{
    std::vector<std::string> files = list_files(folder);
    std::erase_if(files, [](const std::string& name) { return !img::is_supported_image(name); });
    std::ranges::sort(files, natural_name_less);
    return files;
}

std::int64_t places_of(std::span<const frame_file> found)
{
    return found.empty() ? 0 : std::int64_t{found.back().number} - found.front().number + 1;
}

std::vector<std::string> names_of(std::span<const frame_file> found, const std::string& mask, bool keep_gaps)
{
    std::vector<std::string> names;
    if (found.empty()) return names;
    const std::int64_t first = found.front().number;
    names.reserve(keep_gaps ? static_cast<std::size_t>(places_of(found)) : found.size());
    const std::string gap = mask_for_gaps(found, mask);
    for (const frame_file& file : found) {
        while (keep_gaps && first + std::ssize(names) < file.number)
            names.push_back(frame_file_name(gap, static_cast<std::int32_t>(first + std::ssize(names))));
        names.push_back(file.name);
    }
    return names;
}

std::vector<std::string> list_frames(const std::string& folder, const std::string& mask)
{
    if (mask == "*") return list_folder(folder);
    const std::vector<frame_file> found = numbered_files(list_files(folder), mask);
    return names_of(found, mask, 10 * std::ssize(found) >= 7 * places_of(found));
}

// --- Which of them a layer shows that is open already

std::span<const frame_file> without_strays(std::span<const frame_file> found)
{
    while (places_of(found) > most_places) {
        const std::int64_t before = std::int64_t{found[1].number} - found[0].number;
        const std::int64_t after = std::int64_t{found.back().number} - found[found.size() - 2].number;
        found = before > after ? found.subspan(1) : found.first(found.size() - 1);
    }
    return found;
}

// Frames by their places in the layer; empty where places don't go by numbers.
std::vector<std::int32_t> frame_numbers(const layer_record& layer)
{
    std::vector<std::int32_t> numbers;
    if (layer.mask == "*") return numbers;
    for (const std::string& name : *layer.names) {
        const std::optional<std::int32_t> number = match_number_pattern(name, layer.mask);
        if (!number || (!numbers.empty() && *number <= numbers.back())) return {};
        numbers.push_back(*number);
    }
    return numbers;
}

bool has_closed_gaps(std::span<const std::int32_t> numbers)
{
    return !numbers.empty() && std::int64_t{numbers.back()} - numbers.front() >= std::ssize(numbers);
}

std::vector<std::string> list_layer_frames(const layer_record& layer, bool is_other_version)
{
    if (layer.mask == "*") return list_folder(layer.path);
    const std::vector<frame_file> found = numbered_files(list_files(layer.path), layer.mask);
    if (is_other_version) {
        // The same few frames of a shot stay side by side.
        const std::vector<std::int32_t> shown = frame_numbers(layer);
        if (has_closed_gaps(shown) && std::ranges::includes(shown, found, {}, {}, &frame_file::number))
            return *layer.names;
    }
    return names_of(without_strays(found), layer.mask, true);
}

[[maybe_unused]] static const auto connected = list_sequence_files_hook = list_layer_frames;

// --- Layers

// The first frame that can be read tells size and image layers. Its picture stays with the layer: mostly it's
// the one that is about to be shown.
void read_image_header(track_info& layer, const composition_context& at)
{
    constexpr std::int64_t patience = 5000; // a later frame tells the size when it's shown
    const std::int64_t begin = platform::clock_ms();
    forget_stale_cached_frames({layer.source_file()}); // another layer may have shown it before
    composition_context whole = at;
    whole.resolution = cache_resolution_type::full;
    layer.width = layer.height = 0;
    bool found = layer.load_decoded_frame(0, whole);
    std::int32_t frame = 0;
    while (!found && frame + 1 < layer.frames && platform::clock_ms() - begin < patience) {
        const command_messages_kept silent;
        found = layer.load_decoded_frame(++frame, whole);
    }
    try {
        layer.layers = img::read_layers(found ? layer.frame_source_name(frame) : layer.source_file());
    } catch (const std::exception&) { // loading the picture tells what is wrong with the file
        layer.layers.clear();
    }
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

// Some folders may be entered and not looked at.
void report_no_frames(const std::string& pattern)
{
    const std::string folder = path_directory(pattern);
    std::vector<platform::directory_entry> entries;
    const int error = is_directory(folder) ? platform::read_directory(folder, entries) : 0;
    error ? report_open_error_text(folder, platform::error_text(error)) : report_no_images(pattern);
}

} // namespace

std::int32_t last_frame_among(std::vector<std::string> files, const std::string& mask)
{
    const std::vector<frame_file> found = numbered_files(std::move(files), mask);
    return found.empty() ? INT32_MIN : found.back().number;
}

bool open_image(track_info& layer, const std::string& path, std::int32_t length,
                const composition_context& at)
{
    begin_source(layer, ti_source_type::image, path, 1);
    layer.retime = length;
    read_image_header(layer, at);
    return layer.width > 0;
}

bool open_sequence(track_info& layer, const std::string& pattern, std::int32_t still_length,
                   const composition_context& at, const std::string& named)
{
    const auto [folder, mask] = split_path(pattern);
    std::vector<std::string> names = list_frames(folder, mask);
    if (names.empty() && platform::examine(named)) names.push_back(path_filename(named));
    if (names.empty()) {
        report_no_frames(pattern);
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
        report_no_frames(pattern);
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

// Whoever has cut the layer sees the same frames at both ends. `places` as below, from the first one that the
// layer will have.
static void open_gaps(track_info& layer, std::span<const std::int32_t> places, std::int32_t ahead)
{
    const std::int32_t whole = layer.length();
    const std::int32_t cycles = layer.out_point() / whole;
    const auto moved = [&](std::int32_t time) {
        const auto frame = std::int64_t{time} * std::ssize(places) / whole;
        return time +
               static_cast<double>(places[static_cast<std::size_t>(frame)] - ahead - frame) * layer.retime;
    };
    const std::int32_t cut = layer.out_point() % whole;
    const double in = layer.in_point() > 0 ? moved(layer.in_point()) : 0;
    const double out = cut > 0 ? moved(cut - 1) + 1 : 0;
    layer.frames = std::ranges::max(places) - ahead + 1;
    layer.set_in_out_points(in, static_cast<double>(cycles) * layer.length() + out);
}

// Frames 1 to 12 and then 1001 to 1014, say. A version that has only begun to arrive isn't that far away.
static bool is_numbered_anew(std::span<const std::int32_t> places, std::ptrdiff_t files)
{
    const std::int64_t gap = std::max<std::int64_t>(places.front() - files, -1 - std::int64_t{places.back()});
    return gap > files + std::ssize(places);
}

// See take_sequence_files().
static std::vector<std::int32_t> places_among(std::span<const std::string> files, const layer_record& layer,
                                              bool is_other_version)
{
    std::vector<std::int32_t> places;
    const std::optional<std::int32_t> first =
        layer.mask == "*" ? std::nullopt : match_number_pattern(files.front(), layer.mask);
    bool is_replaced = !first;
    for (const std::string& name : *layer.names) {
        if (first) {
            const std::optional<std::int32_t> number = match_number_pattern(name, layer.mask);
            if (!number) return {};
            places.push_back(math::saturated(std::int64_t{*number} - *first));
        } else { // a picture of a folder that has gone makes room for the next one
            const auto file = std::ranges::lower_bound(files, name, natural_name_less);
            if (file != files.end() && *file == name) is_replaced = false;
            places.push_back(static_cast<std::int32_t>(file - files.begin()));
        }
    }
    if (first && is_other_version && !places.empty())
        is_replaced = is_numbered_anew(places, std::ssize(files));
    return is_replaced ? std::vector<std::int32_t>() : places;
}

std::vector<std::int32_t> take_sequence_files(track_info& layer, std::vector<std::string>&& names,
                                              bool is_other_version)
{
    std::int32_t ahead = 0;
    std::vector<std::int32_t> places;
    if (names != *layer.names) places = places_among(names, layer, is_other_version);
    if (!places.empty()) {
        if (layer.mask != "*") ahead = std::ranges::min(places);
        const bool are_side_by_side =
            places.back() - ahead == std::ssize(places) - 1 && places.front() == ahead;
        if (!are_side_by_side) open_gaps(layer, places, ahead);
    }
    layer.change_frames(static_cast<std::int32_t>(names.size()), ahead);
    layer.names = std::move(names);
    layer.range.clear();
    layer.held.frame_states.assign(layer.names->size(), frame_state_type::unknown);
    layer.invalidate_images();
    return places;
}

void add_missing_frames(track_info& layer, std::int32_t ahead, std::int32_t behind)
{
    std::int32_t frames = layer.frames + ahead + behind;
    if (layer.source_type == ti_source_type::sequence) {
        std::vector<frame_file> files = numbered_files(std::vector(*layer.names), layer.mask);
        if (files.empty()) return;
        const std::string mask = mask_for_gaps(files, layer.mask);
        const auto file = [&mask](std::int32_t number) {
            return frame_file{.number = number, .name = frame_file_name(mask, number)};
        };
        if (ahead > 0) files.insert(files.begin(), file(files.front().number - ahead));
        if (behind > 0) files.push_back(file(files.back().number + behind));
        layer.names = names_of(files, layer.mask, true);
        const std::span<const std::string> names = *layer.names;
        frames = static_cast<std::int32_t>(names.size()); // gaps that had been closed are open now
        for (const auto& missing : {names.first(ahead), names.last(behind)})
            for (const std::string& name : missing)
                forget_cached_file(join_path(layer.path, name));
    }
    layer.change_frames(frames, ahead);
    layer.held.frame_states.assign(static_cast<std::size_t>(frames), frame_state_type::unknown);
    layer.invalidate_images();
}
