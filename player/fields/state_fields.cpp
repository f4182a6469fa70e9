/*
 * Gives the composition's fields their names and lets them be read and set as text. One table
 * joins each name to a getter and a setter, either members of the state or the small functions
 * above it, which convert between what users write and what the state keeps. A setter that returns
 * bool can refuse a value, and one that returns nothing accepts whatever parses. The functions at
 * the end look a name up in the table and turn the outcome into a bool and, for a text of the
 * wrong type, a message. Sound and HTTP fields also reach the shared shell.
 */
#include "player/fields/state_fields.h"

#include "player/base/command_messages.h"
#include "player/base/paths.h"
#include "player/document/change_by_files.h"
#include "player/document/shell_services.h"
#include "player/fields/field.h"
#include "player/fields/layer_selection.h"

namespace {

using jiv::shell;
using S = jiv::state;

// --- Background and mask

std::string back_color(const S& s)
{
    // Only a custom color is shown by its components; the others are shown by the name of their
    // type.
    return s.background_type() == S::back_color_type::custom ? value_text(s.back_color())
                                                             : value_text(s.background_type());
}

// The name of a type is tried first and changes the type alone. The custom color is kept
// meanwhile: after 1,2,3 and then green, the word custom brings 1,2,3 back. A text that is neither
// a type nor a color is refused.
bool set_back_color(S& s, const std::string& text)
{
    lib::color color;
    if (parse_value(text, s.back_color_)) return true;
    if (!parse_value(text, color)) return false;
    s.set_back_color_value(color);
    return true;
}

// Sizes outside the mask's limits are taken without a word and change nothing.
bool set_mask_size(S& s, const std::string& text)
{
    math::point2<int> size;
    // The word is checked before the text is parsed as a size. With no layer selected it is still
    // accepted, and the size stays as it was.
    if (text == "layer") {
        s.mask_size_from_selected_layer();
        return true;
    }
    // Sides below 1 are refused, so 0,100 gives false, while 8,8 gets past this check and gives
    // true.
    if (!parse_value(text, size) || size.x < 1 || size.y < 1) return false;
    s.set_mask_size(size.x, size.y);
    return true;
}

// The height is passed on unchanged, since the state takes both sides together.
bool set_mask_width(S& s, int width)
{
    if (width < 1) return false;
    s.set_mask_size(width, s.mask_size().height);
    return true;
}

bool set_mask_height(S& s, int height)
{
    if (height < 1) return false;
    s.set_mask_size(s.mask_size().width, height);
    return true;
}

// The effective size is the mask's size after zoom and aspect, so it is divided by the factors to
// get the size to store. With a horizontal factor of 1 and a vertical one of 0.5, 1920,540 is
// stored as 1920,1080. Without transforms both sizes are the same.
bool set_effective_mask_size(S& s, const math::point2<int>& size)
{
    if (size.x < 1 || size.y < 1) return false;
    if (s.mask_transforms_enabled())
        s.set_mask_size(math::nearest(size.x / s.zoom_x()), math::nearest(size.y / s.zoom()));
    else
        s.set_mask_size(size.x, size.y);
    return true;
}

bool set_effective_mask_width(S& s, int width)
{
    if (width < 1) return false;
    s.set_mask_width(width);
    return true;
}

bool set_effective_mask_height(S& s, int height)
{
    if (height < 1) return false;
    s.set_mask_height(height);
    return true;
}

// --- Time and playback

bool set_fps(S& s, double fps)
{
    // The rate is kept in hundredths of a frame per second. Rounding makes 29.97 exactly 2997 even
    // if the product falls slightly below it. 0.004 rounds to 0 and is refused.
    const int fpcs = math::nearest(fps * 100);
    if (fpcs < 1) return false;
    // Words that open shots name the rate, too. By hand it's set on the timeline.
    const jiv::change_by_files change(s, jiv::change_by_files::scope::new_layers);
    // The change object above lives until the function returns, so the rate is set within its
    // scope.
    s.set_fpcs(fpcs);
    return true;
}

// The time counts from 0 and the frame from the frame base, so time 20 reads as frame 21 with a
// base of 1. The sum is made in 64 bits and then limited, as it could overflow an int.
int frame(const S& s)
{
    return math::saturated(std::int64_t{math::truncated(s.time())} + s.frame_base());
}

// The subtraction is done in double because the lowest int minus a base of 1 would overflow.
// Frames out of range are left to set_time: the lowest int ends up at the first frame.
void set_frame(S& s, int frame)
{
    s.set_time(double(frame) - s.frame_base());
}

void set_playing(S& s, bool on)
{
    // This has to be read before playing_ is overwritten. Setting the field to 1 during playback
    // is no new start and requests no preload.
    const bool begins = on && !s.playing();
    s.playing_ = on;
    if (begins && s.forward()) s.request_preload();
}

// Switching this off stops playback in either direction and keeps the direction. Switching it on
// requests a preload even if playback is already running, as the direction may have changed.
void set_playing_forward(S& s, bool on)
{
    s.playing_ = on;
    if (!on) return;
    s.forward_ = true;
    s.request_preload();
}

// Going backward requests no preload.
void set_playing_backward(S& s, bool on)
{
    s.playing_ = on;
    if (on) s.forward_ = false;
}

bool set_volume(S& s, int percent)
{
    if (percent < 0 || percent > 100) return false;
    s.set_volume(percent);
    // A volume of 0 is set without opening the sound.
    if (percent > 0) jiv::shell.open_sound();
    return true;
}

// --- View

bool set_zoom(S& s, int percent)
{
    if (percent < 1) return false;
    s.set_zoom_percent(percent);
    return true;
}

bool set_zoom_factor_x(S& s, double factor)
{
    if (factor <= 0) return false;
    s.set_zoom_x(factor);
    return true;
}

bool set_zoom_factor_y(S& s, double factor)
{
    if (factor <= 0) return false;
    s.set_zoom(factor);
    return true;
}

bool set_aspect(S& s, double aspect)
{
    // The lower limit is accepted and the upper one isn't: 0.03 is taken, 34 is refused.
    if (aspect < 0.03 || aspect >= 34) return false;
    s.set_aspect(aspect);
    return true;
}

// --- Selection. Layers count from 1.

int selected(const S& s)
{
    // 0 stands for no single layer, which covers an empty selection as well as several layers.
    return s.single_selection() ? s.selected_layer_index() + 1 : 0;
}

bool set_selected(S& s, int number)
{
    // The number of layers is itself a valid number here, as counting starts at 1. Without layers
    // only 0 is accepted.
    if (number < 0 || number > s.layer_count()) return false;
    s.select_layer(number - 1); // none for 0
    return true;
}

std::vector<int> selection(const S& s)
{
    std::vector<int> numbers;
    for (const int index : s.selection())
        numbers.push_back(index + 1);
    return numbers;
}

bool set_selection(S& s, const std::string& text)
{
    std::vector<int> indices;
    bool single;
    // An empty text skips the parser and clears the selection. Numbers beyond the layers are no
    // error: with three layers, -1,1,9 ends up as 1,3.
    if (!text.empty() && !parse_layer_selection(text, s, indices, single)) return false;
    s.set_selection(indices);
    return true;
}

// --- Services around the composition

bool set_http_port(S&, int port)
{
    if (port < 1 || port > 65535) return false;
    shell.set_http_port(port);
    return true;
}

void set_http_active(S&, bool on)
{
    // The shell can only toggle, so the wanted state is compared first. Setting the same value
    // twice changes nothing.
    if (on != shell.http_is_listening()) shell.http_toggle_listening();
}

// There is no external output to switch on or off.
bool set_ext_device(S& s, const std::string& text)
{
    // Takes the parsed value only to find out whether the text is one. So 1 is accepted and leaves
    // the device as it is, while a word like tape is refused.
    bool on;
    return parse_value(text, s.ext_device_) || parse_value(text, on);
}

std::string comp_name(const S& s)
{
    // Only the last extension is dropped: a.b.zplcomp gives a.b.
    return s.path_.empty() ? "untitled" : path_stem(s.path_);
}

// clang-format off
const field_table<S>& fields()
{
    // Built at the first call and shared from then on. A single member pointer serves for both
    // reading and setting. A read_only or write_only entry is found by just one of the two
    // lookups, so counter can set the counter type but isn't listed. Entries are grouped by
    // subject, and their order here doesn't decide the order of the list.
    static const field_table<S> table{
        {"back_color", back_color, set_back_color},
        {"safe_area", &S::safe_area, &S::set_safe_area},
        {"mask_type", &S::mask_type, &S::set_mask_type},
        {"mask_size", &S::mask_size, set_mask_size},
        {"mask_width", [](const S& s) { return s.mask_size().width; }, set_mask_width},
        {"mask_height", [](const S& s) { return s.mask_size().height; }, set_mask_height},
        {"effective_mask_size", &S::effective_mask_size, set_effective_mask_size},
        {"effective_mask_width", [](const S& s) { return s.effective_mask_size().width; }, set_effective_mask_width},
        {"effective_mask_height", [](const S& s) { return s.effective_mask_size().height; }, set_effective_mask_height},
        {"apply_transforms_to_mask", &S::mask_transforms_enabled_},
        {"grid", &S::grid_},

        {"counter_type", &S::counter_type_},
        {"counter", write_only, &S::counter_type_},
        {"counter2_type", &S::counter2_type_},
        {"fps", [](const S& s) { return s.fpcs() / 100.0; }, set_fps},
        {"timeline", &S::timeline_length, [](S& s, int frames) { s.set_timeline_length(frames, false); }},
        {"wa_begin", &S::work_area_begin, &S::set_work_area_begin},
        {"wa_end", &S::work_area_end, &S::set_work_area_end},
        {"time", &S::time, &S::set_time},
        {"frame", frame, set_frame},
        {"frame_base", &S::frame_base, [](S& s, bool one) { s.set_frame_base(one); }},
        {"timecode", &S::current_timecode, &S::set_time_from_timecode},

        {"playing", &S::playing, set_playing},
        {"playing_forward", &S::playing_forward, set_playing_forward},
        {"playing_backward", &S::playing_backward, set_playing_backward},
        {"repeat_type", &S::repeat_},
        {"can_drop_frames", &S::can_drop_frames_},
        {"continue_playback_after_drag", &S::continue_playback_after_drag_},
        {"volume", &S::volume, set_volume},
        {"global_volume", write_only, set_volume},
        {"memory_preset", &S::memory_preset, [](S& s, int preset) { s.set_memory_preset(preset); }},
        {"automatic_preload", &S::automatic_preload_},
        {"parallel_preload", &S::parallel_preload_},
        {"disable_caching", &S::caching_disabled, &S::set_disable_caching},
        {"cache_resolution", &S::cache_resolution, &S::set_cache_resolution},

        {"view_type", &S::view_},
        {"zoom", &S::zoom_factor2_, set_zoom},
        {"zoom_factor_x", &S::zoom_x, set_zoom_factor_x},
        {"zoom_factor_y", &S::zoom, set_zoom_factor_y},
        {"pan", &S::pan, &S::set_pan},
        {"aspect", &S::aspect, set_aspect},
        {"global_aspect", write_only, set_aspect},
        {"stereo_view", &S::target_view_},
        {"stereo_mode", &S::stereo_view_},
        {"switch_stereo_views", &S::switch_views_},

        {"layer_count", &S::layer_count, read_only},
        {"extents", &S::extents, read_only},
        {"selection", selection, set_selection},
        {"selected", selected, set_selected},
        {"selected_track", write_only, set_selected},
        {"selected_layer", write_only, set_selected},

        {"brush_size", &S::brush_size, &S::set_brush_size},
        {"brush_softness", &S::brush_softness, &S::set_brush_softness},
        {"brush_spacing", &S::brush_spacing, &S::set_brush_spacing},
        {"brush_opacity", &S::brush_opacity, &S::set_brush_opacity},
        {"brush_color", &S::brush_color, &S::set_brush_color}, // becomes opaque

        // In full-screen mode these read 0, and setting them is all right but changes nothing.
        {"pp_visible", &S::pp_visible, [](S& s, bool on) { s.set_pp_visible(on); }},
        {"pp_position", write_only, [](S& s, S::point_fp at) { s.set_pp_position(at.x, at.y); }},
        {"infobar_visible", &S::infobar_visible, [](S& s, bool on) { s.set_infobar_visible(on); }},
        {"timeline_visible", &S::timeline_visible, [](S& s, bool on) { s.set_timeline_visible(on); }},
        {"pv_tooltip_enabled", &S::pv_tooltip_enabled, [](S& s, bool on) { s.set_pv_tooltip_enabled(on); }},

        {"comp_name", comp_name, read_only},
        {"comp_path", [](const S& s) { return s.path_; }, read_only},
        {"http_port", [](const S&) { return shell.http_port(); }, set_http_port},
        {"http_active", [](const S&) { return shell.http_is_listening(); }, set_http_active},
        {"ext_device", &S::ext_device_, set_ext_device},
        {"ext_enabled", &S::ext_output_enabled, [](S&, bool) {}},
        {"ext_alpha", &S::ext_alpha_},
    };
    return table;
}
// clang-format on

} // namespace

bool get_state_field_text(const jiv::state& state, const std::string& name, std::string& text)
{
    const field<S>* const found = fields().readable(name);
    // For an unknown name the caller's text stays untouched, so a default put there beforehand
    // survives.
    if (found) text = found->get(state, state);
    return found;
}

bool set_state_field_text(jiv::state& state, const std::string& name, const std::string& text)
{
    const field<S>* const found = fields().settable(name);
    if (!found) return false;
    const field_result result = found->set(state, state, text);
    // The type's parser and the setter fail differently. For zoom, "abc" is no number, so it is
    // reported and counts as handled; "0" is a number that the setter refuses, which gives false
    // without a message from here.
    if (result == field_result::not_a_value) report_invalid_global_value(text, name);
    return result != field_result::refused;
}

std::vector<std::string> list_state_field_names()
{
    return fields().readable_names();
}
