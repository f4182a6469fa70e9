#include "player/export/left_out.h"

#include "player/export/after_effects_script.h"
#include "player/export/command_file.h"
#include "player/export/nuke_script.h"

#include <algorithm>
#include <vector>

namespace {

using T = track_info;

// They read the files of a sequence from its first number on, one after the other.
bool has_other_frames(const T& layer)
{
    if (layer.source_type != ti_source_type::sequence || layer.frames == 1) return false;
    const nuke_frames files = nuke_file_pattern(layer);
    return files.first < 0 || files.last - files.first + 1 != layer.frames;
}

// In After Effects only lift, gamma and gain have a value for each of them.
bool has_single_channels(const T& layer)
{
    const split_cc_value settings[] = {layer.exposure_rgb(), layer.brightness_rgb(), layer.contrast_rgb(),
                                       layer.hue_rgb(), layer.saturation_rgb()};
    return std::ranges::any_of(
        settings, [](const auto& value) { return value.red != value.green || value.blue != value.green; });
}

struct setting {
    const char* name;
    bool (*is_used)(const T& layer);
    bool nuke_has_it = false;
};
constexpr setting settings[] = {
    {"frames", has_other_frames},
    {"image layer", [](const T& l) { return l.layer.key != 0; }, true},
    {"channels", [](const T& l) { return l.channels != channel_view::rgb; }},
    {"stereo view", [](const T& l) { return l.target_view != target_view_type::both; }},
    {"speed", [](const T& l) { return l.retime != 1 && !l.has_single_frame_source(); }},
    {"crop", [](const T& l) { return l.crop; }},
    {"lookup table", [](const T& l) { return !l.tf.lookup_table_name().empty(); }},
    {"colour space",
     [](const T& l) { return l.tf.color_space() != img::transfer::color_space_type::automatic; }},
    {"colours of single channels", has_single_channels, true},
    {"colour key", [](const T& l) { return l.has_color_keys(); }},
    {"alpha source", [](const T& l) { return l.alpha_source_id != 0; }},
    {"fades", [](const T& l) { return l.fade_in != 0 || l.fade_out != 0; }},
    {"border", [](const T& l) { return l.border; }},
    {"volume", [](const T& l) { return l.has_audio() && (!l.audible || l.volume != 100); }, true},
    {"inversion", [](const T& l) { return l.invert_color || l.invert_alpha; }},
    {"temperature", [](const T& l) { return l.tf.temperature() != 6600; }, true},
    {"soft clip", [](const T& l) { return l.tf.soft_clip() != 0; }, true},
};

std::string joined(const std::vector<std::string>& parts, const char* separator)
{
    std::string text;
    for (const std::string& part : parts)
        text += (text.empty() ? "" : separator) + part;
    return text;
}

bool is_painted(const img::image& canvas)
{
    return std::ranges::any_of(canvas.planes, [](const auto& plane) {
        return std::ranges::any_of(plane, [](auto value) { return value != 0; });
    });
}

bool is_painted(const T& layer)
{
    return is_painted(*layer.brush_image) ||
           std::ranges::any_of(layer.brush_frames, [](const auto& one) { return is_painted(*one.second); });
}

// `lost` names what a layer loses; "layer" is all of it.
template <class Lost>
std::string list_layers(const jiv::state& state, Lost lost)
{
    std::vector<std::string> parts;
    for (const T& layer : state.tracks_) {
        const std::string name = '"' + layer.name + '"';
        const std::string what = lost(layer);
        if (!what.empty()) parts.push_back(what == "layer" ? "layer " + name : what + " of " + name);
    }
    return joined(parts, "; ");
}

std::string lost_settings(const T& layer, bool in_nuke)
{
    std::vector<std::string> names;
    for (const setting& one : settings)
        if (!(in_nuke && one.nuke_has_it) && one.is_used(layer)) names.emplace_back(one.name);
    const bool repeats = layer.loop_count() > 1 && !layer.has_single_frame_source();
    if (repeats && (in_nuke || layer.source_type != ti_source_type::sequence))
        names.emplace_back("repetition");
    return joined(names, ", ");
}

} // namespace

std::string left_out_of_nuke_script(const jiv::state& state)
{
    const std::string layers = list_layers(state, [](const T& layer) {
        return is_image_like(layer.source_type) ? lost_settings(layer, true) : "layer";
    });
    const lib::color back = state.back_color();
    if (!back.red && !back.green && !back.blue) return layers;
    return layers.empty() ? "background colour" : "background colour; " + layers;
}

std::string left_out_of_after_effects_script(const jiv::state& state)
{
    const double fps = state.fpcs() / 100.0;
    return list_layers(state, [&](const T& layer) -> std::string {
        const ti_source_type type = layer.source_type;
        const bool is_there =
            is_image_like(type) || type == ti_source_type::wave || type == ti_source_type::adjustment;
        if (!is_there) return "layer";
        const track_info played = played_in_after_effects(layer, fps);
        const bool keeps_speed = played.retime == layer.retime;
        const std::string lost = lost_settings(keeps_speed ? at_source_speed(layer) : layer, false);
        const bool is_synchronous =
            !is_reader_kind(type) || !layer.has_audio() || layer.fpcs2 == 0 || plays_at_own_rate(played, fps);
        if (is_synchronous) return lost;
        return lost.empty() ? "synchronous sound" : lost + ", synchronous sound";
    });
}

std::string left_out_of_command_file(const jiv::state& state)
{
    return list_layers(state, [](const T& layer) {
        std::string text;
        write_layer_options(text, nullptr, layer);
        return text.empty() ? "layer" : is_painted(layer) ? "painting" : "";
    });
}

track_info at_source_speed(const track_info& layer)
{
    track_info played = layer;
    if (!layer.has_single_frame_source()) played.retime = 1; // a picture has its length there
    return played;
}
