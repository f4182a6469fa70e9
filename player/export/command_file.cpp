#include "player/export/command_file.h"

#include "player/base/paths.h"
#include "player/base/text.h"
#include "player/export/lookup_names.h"
#include "player/fields/command_text.h"
#include "player/fields/value_text.h"
#include "player/movies/audio_output.h"
#include "utility/quoted_word.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace {

// --- Words

// Percent signs before a brace are doubled: the command line would read a field there.
std::string without_references(std::string_view text)
{
    std::string result;
    for (std::size_t at = 0; at < text.size(); at++) {
        const std::size_t end = std::min(text.find_first_not_of('%', at), text.size());
        result.append(end - at, '%');
        if (end == text.size()) break;
        if (text[end] == '{') result.append(end - at, '%');
        result += text[end];
        at = end;
    }
    return result;
}

std::string quoted(std::string_view text)
{
    return TUtils::quotedWord(without_references(text));
}

std::string real(double value)
{
    char text[32];
    const int digits = std::trunc(value) == value && std::abs(value) < 1e15 ? 15 : 6;
    return {text, std::to_chars(text, text + sizeof text, value, std::chars_format::general, digits).ptr};
}

// Appends "--name=value" lines.
class option_writer
{
  public:
    explicit option_writer(std::string& out) : out_(out) {}

    void text(const char* name, const std::string& value) const
    {
        out_.append("--").append(name).append("=").append(value) += '\n';
    }
    template <class Value>
    void operator()(const char* name, const Value& value) const
    {
        if constexpr (std::is_same_v<Value, double>)
            text(name, real(value));
        else if constexpr (std::is_same_v<Value, std::string>)
            text(name, quoted(value));
        else
            text(name, value_text(value));
    }
    template <class Value>
    void unless(const Value& usual, const char* name, const Value& value) const
    {
        if (value != usual) (*this)(name, value);
    }
    void if_set(const char* name, bool value) const { unless(false, name, value); }

  private:
    std::string& out_;
};

// --- Colour correction

void write_color_correction(std::string& out, const track_info& layer, bool all)
{
    const option_writer option(out);
    const auto write = [&](const track_info::color_setting& setting) {
        const auto [red, green, blue] = layer.color_values(setting);
        if (red != green || red != blue)
            option.text(setting.name, real(red) + ',' + real(green) + ',' + real(blue));
        else if (all || red != setting.usual())
            option(setting.name, red);
    };
    const auto settings = track_info::color_settings();
    write(*settings.front());
    if (all || layer.tf.soft_clip() != 0) option("soft_clip", layer.tf.soft_clip() / 100.0);
    if (all || layer.tf.temperature() != 6600) option("temperature", layer.tf.temperature());
    for (const track_info::color_setting* setting : settings.subspan(1))
        write(*setting);
}

// --- Sources. These return false where a layer can't be opened again.

std::string size_and_length(const track_info& layer)
{
    // A sequence that is painted has so many frames; its speed comes later.
    const bool sequence = layer.source_type == ti_source_type::brush_sequence;
    return value_text(std::vector{layer.width, layer.height, sequence ? layer.frames : layer.length()});
}

void write_sequence(std::string& out, const track_info& layer)
{
    if (layer.mask == "*") {
        out += quoted(strip_trailing_separator(layer.path)) + '\n';
        return;
    }
    std::string mask = layer.mask;
    if (mask.find('#') == mask.npos) std::ranges::replace(mask, '?', '#');
    out += quoted(layer.path + mask) + '\n';
    if (!layer.range.empty()) {
        const bool one_word = layer.range.find_first_of(" \t\"") == layer.range.npos;
        option_writer(out).text("range", one_word ? layer.range : quoted(layer.range));
    } else if (layer.frames == 1) {
        out += "--force_sequence\n"; // a single file would be a picture that doesn't move
    }
}

void write_r3d(std::string& out, const track_info& layer)
{
    const option_writer option(out);
    option("r3d_resolution", layer.rds);
    option("r3d_track", layer.rcs.video_track);
    option("r3d_preset", r3d_color_preset(layer.rcs.preset));
    option("r3d_kelvin", layer.rcs.kelvin);
    option("r3d_tint", layer.rcs.tint / 100.0);
    option("r3d_iso", layer.rcs.iso);
    option("r3d_flut", layer.rcs.compensation / 100.0);
    option("r3d_color_space", layer.rcs.color_space);
    option("r3d_gamma_curve", layer.rcs.gamma_curve);
}

void write_text(std::string& out, const track_info& layer)
{
    const text_style& style = layer.text_attr;
    const option_writer option(out);
    const auto effect = [&](const char* name, lib::color color) {
        option.text(name, color.alpha ? value_text(color) : "none");
    };
    option("text_align_x", align_x_type(style.align_x));
    option("text_align_y", align_y_type(style.align_y));
    option("text_font", style.font);
    option("text_size", style.size);
    option("text_bold", style.bold);
    option("text_italic", style.italic);
    option("text_color", style.color);
    effect("text_outline_color", style.outline_color);
    effect("text_shadow_color", style.shadow_color);
    option.text("text_back_color", style.has_back_color ? four_byte_color_text(style.back_color) : "none");
    option("text_back_cover_layer", style.back_cover_layer);
    option.text("text", "0,0," + quoted(escape_command_text(wide_to_utf8(layer.text))));
}

bool write_source(std::string& out, const track_info& layer)
{
    const option_writer option(out);
    switch (layer.stored_source_type()) {
    case ti_source_type::image:
        out += quoted(layer.path) + "\n--still_image\n";
        option("length", layer.length());
        return true;
    case ti_source_type::sequence:
        write_sequence(out, layer);
        return true;
    case ti_source_type::rtv:
    case ti_source_type::avi:
    case ti_source_type::directshow:
    case ti_source_type::quicktime:
    case ti_source_type::wave:
    case ti_source_type::ph_cine:
    case ti_source_type::qivf:
    case ti_source_type::ffmpeg:
        out += quoted(layer.path) + '\n';
        return true;
    case ti_source_type::r3d:
        out += quoted(layer.path) + '\n';
        write_r3d(out, layer);
        return true;
    case ti_source_type::adjustment:
        option.text("new_adjustment_layer", size_and_length(layer));
        return true;
    case ti_source_type::brush:
        option.text("new_brush_layer", size_and_length(layer));
        return true;
    case ti_source_type::brush_sequence:
        option.text("new_brush_sequence_layer", size_and_length(layer));
        return true;
    case ti_source_type::text:
        option.text("new_text_layer", size_and_length(layer));
        write_text(out, layer);
        return true;
    case ti_source_type::video:
        option("new_video_layer", layer.vdev);
        option("length", layer.length());
        return true;
    default:
        return false;
    }
}

// --- Everything else about a layer

void write_time(std::string& out, const track_info& layer)
{
    const option_writer option(out);
    option.unless(0, "group_id", layer.group_id);
    option.unless(0, "begin", layer.begin);
    // The speed moves both points, which count in frames of the timeline. A picture has its length instead.
    if (layer.retime != 1 && !layer.has_single_frame_source())
        option.text("retime", value_text(layer.retime));
    option.unless(0, "in_point", layer.in_point());
    option.unless(layer.length(), "out_point", layer.out_point());
}

void write_place(std::string& out, const jiv::state* state, const track_info& layer)
{
    const option_writer option(out);
    // Settings may have an aspect for all pictures of this size.
    if (layer.aspect != 1 || (state && state->default_aspect_.contains({layer.width, layer.height})))
        option("pixel_aspect", layer.aspect);
    option.unless(100, "scale_x", layer.scale_x);
    option.unless(100, "scale_y", layer.scale_y);
    option.if_set("flip_x", layer.flip_x);
    option.if_set("flip_y", layer.flip_y);
    if (layer.border)
        option("border", layer.border_color);
    else if (layer.safe_area) {
        option("border_color", layer.border_color);
        option("border", false); // which the colour has switched on
    }
    option.if_set("layer_safe_area", layer.safe_area);
    if (layer.crop) option.text("crop", value_text(layer.crop_xy, layer.crop_wh));
}

void write_color_key(std::string& out, const char* name, const color_key& key)
{
    if (!key.enabled) return;
    option_writer(out).text(name, value_text(key.key) + ',' + real(key.slope * 0.5) + ',' +
                                      value_text(key.tolerance));
}

void write_alpha_source(std::string& out, const track_info& layer)
{
    const option_writer option(out);
    option("alpha_source_channel", layer.alpha_source_channel);
    option.unless(alpha_source_range::none, "alpha_source_range", layer.alpha_source_range);
    option.if_set("alpha_source_invert", layer.alpha_source_invert);
    option.if_set("alpha_source_stretch", layer.alpha_source_stretch);
    option("alpha_source_mode", layer.alpha_source_mode);
    option("alpha_source_channel2", layer.alpha_source_channel2);
}

// --- The composition

void write_timeline(std::string& out, const jiv::state& state)
{
    const option_writer option(out);
    option("timeline", state.timeline_length());
    option("wa_begin", state.work_area_begin());
    option("wa_end", state.work_area_end());
    option("time", state.time());
}

void write_composition_options(std::string& out, const jiv::state& state)
{
    const option_writer option(out);
    write_timeline(out, state);
    option.text("back_color",
                state.back_color_transparent() ? "transparent" : value_text(state.back_color()));
    option("safe_area", state.safe_area());
    option("mask_type", state.mask_type());
    option("mask_size", state.mask_size());
    option("fps", state.fpcs() / 100.0);
    option("zoom", static_cast<int>(state.zoom() * 100 + 0.5));
    option("pan", state.pan());
    option("frame_base", state.frame_base());
    option("global_aspect", state.aspect());
    option("apply_transforms_to_mask", state.mask_transforms_enabled());
    option("stereo_view", state.target_view());
    option("stereo_mode", state.stereo_view());
    if (audio_output_is_open()) option("global_volume", state.volume());
}

} // namespace

void write_layer_options(std::string& out, const jiv::state* state, const track_info& layer)
{
    if (!write_source(out, layer)) return;
    const option_writer option(out);
    option("name", layer.name);
    write_time(out, layer);
    option.unless({}, "position", layer.pos);
    option.unless(img::blend_type::normal, "blend", layer.blend_type);
    option("alpha", layer.alpha_type);
    if (layer.has_video()) option.unless(100, "opacity", layer.visible ? layer.opacity : 0);
    option.unless(0, "fade_in", layer.fade_in);
    option.unless(0, "fade_out", layer.fade_out);
    option.if_set("invert_color", layer.invert_color);
    option.if_set("invert_alpha", layer.invert_alpha);

    option("color_space", layer.tf.color_space());
    option.unless({}, "lookup_table", absolute_lookup_name(layer.tf.lookup_table_name()));
    write_color_correction(out, layer, false);
    option.if_set("disable_cc", layer.tf.disable_cc());

    option.if_set("auto_update", layer.auto_update);
    option.if_set("disable_caching", layer.disable_cache);
    write_place(out, state, layer);
    write_color_key(out, "primary_color_key", layer.ck_primary);
    write_color_key(out, "secondary_color_key", layer.ck_secondary);
    if (layer.layer.key == 1) option("image_layer_index", layer.layer.index);
    if (layer.layer.key == 2) option("image_layer", layer.layer.name);
    option.unless(channel_view::rgb, "layer_channels", layer.channels);
    option.unless(target_view_type::both, "target_view", layer.target_view);
    if (state && state->alpha_source_of(layer) < state->layer_count()) write_alpha_source(out, layer);
    if (layer.has_audio()) option.unless(100, "volume", layer.audible ? layer.volume : 0);
}

void write_cc_options(std::string& out, const track_info& layer)
{
    write_color_correction(out, layer, true);
}

bool is_color_option(std::string_view word)
{
    constexpr std::string_view others[] = {"soft_clip", "temperature", "color_space", "lookup_table",
                                           "disable_cc"};
    if (!word.starts_with("--")) return false;
    const std::string_view name = word.substr(2, word.find('=') - 2);
    return std::ranges::find(others, name) != std::end(others) ||
           std::ranges::any_of(track_info::color_settings(),
                               [&](const auto* setting) { return setting->name == name; });
}

void write_command_file(std::string& out, const jiv::state& state)
{
    write_composition_options(out, state);
    if (state.layer_count() == 0) return;

    std::vector<bool> written(static_cast<std::size_t>(state.layer_count()));
    for (int i = state.layer_count() - 1; i >= 0; i--) {
        out += '\n';
        const std::size_t before = out.size();
        write_layer_options(out, &state, state.layer_at(i));
        written[i] = out.size() > before;
    }

    // Layers take their numbers with the last one, and each may have moved time and timeline.
    out += '\n';
    const auto number = [&](int index) {
        return std::count(written.begin(), written.begin() + index + 1, true);
    };
    for (int i = 0; i < state.layer_count(); i++) {
        const int source = state.alpha_source_of(state.layer_at(i));
        if (source == state.layer_count() || !written[i] || !written[source]) continue;
        out += "--" + std::to_string(number(i)) + ":alpha_source=" + std::to_string(number(source)) + '\n';
    }
    write_timeline(out, state);
}
