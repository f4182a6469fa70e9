#include "player/export/nuke_script.h"

#include "player/base/paths.h"
#include "player/export/left_out.h"
#include "player/export/nuke_colors.h"
#include "player/export/script_text.h"

#include <algorithm>
#include <array>
#include <charconv>

using size = jiv::state::size;

namespace {

// Nuke would run what stands in brackets and look up what follows a dollar sign.
std::string literal(std::string_view text)
{
    return escape_characters(text, "\"\\[]$");
}

// A file's name is read once more, and that time anything but a quotation mark has a meaning again.
std::string literal_file(std::string_view path)
{
    return literal(escape_characters(path, "\\[]$"));
}

// Everything that a layer's nodes depend on besides the layer.
struct placement {
    const jiv::state* state; // null for layers that go into somebody else's script
    int offset;              // the script's frame for frame 0 of the timeline
    size canvas;
};

void write_format(std::string& out, size pixels, double aspect)
{
    script_printf(out, " format \"%d %d 0 0 %d %d %.3f %d_%d_%04d\"\n", pixels.width, pixels.height,
                  pixels.width, pixels.height, aspect, pixels.width, pixels.height,
                  math::truncated(aspect * 1000 + 0.5));
}

// --- Files

int frame_number(std::string_view digits)
{
    int number = -1;
    const char* const end = digits.data() + digits.size();
    const auto result = std::from_chars(digits.data(), end, number);
    return result.ec == std::errc() && result.ptr == end && !digits.starts_with('-') ? number : -1;
}

// Where a name has its number: so many characters before it and behind it.
struct number_place {
    std::size_t before = 0, behind = 0;
    std::size_t digits = 0; // the least that numbers have; 0: the files tell

    std::string_view in(const std::string& name) const
    {
        return name.size() > before + behind
                   ? std::string_view(name).substr(before, name.size() - before - behind)
                   : std::string_view();
    }
};

number_place find_number(const std::string& mask, const std::string& file)
{
    const auto last_run = [](const std::string& name, const char* characters) -> number_place {
        const std::size_t last = path_stem(name).find_last_of(characters); // extensions may have digits too
        if (last == name.npos) return {name.size()};
        const std::size_t first = name.find_last_not_of(characters, last) + 1; // npos + 1 is 0
        return {first, name.size() - last - 1, last + 1 - first};
    };
    if (mask.find('?') != mask.npos) return last_run(mask, "?");
    const std::size_t star = mask.find('*');
    if (mask != "*" && star != mask.npos) return {star, mask.size() - star - 1};
    const number_place place = last_run(file, "0123456789"); // a folder of files with names of any kind
    return {place.before, place.behind};
}

// Without an alpha channel a picture is transparent there, and adds its colours to what lies under it. One
// that it has stays.
void write_missing_alpha(std::string& out, int first, int last)
{
    script_printf(out,
                  "AddChannels {\n channels {-rgba.red -rgba.green -rgba.blue rgba.alpha}\n"
                  " color {{\"frame >= %d && frame <= %d\"}}\n}\n\n",
                  first, last);
}

// Makes the alpha channel 1 for as long as the layer has frames.
void write_ignore_alpha(std::string& out, int first, int last)
{
    out += "Group {\n label \"Ignore Alpha\"\n}\n"
           "Input {}\n\n"
           "Remove {\n channels {-rgba.red -rgba.green -rgba.blue rgba.alpha}\n}\n\n";
    write_missing_alpha(out, first, last);
    out += "Output {}\nend_group\n\n";
}

// Only "over" and "matte" heed an alpha channel. Other operations take all colours as they are, those of
// transparent parts and the black around a picture, too.
bool needs_ground(const track_info& layer)
{
    return layer.blend_type == img::blend_type::multiply ||
           (layer.blend_type != img::blend_type::normal && layer.alpha_type == img::alpha_type::normal);
}

void write_nuke_read_node(std::string& out, const track_info& layer, const placement& place,
                          const std::string& path, std::int64_t first, std::int64_t last)
{
    script_printf(out, "Read {\n inputs 0\n file \"%s\"\n", literal_file(path).c_str());
    write_format(out, {layer.width, layer.height}, layer.aspect * (place.state ? place.state->aspect() : 1));
    script_printf(out, " before black\n after black\n first %d\n last %d\n%s}\n\n", math::saturated(first),
                  math::saturated(last), layer.visible ? "" : " disable true\n");
    if (layer.layer.key == 2) // its alpha is that of the image layer
        script_printf(out, "Shuffle {\n in \"%s\"\n}\n\n", literal(layer.layer.name).c_str());
    if (layer.blend_type != img::blend_type::normal && !(place.state && needs_ground(layer))) return;
    // Shuffle gives an image layer that has no alpha channel a black one.
    const bool is_opaque = place.state && layer.layer.key == 2 && layer.has_opaque_source();
    if (layer.alpha_type == img::alpha_type::ignore || is_opaque)
        write_ignore_alpha(out, math::saturated(first), math::saturated(last));
    else if (place.state) // others merge copied layers as they like
        write_missing_alpha(out, math::saturated(first), math::saturated(last));
}

void write_time_offset(std::string& out, std::int64_t frames)
{
    if (frames != 0) script_printf(out, "TimeOffset {\n time_offset %d\n}\n\n", math::saturated(frames));
}

void write_nuke_sequence_read(std::string& out, const track_info& layer, const placement& place)
{
    const nuke_frames files = nuke_file_pattern(layer);
    const std::int64_t first = files.first;
    write_nuke_read_node(out, layer, place, to_forward_slashes(layer.path) + files.pattern,
                         first + layer.in_point(), first + std::min(layer.length(), layer.out_point()) - 1);
    write_time_offset(out, std::int64_t{place.offset} + layer.begin - first);
}

// Movies count from 1 there.
void write_movie_read(std::string& out, const track_info& layer, const placement& place)
{
    write_nuke_read_node(out, layer, place, to_forward_slashes(layer.path), layer.in_point() + 1,
                         std::min(layer.length(), layer.out_point()));
    write_time_offset(out, std::int64_t{place.offset} + layer.begin - 1);
}

// False for layers that no node can show.
bool write_source(std::string& out, const track_info& layer, const placement& place)
{
    if (layer.source_type == ti_source_type::image)
        write_nuke_read_node(out, layer, place, to_forward_slashes(layer.path),
                             std::int64_t{place.offset} + layer.timeline_in_point(),
                             std::int64_t{place.offset} + layer.timeline_out_point() - 1);
    else if (layer.source_type == ti_source_type::sequence)
        write_nuke_sequence_read(out, layer, place);
    else if (is_reader_kind(layer.source_type))
        write_movie_read(out, layer, place);
    else
        return false;
    return true;
}

// --- Layers

void write_transform(std::string& out, const track_info& layer, size canvas)
{
    const std::int64_t x = std::int64_t{canvas.width / 2} + layer.pos.x - layer.width / 2;
    const std::int64_t y = std::int64_t{canvas.height / 2} - layer.pos.y - layer.height / 2;
    const double scale_x = layer.scale_x / (layer.flip_x ? -100.0 : 100.0);
    const double scale_y = layer.scale_y / (layer.flip_y ? -100.0 : 100.0);
    if (scale_x == 1 && scale_y == 1 && x == 0 && y == 0) return;
    script_printf(out, "Transform {\n translate {%d %d}\n scale {%.2f %.2f}\n center {%d %d}\n}\n\n",
                  math::saturated(x), math::saturated(y), scale_x, scale_y, layer.width / 2,
                  layer.height / 2);
}

const char* covering(const track_info& layer)
{
    return layer.alpha_type == img::alpha_type::normal ? " operation matte\n" : " operation over\n";
}

// Gives transparent parts the colour that changes nothing: white where it multiplies, otherwise black.
void write_ground(std::string& out, const track_info& layer, const placement& place)
{
    if (layer.blend_type != img::blend_type::multiply) {
        out += "Premult {\n}\n\n";
        return;
    }
    out += "Constant {\n inputs 0\n color {1 1 1 1}\n";
    write_format(out, place.canvas, place.state->aspect());
    script_printf(out, "}\n\nMerge2 {\n inputs 2\n%s}\n\n", covering(layer));
}

// False when the layer has no nodes.
bool write_nuke_layer_nodes(std::string& out, const track_info& layer, const placement& place)
{
    if (!write_source(out, at_source_speed(layer), place)) return false;
    write_nuke_color_nodes(out, layer.tf);
    write_transform(out, layer, place.canvas);
    if (place.state && needs_ground(layer)) write_ground(out, layer, place);
    return true;
}

const char* merge_operation(const track_info& layer)
{
    switch (layer.blend_type) {
    case img::blend_type::normal:
        return covering(layer);
    case img::blend_type::add:
        return " operation plus\n";
    case img::blend_type::multiply:
        return " operation multiply\n";
    case img::blend_type::screen:
        return " operation screen\n";
    case img::blend_type::difference:
        return " operation difference\n";
    default:
        return "";
    }
}

// The knob of a layer that isn't always merged. Colour nodes that make black lighter do so before its first
// and after its last frame, too.
std::string disabling(const track_info& layer, const placement& place)
{
    if (!layer.visible) return " disable true\n";
    const track_info played = at_source_speed(layer);
    const std::int64_t first = std::int64_t{played.begin} + played.in_point();
    const std::int64_t last = std::int64_t{played.begin} + std::min(played.length(), played.out_point()) - 1;
    const auto lifts_black = [&](int channel) { return layer.tf.channel_curve(0, channel) > 0; };
    const bool is_always_there = first <= 0 && last >= place.state->timeline_length() - 1;
    if (is_always_there || std::ranges::none_of(std::array{0, 1, 2}, lifts_black)) return {};
    std::string knob;
    script_printf(knob, " disable {{\"frame < %d || frame > %d\"}}\n", math::saturated(place.offset + first),
                  math::saturated(place.offset + last));
    return knob;
}

void write_nuke_merge_node(std::string& out, const track_info& layer, const placement& place)
{
    script_printf(out, "Merge2 {\n inputs 2\n%s", merge_operation(layer));
    if (layer.opacity != 100) script_printf(out, " mix %f\n", layer.opacity / 100.0);
    out += disabling(layer, place) + "}\n\n";
}

// Others can be merged onto it as it is.
bool fills(const track_info& layer, const placement& place)
{
    return size{layer.width, layer.height} == place.canvas && layer.opacity == 100 &&
           layer.blend_type == img::blend_type::normal && layer.alpha_type != img::alpha_type::normal &&
           disabling(layer, place).empty();
}

// The script's frame for the timeline's frame 0, so that the earliest sequence keeps its numbers.
int frame_offset(const std::vector<const track_info*>& layers)
{
    std::int64_t offset = -1;
    for (const track_info* const layer : layers) {
        if (layer->source_type != ti_source_type::sequence) continue;
        const nuke_frames files = nuke_file_pattern(*layer);
        const std::int64_t start = std::int64_t{files.first} - layer->begin;
        if (files.first < 0 || files.last < 0 || start < 0) continue;
        offset = offset < 0 ? start : std::min(offset, start);
    }
    return math::saturated(std::max<std::int64_t>(offset, 0));
}

} // namespace

nuke_frames nuke_file_pattern(const track_info& layer)
{
    const std::vector<std::string>& names = *layer.names;
    if (names.empty()) return {layer.mask};
    const std::string& first = names.front();
    const number_place place = find_number(layer.mask, first);
    const std::string_view digits = place.in(first);
    if (digits.empty()) return {first};

    const bool same_length =
        std::ranges::all_of(names, [&](const std::string& name) { return name.size() == first.size(); });
    const std::size_t least = place.digits ? place.digits : same_length ? digits.size() : 0;
    const std::string number = least ? "%0" + std::to_string(least) + "d" : "%d";
    return {first.substr(0, place.before) + number + first.substr(first.size() - place.behind),
            frame_number(digits), frame_number(place.in(names.back()))};
}

void write_nuke_script(std::string& out, const jiv::state& state)
{
    std::vector<const track_info*> layers;
    size canvas = state.mask_size();
    for (const track_info& layer : state.tracks_) {
        layers.push_back(&layer);
        canvas = {std::max(canvas.width, layer.width), std::max(canvas.height, layer.height)};
    }
    const placement place{&state, frame_offset(layers), canvas};
    const std::int64_t first = place.offset;
    const int last = math::saturated(first + state.timeline_length() - 1);
    const double fps = state.fpcs() / 100.0;

    script_printf(out, "Root {\n inputs 0\n frame %d\n first_frame %d\n last_frame %d\n fps %.2f\n",
                  math::saturated(first + math::truncated(state.time())), place.offset, last, fps);
    write_format(out, state.mask_size(), state.aspect());
    out += "}\n\n";

    // Branches, topmost first. All but the last are merged, each onto what is beneath it.
    std::vector<const track_info*> branches;
    for (const track_info* const layer : layers)
        if (write_nuke_layer_nodes(out, *layer, place)) branches.push_back(layer);
    if (!layers.empty() && (branches.empty() || !fills(*branches.back(), place))) {
        out += "Constant {\n inputs 0\n";
        write_format(out, canvas, state.aspect());
        script_printf(out, " first %d\n last %d\n}\n\n", place.offset, last);
        branches.push_back(nullptr);
    }
    if (!branches.empty()) branches.pop_back();
    for (; !branches.empty(); branches.pop_back())
        write_nuke_merge_node(out, *branches.back(), place);
    script_printf(out, "Viewer {\n fps %.2f\n}\n\n", fps);
}

void write_nuke_layer_script(std::string& out, const jiv::state& state)
{
    std::vector<const track_info*> layers;
    for (const int index : state.selection())
        layers.push_back(&state.layer_at(index));
    const int offset = frame_offset(layers);
    for (const track_info* const layer : layers)
        write_nuke_layer_nodes(out, *layer, {nullptr, offset, {layer->width, layer->height}});
}
