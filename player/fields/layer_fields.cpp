#include "player/fields/layer_fields.h"

#include "player/base/command_messages.h"
#include "player/base/text.h"
#include "player/document/patient_work.h"
#include "player/fields/command_text.h"
#include "player/fields/field.h"
#include "player/media/awaited_frame.h"
#include "player/movies/wave_context.h"

#include <cmath>
#include <numbers>

void (*import_lookup_table_hook)(const std::string& path,
                                 img::lookup_table& table) = [](const std::string& path, img::lookup_table&) {
    throw io::invalid_format(path, "Lookup tables can't be read");
};

namespace {

using S = jiv::state;
using T = track_info;
using point = math::point2<int>;

// --- Setters for values with a lower limit

template <class Layer, class Value>
auto above_0(void (Layer::*set)(Value))
{
    return [set](T& layer, std::decay_t<Value> value) {
        if (value <= 0) return false;
        (layer.*set)(value);
        return true;
    };
}

auto not_negative(void (T::*set)(int))
{
    return [set](T& layer, int value) {
        if (value < 0) return false;
        (layer.*set)(value);
        return true;
    };
}

auto not_negative(int T::*member)
{
    return [member](T& layer, int value) {
        if (value < 0) return false;
        layer.*member = value;
        return true;
    };
}

// --- Opacity and volume, which read 0 while they are switched off

auto level(bool T::*on, int T::*percent)
{
    return [=](const T& layer) { return layer.*on ? layer.*percent : 0; };
}

bool set_level(bool& on, int& percent, int value)
{
    if (value < 0 || value > 100) return false;
    on = value != 0;
    percent = on ? value : 100;
    return true;
}

bool set_opacity(T& layer, int value)
{
    return set_level(layer.visible, layer.opacity, value);
}

bool set_volume(T& layer, int value)
{
    return layer.has_audio() && set_level(layer.audible, layer.volume, value);
}

double peak_audio_level(const T& layer)
{
    if (!layer.audio_clip) return 0;
    if (!window_fetches_results) wave_context_wait(*layer.audio_clip);
    return wave_context_peak_level(*layer.audio_clip) / 32767.0;
}

// --- Time

bool set_retime_fps(S& state, T& layer, double fps)
{
    if (fps <= 0) return false;
    layer.set_retime_factor(state.fpcs() / 100.0 / fps);
    return true;
}

// --- Colour correction

using get_channels = split_cc_value (T::*)() const;
using set_channels = void (T::*)(const split_cc_value&);

auto one_channel(double split_cc_value::*channel, get_channels get, set_channels set)
{
    return [=](T& layer, double value) {
        split_cc_value all = (layer.*get)();
        all.*channel = value;
        (layer.*set)(all);
    };
}

// A wheel shows the three channels as a direction of colour, x and y, and their mean, z.
struct wheel_scale {
    double (*to)(double channel);
    double (*from)(double channel);
};
constexpr wheel_scale lift_scale{[](double c) { return 10 * c; }, [](double a) { return a / 10; }};
constexpr wheel_scale gamma_scale{[](double c) { return std::log(c); }, [](double a) { return std::exp(a); }};
constexpr wheel_scale gain_scale{[](double c) { return c - 1; }, [](double a) { return a + 1; }};

auto wheel(const wheel_scale& scale, get_channels get)
{
    return [=](const T& layer) {
        const split_cc_value channels = (layer.*get)();
        const double red = scale.to(channels.red);
        const double green = scale.to(channels.green);
        const double mean = (red + green + scale.to(channels.blue)) / 3;
        return math::point3<double>{-(2 * (green - mean) + (red - mean)) / std::numbers::sqrt3, red - mean,
                                    mean};
    };
}

auto set_wheel(const wheel_scale& scale, set_channels set)
{
    return [=](T& layer, const math::point3<double>& at) {
        const double x = std::numbers::sqrt3 * at.x;
        (layer.*set)(
            {scale.from(at.z + at.y), scale.from(at.z + (-at.y - x) / 2), scale.from(at.z + (x - at.y) / 2)});
    };
}

void set_soft_clip(T& layer, double value)
{
    layer.set_soft_clip(std::max(0, math::nearest(value * 100)));
}

void set_lookup_table(T& layer, const std::string& path)
{
    if (path.empty() || path == "default") {
        layer.clear_lookup_table();
        return;
    }
    try {
        img::lookup_table table;
        import_lookup_table_hook(path, table);
        layer.set_lookup_table(path, table);
    } catch (const std::exception&) {
        report_current_exception(path);
        note_failed_file();
    }
}

// "none" keeps the colour for the next time.
auto set_color_key(color_key T::*member)
{
    return [member](T& layer, const color_key& key) {
        if (key.enabled)
            layer.*member = key;
        else
            (layer.*member).enabled = false;
        layer.invalidate_images();
    };
}

// --- Place

std::vector<int> scale(const T& layer)
{
    return {layer.scale_x, layer.scale_y};
}

bool set_scale(T& layer, const std::vector<int>& percent)
{
    if (percent.empty() || percent.size() > 2) return false;
    layer.set_scale_x(percent.front());
    layer.set_scale_y(percent.back());
    layer.update_uniform_scale();
    return true;
}

void set_scale_x(T& layer, int percent)
{
    layer.set_scale_x(percent);
    layer.update_uniform_scale();
}

void set_scale_y(T& layer, int percent)
{
    layer.set_scale_y(percent);
    layer.update_uniform_scale();
}

bool takes_size(const T& layer, int width, int height)
{
    constexpr int longest_side = 65536;
    return layer.has_settable_size() && width >= 1 && height >= 1 && width <= longest_side &&
           height <= longest_side && img::checked_image_size(width, height, 4);
}

bool set_dimensions(T& layer, const point& size)
{
    if (!takes_size(layer, size.x, size.y)) return false;
    layer.set_dimensions(size.x, size.y);
    return true;
}

bool set_width(T& layer, int width)
{
    if (!takes_size(layer, width, std::max(layer.height, 1))) return false;
    layer.set_width(width);
    return true;
}

bool set_height(T& layer, int height)
{
    if (!takes_size(layer, std::max(layer.width, 1), height)) return false;
    layer.set_height(height);
    return true;
}

std::string border(const T& layer)
{
    return layer.border ? value_text(layer.border_color) : "none";
}

bool set_border(T& layer, const std::string& text)
{
    if (text == "none") {
        layer.border = false;
        return true;
    }
    if (!parse_value(text, layer.border_color)) return parse_value(text, layer.border);
    layer.border = true;
    return true;
}

std::string crop(const T& layer)
{
    return layer.crop ? value_text(layer.crop_xy, layer.crop_wh) : "none";
}

// The words for halves do nothing on a layer without a size.
bool set_crop(T& layer, const std::string& text)
{
    if (text == "none") {
        layer.crop = false;
        return true;
    }
    const int width = layer.source_width();
    const int height = layer.source_height();
    const int half_width = width / 2;
    const int half_height = height / 2;
    const int other_width = width - half_width;
    const int other_height = height - half_height;
    const struct {
        const char* word;
        point center;
        point size;
    } halves[] = {
        {"left_half", {half_width / 2 - half_width, 0}, {half_width, height}},
        {"right_half", {other_width / 2, 0}, {other_width, height}},
        {"top_half", {0, half_height / 2 - half_height}, {width, half_height}},
        {"bottom_half", {0, other_height / 2}, {width, other_height}},
    };
    for (const auto& [word, center, size] : halves) {
        if (text != word) continue;
        if (size.x >= 1 && size.y >= 1) {
            layer.crop = true;
            layer.crop_xy = center;
            layer.crop_wh = size;
        }
        return true;
    }

    point center, size;
    if (!parse_value(text, center, size) || size.x < 1 || size.y < 1) return false;
    layer.crop = true;
    layer.crop_xy = center;
    layer.crop_wh = size;
    return true;
}

// --- Text

// Command files put two numbers in front of a text. They mean nothing.
std::string_view without_numbers(std::string_view text)
{
    std::string_view rest = text;
    for (int i = 0; i < 2; i++) {
        const std::size_t comma = rest.find(',');
        if (comma == rest.npos) return text;
        std::string_view number = rest.substr(0, comma);
        number.remove_prefix(std::min(number.find_first_not_of(" \t\n\v\f\r"), number.size()));
        if (number.starts_with('-') || number.starts_with('+')) number.remove_prefix(1);
        const bool digits = number.find_first_not_of("0123456789") == number.npos;
        if (comma != 0 && (number.empty() || !digits)) return text;
        rest.remove_prefix(comma + 1);
    }
    return rest;
}

std::string text_nq(const T& layer)
{
    return wide_to_utf8(layer.text);
}

void set_text_nq(T& layer, const std::string& text)
{
    layer.set_text(utf8_to_wide(without_numbers(text)));
}

std::string text(const T& layer)
{
    return escape_command_text(text_nq(layer));
}

void set_text(T& layer, const std::string& text)
{
    layer.set_text(utf8_to_wide(unescape_command_text(without_numbers(text))));
}

template <class Value, class Member>
auto attribute(Member text_style::*member)
{
    return [member](const T& layer) { return static_cast<Value>(layer.text_attr.*member); };
}

void set_text_align_x(T& layer, align_x_type align)
{
    layer.set_text_align_x(static_cast<int>(align));
}

void set_text_align_y(T& layer, align_y_type align)
{
    layer.set_text_align_y(static_cast<int>(align));
}

// Outlines and shadows without opacity aren't drawn.
auto effect_color(lib::color text_style::*member)
{
    return [member](const T& layer) {
        const lib::color color = layer.text_attr.*member;
        return color == lib::color{0, 0, 0, 0} ? "none" : value_text(color);
    };
}

auto set_effect_color(void (T::*set)(lib::color), std::uint8_t alpha)
{
    return [=](T& layer, const std::string& text) {
        lib::color color{0, 0, 0, 0};
        if (text != "none") {
            if (!parse_value(text, color)) return false;
            color.alpha = alpha;
        }
        (layer.*set)(color);
        return true;
    };
}

std::string text_back_color(const T& layer)
{
    return layer.text_attr.has_back_color ? four_byte_color_text(layer.text_attr.back_color) : "none";
}

bool set_text_back_color(T& layer, const std::string& text)
{
    lib::color color;
    if (text != "none") {
        if (!parse_four_byte_color(text, color)) return false;
        layer.set_text_back_color(color);
    }
    layer.set_has_text_back_color(text != "none");
    return true;
}

// --- Source

std::vector<std::string> image_layers(const T& layer)
{
    std::vector<std::string> names;
    for (const img::layer& one : layer.layers)
        names.push_back(one.name);
    return names;
}

void report_no_image_layer(const T& layer, const std::string& wanted)
{
    command_printf("\"%s\": There is no image layer \"%s\"\n", layer.name.c_str(), wanted.c_str());
    note_failed_file();
}

void set_image_layer(T& layer, const std::string& name)
{
    layer.select_image_layer_name(name);
    if (layer.layer.name != name) report_no_image_layer(layer, name);
}

void set_image_layer_index(T& layer, int index)
{
    layer.select_image_layer_index(index);
    if (layer.layer.index != index) report_no_image_layer(layer, std::to_string(index));
}

bool set_version(T& layer, const std::string& version)
{
    if (version.empty() && layer.versions.empty()) return true;
    if (std::ranges::find(layer.versions, version) == layer.versions.end()) return note_failed_file(), false;
    change_patiently(layer, [version](track_info& other) { other.set_version(version); });
    return true;
}

auto r3d_setting(int r3d_color_settings::*member)
{
    return [member](const T& layer) { return layer.rcs.*member; };
}

auto r3d_hundredths(int r3d_color_settings::*member)
{
    return [member](const T& layer) { return layer.rcs.*member / 100.0; };
}

auto set_r3d_hundredths(void (T::*set)(int))
{
    return [set](T& layer, double value) { (layer.*set)(math::nearest(value * 100)); };
}

// --- Alpha

void set_alpha_type(T& layer, img::alpha_type type)
{
    layer.alpha_type = type;
    layer.held.alpha_is_open = false;
}

// --- Alpha from another layer, by its number; 0 for none

int alpha_source(const S& state, const T& layer)
{
    const int index = state.alpha_source_of(layer);
    return index < state.layer_count() ? index + 1 : 0;
}

bool set_alpha_source(S& state, T& layer, int number)
{
    if (number < 0 || number > state.layer_count()) return false;
    layer.alpha_source_id = number == 0 ? 0 : state.layer_at(number - 1).id;
    return true;
}

// What the current frame's file says.
template <class Layer, class Result>
auto of_frame(Result (Layer::*get)(const composition_context&) const)
{
    return [get](const S& state, const T& layer) { return (layer.*get)(state.context()); };
}

// clang-format off
const field_table<T>& fields()
{
    constexpr auto red = &split_cc_value::red;
    constexpr auto green = &split_cc_value::green;
    constexpr auto blue = &split_cc_value::blue;
    using style = text_style;
    using r3d = r3d_color_settings;

    static const field_table<T> table{
        {"id", &T::id, read_only},
        {"name", &T::name},
        {"type", &T::source_type, read_only},
        {"group_id", &T::group_id},

        {"begin", &T::begin},
        {"end", &T::timeline_end, read_only},
        {"length", &T::length, above_0(&T::set_length)}, // of a single picture; others keep theirs
        {"in_point", &T::in_point, [](T& t, int frame) { t.set_in_point(frame); }},
        {"out_point", &T::out_point, [](T& t, int frame) { t.set_out_point(frame); }},
        {"loop_count", &T::loop_count, above_0(&T::set_loop_count)},
        {"retime", &T::retime, above_0(&T::set_retime_factor)},
        {"retime_fps", [](const S& s, const T& t) { return s.fpcs() / 100.0 / t.retime; }, set_retime_fps},
        {"fade_in", &T::fade_in, not_negative(&T::fade_in)},
        {"fade_out", &T::fade_out, not_negative(&T::fade_out)},

        {"position", &T::pos},
        {"pixel_aspect", &T::aspect, &T::set_pixel_aspect},
        {"scale", scale, set_scale},
        {"scale_x", &T::scale_x, set_scale_x},
        {"scale_y", &T::scale_y, set_scale_y},
        {"flip_x", &T::flip_x},
        {"flip_y", &T::flip_y},
        {"crop", crop, set_crop},
        {"border_color", border, set_border},
        {"border", write_only, set_border},
        {"layer_safe_area", &T::safe_area},
        {"width", &T::width, set_width},
        {"height", &T::height, set_height},
        {"dimensions", [](const T& t) { return point{t.width, t.height}; }, set_dimensions},

        {"opacity", level(&T::visible, &T::opacity), set_opacity},
        {"alpha", &T::alpha_type, set_alpha_type},
        {"blend", &T::blend_type},
        {"invert_color", &T::invert_color},
        {"invert_alpha", &T::invert_alpha},
        {"alpha_source", alpha_source, set_alpha_source},
        {"alpha_source_channel", &T::alpha_source_channel},
        {"alpha_source_range", &T::alpha_source_range},
        {"alpha_source_invert", &T::alpha_source_invert},
        {"alpha_source_stretch", &T::alpha_source_stretch},
        {"alpha_source_mode", &T::alpha_source_mode},
        {"alpha_source_channel2", &T::alpha_source_channel2},
        {"primary_color_key", &T::ck_primary, set_color_key(&T::ck_primary)},
        {"secondary_color_key", &T::ck_secondary, set_color_key(&T::ck_secondary)},
        {"target_view", &T::target_view},
        {"image_channels", &T::channels, &T::set_image_channels},
        {"layer_channels", write_only, &T::set_image_channels},

        {"color_space", [](const T& t) { return t.tf.color_space(); }, &T::set_color_space},
        {"lookup_table", [](const T& t) { return t.tf.lookup_table_name(); }, set_lookup_table},
        {"disable_cc", [](const T& t) { return t.tf.disable_cc(); }, &T::set_disable_cc},
        {"exposure", &T::exposure_rgb, &T::set_exposure_rgb},
        {"soft_clip", [](const T& t) { return t.tf.soft_clip() / 100.0; }, set_soft_clip},
        {"temperature", [](const T& t) { return t.tf.temperature(); }, &T::set_temperature},
        {"lift", &T::lift_rgb, &T::set_lift_rgb},
        {"lift_r", write_only, one_channel(red, &T::lift_rgb, &T::set_lift_rgb)},
        {"lift_g", write_only, one_channel(green, &T::lift_rgb, &T::set_lift_rgb)},
        {"lift_b", write_only, one_channel(blue, &T::lift_rgb, &T::set_lift_rgb)},
        {"lift_wheel", wheel(lift_scale, &T::lift_rgb), set_wheel(lift_scale, &T::set_lift_rgb)},
        {"gamma", &T::inverse_gamma_rgb, &T::set_gamma_rgb},
        {"gamma_r", write_only, one_channel(red, &T::inverse_gamma_rgb, &T::set_gamma_rgb)},
        {"gamma_g", write_only, one_channel(green, &T::inverse_gamma_rgb, &T::set_gamma_rgb)},
        {"gamma_b", write_only, one_channel(blue, &T::inverse_gamma_rgb, &T::set_gamma_rgb)},
        {"gamma_wheel", wheel(gamma_scale, &T::inverse_gamma_rgb), set_wheel(gamma_scale, &T::set_gamma_rgb)},
        {"gain", &T::gain_rgb, &T::set_gain_rgb},
        {"gain_r", write_only, one_channel(red, &T::gain_rgb, &T::set_gain_rgb)},
        {"gain_g", write_only, one_channel(green, &T::gain_rgb, &T::set_gain_rgb)},
        {"gain_b", write_only, one_channel(blue, &T::gain_rgb, &T::set_gain_rgb)},
        {"gain_wheel", wheel(gain_scale, &T::gain_rgb), set_wheel(gain_scale, &T::set_gain_rgb)},
        {"brightness", &T::brightness_rgb, &T::set_brightness_rgb},
        {"contrast", &T::contrast_rgb, &T::set_contrast_rgb},
        {"hue", &T::hue_rgb, &T::set_hue_rgb},
        {"saturation", &T::saturation_rgb, &T::set_saturation_rgb},

        {"text", text, set_text},
        {"text_nq", text_nq, set_text_nq}, // with its line ends and quotes as they are
        {"text_font", attribute<std::string>(&style::font), &T::set_text_font},
        {"text_size", attribute<int>(&style::size), above_0(&T::set_text_size)},
        {"text_bold", attribute<bool>(&style::bold), &T::set_text_bold},
        {"text_italic", attribute<bool>(&style::italic), &T::set_text_italic},
        {"text_color", attribute<lib::color>(&style::color), &T::set_text_color},
        {"text_align_x", attribute<align_x_type>(&style::align_x), set_text_align_x},
        {"text_align_y", attribute<align_y_type>(&style::align_y), set_text_align_y},
        {"text_outline_color", effect_color(&style::outline_color), set_effect_color(&T::set_text_outline_color, 255)},
        {"text_shadow_color", effect_color(&style::shadow_color), set_effect_color(&T::set_text_shadow_color, 128)},
        {"text_back_color", text_back_color, set_text_back_color},
        {"text_back_cover_layer", attribute<bool>(&style::back_cover_layer), &T::set_text_back_cover_layer},

        {"path", [](const S& s, const T& t) { return t.frame_path(s.current_position(), false); }, read_only},
        {"frames", &T::frames, read_only},
        {"fps", [](const T& t) { return t.fpcs2 / 100.0; }, read_only},
        {"peak_audio_level", peak_audio_level, read_only},
        {"fnmask", &T::mask, read_only},
        {"range", &T::range, read_only},
        {"auto_update", &T::auto_update},
        {"disable_caching", &T::disable_cache, &T::set_disable_caching},
        {"image_layer", [](const T& t) { return t.layer.name; }, set_image_layer},
        {"image_layer_index", [](const T& t) { return t.layer.index; }, set_image_layer_index},
        {"image_layers", image_layers, read_only},
        {"version", &T::version, set_version},
        {"versions", &T::versions, read_only},
        {"has_video", &T::has_video, read_only},
        {"has_audio", &T::has_audio, read_only},
        {"volume", level(&T::audible, &T::volume), set_volume},

        {"frame", of_frame(&T::current_source_frame), read_only},
        {"fnframe", of_frame(&T::file_frame_number), read_only},
        {"emframe", of_frame(&T::embedded_frame_number), read_only},
        {"timecode", of_frame(&T::frame_timecode), read_only},
        {"timecode2", of_frame(&T::frame_timecode2), read_only},
        {"keycode", of_frame(&T::frame_keycode), read_only},
        {"image_width", of_frame(&T::image_width), read_only},
        {"image_height", of_frame(&T::image_height), read_only},

        // Only an open decoder could follow the first two, and there is none.
        {"r3d_resolution", &T::rds, [](T&, r3d_decode_size) {}},
        {"r3d_preset", [](const T& t) { return r3d_color_preset(t.rcs.preset); }, [](T&, r3d_color_preset) {}},
        {"r3d_track", r3d_setting(&r3d::video_track), not_negative(&T::set_r3d_track)},
        {"r3d_kelvin", r3d_setting(&r3d::kelvin), not_negative(&T::set_r3d_kelvin)},
        {"r3d_tint", r3d_hundredths(&r3d::tint), set_r3d_hundredths(&T::set_r3d_tint)},
        {"r3d_iso", r3d_setting(&r3d::iso), not_negative(&T::set_r3d_iso)},
        {"r3d_flut", r3d_hundredths(&r3d::compensation), set_r3d_hundredths(&T::set_r3d_flut)},
        {"r3d_color_space", r3d_setting(&r3d::color_space), not_negative(&T::set_r3d_color_space)},
        {"r3d_gamma_curve", r3d_setting(&r3d::gamma_curve), not_negative(&T::set_r3d_gamma_curve)},
    };
    return table;
}
// clang-format on

} // namespace

bool get_layer_field_text(const jiv::state& state, const track_info& layer, const std::string& name,
                          std::string& text)
{
    const field<T>* const found = fields().readable(name);
    if (found) text = found->get(state, layer);
    return found;
}

bool set_layer_field_text(jiv::state& state, track_info& layer, const std::string& name,
                          const std::string& text)
{
    const field<T>* const found = fields().settable(name);
    if (!found) return false;
    const field_result result = found->set(state, layer, text);
    if (result == field_result::not_a_value) report_invalid_layer_value(text, name);
    return result != field_result::refused;
}

std::vector<std::string> list_layer_field_names()
{
    return fields().readable_names();
}

bool is_layer_field(const std::string& name)
{
    return fields().readable(name);
}

bool is_settable_layer_field(const std::string& name)
{
    return fields().settable(name);
}
