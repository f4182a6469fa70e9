#include "player/views/track_row_painter.h"

#include "platform/system.h"
#include "player/document/shell_services.h"
#include "player/image/compositing.h"
#include "player/image/skin.h"
#include "player/image/text_drawing.h"
#include "player/media/unreadable_frames.h"
#include "player/views/timeline_bar.h"
#include "player/views/track_waveform.h"
#include "player/widgets/ui_colors.h"
#include "player/widgets/ui_object.h"

#include <algorithm>

namespace {

using math::truncated;

constexpr lib::color grey(std::uint8_t value)
{
    return {255, value, value, value};
}
constexpr lib::color bright = ui::colors::text, trimmed = grey(36), frame_missing{255, 119, 20, 24};

struct row_colors {
    lib::color name, text, switched_on, switched_off, played, fade, cached;
};

row_colors colors_of(const track_info& layer, bool selected)
{
    const bool video = layer.has_video();
    const bool active = (video && layer.visible) || (layer.has_audio() && layer.audible);
    if (!selected)
        return {.name = grey(136),
                .text = active ? grey(136) : grey(96),
                .switched_on = grey(136),
                .switched_off = grey(96),
                .played = grey(84),
                .fade = video ? lib::color{255, 43, 49, 57} : lib::color{255, 41, 49, 59},
                .cached = grey(72)};
    return {.name = bright,
            .text = active ? bright : grey(96),
            .switched_on = bright,
            .switched_off = active ? grey(72) : grey(96),
            .played = video ? lib::color{255, 18, 119, 115} : trimmed,
            .fade = video ? lib::color{255, 28, 33, 41} : lib::color{255, 32, 38, 47},
            .cached = grey(48)};
}

// --- The header

void draw_switch(img::image& target, ui::point centre, bool on, int value, const std::string& picture,
                 const row_colors& colors)
{
    const lib::color color = on ? colors.switched_on : colors.switched_off;
    if (on && value != 100) {
        const std::string digits = std::to_string(value);
        const std::u16string text(digits.begin(), digits.end());
        return img::draw_text(text, 0, "track.opacity", target, centre, color, 1, 1);
    }
    constexpr int alpha = 3;
    if (const img::image* const icon = find_skin_image(picture + (on ? ".tga" : "_pressed.tga")))
        img::composite_mask_in_color(target, *icon, centre, color, alpha);
}

// Below the loudspeaker of a sound that is still being loaded.
void draw_progress(img::image& target, ui::point centre, double share)
{
    const double s = jiv::shell.ui_scale();
    const int room = truncated(21 * s), left = centre.x - room / 2, top = centre.y + truncated(7 * s);
    const int width = truncated(truncated((room - s) * share + 0.5 * s) + s);
    img::fill_rect(target, {left, top, left + width, top + truncated(3 * s)}, ui::colors::highlight);
}

// An opacity that comes and goes every two seconds.
std::uint8_t pulse()
{
    const auto phase = static_cast<int>(platform::clock_ms() % 2000);
    return static_cast<std::uint8_t>(25 + (phase <= 1000 ? phase : 2000 - phase) * 230 / 1000);
}

std::u16string effect_letters(const track_info& layer)
{
    constexpr const char16_t* blend[] = {u"N", u"A", u"M", u"S", u"D"};
    constexpr const char16_t* alpha[] = {u"i", u"n", u"p", u"p'"};
    const auto letters = [](auto& table, auto value) {
        const auto i = static_cast<std::size_t>(value);
        return i < std::size(table) ? std::u16string(table[i]) : u"?";
    };
    return letters(blend, layer.blend_type) + letters(alpha, layer.alpha_type);
}

void paint_header(img::image& target, const jiv::state& document, const track_rows& rows, int row,
                  const row_colors& colors)
{
    const double s = jiv::shell.ui_scale();
    const int index = rows.first + row;
    const track_info& layer = document.layer_at(index);
    const int left = rows.header_x(111), y = rows.top_of(row) + rows.height() / 2;
    const auto cell = [&](int units) { return ui::point{left + truncated(units * s), y}; };
    const auto write = [&](int units, const std::u16string& text, const char* font) {
        img::draw_text(text, 0, font, target, cell(units), colors.text, 1, 1);
    };

    const std::string number = std::to_string(index + 1);
    write(11, {number.begin(), number.end()}, "default");
    const char letter = document.comparison_letter(layer.id);
    if (letter != ' ') write(33, std::u16string(1, letter), "default");
    if (layer.has_video()) draw_switch(target, cell(55), layer.visible, layer.opacity, "visible", colors);
    if (layer.has_audio()) {
        row_colors shown = colors;
        const double loaded = layer.audio_load_progress();
        if (loaded < 1) {
            draw_progress(target, cell(80), loaded);
            shown.switched_on.alpha = shown.switched_off.alpha = pulse();
        }
        draw_switch(target, cell(80), layer.audible, layer.volume, "audible", shown);
    }
    write(99, effect_letters(layer), "track.effect");
}

// --- The body

// Columns from one to another in a band of the row.
struct band {
    img::image& target;
    int top, height;
    void fill(int left, int right, lib::color color) const
    {
        if (left < right) img::fill_rect(target, {left, top, right, top + height}, color);
    }
};

// Which frames are in memory. Neighbouring columns of one colour are painted together.
void paint_cached_frames(const band& strip, track_info& layer, const body_columns& body,
                         cache_resolution_type resolution, lib::color cached)
{
    constexpr lib::color unplayed{255, 83, 83, 86};
    const frame_state_type whole = layer.cache_state(resolution);
    if (whole == frame_state_type::absent) return;
    const auto state_of = [&](int frame) {
        const frame_state_type state = layer.frame_state(frame, resolution);
        const bool is_bad = state == frame_state_type::absent && has_unreadable_frames() &&
                            is_unreadable_frame(layer.frame_source_name(frame));
        return is_bad ? frame_state_type::no_image : state;
    };
    const auto is_missing = [](frame_state_type state) {
        return state == frame_state_type::no_image || state == frame_state_type::damaged;
    };
    const auto state_at = [&](int x) {
        if (whole != frame_state_type::unknown) return whole;
        const auto [first, end] = body.source_frames_at(x);
        const frame_state_type state = state_of(first);
        for (int frame = first; frame < end; ++frame)
            if (is_missing(state_of(frame))) return frame_state_type::no_image;
        return state;
    };
    const auto color_at = [&](int x) {
        const frame_state_type state = state_at(x);
        if (is_missing(state)) return frame_missing;
        if (state != frame_state_type::available) return img::no_color;
        return body.plays_at(x) ? cached : unplayed;
    };

    const int end = std::min(body.right, strip.target.width);
    int run = std::max(body.left, 0);
    if (run >= end) return;
    lib::color color = color_at(run);
    for (int x = run + 1; x <= end; ++x) {
        const lib::color next = x < end ? color_at(x) : img::no_color;
        if (x < end && next == color) continue;
        if (color != img::no_color) strip.fill(run, x, color);
        run = x;
        color = next;
    }
}

void paint_name(img::image& target, const track_info& layer, double time, const body_columns& body, int top,
                lib::color color)
{
    const double s = jiv::shell.ui_scale();
    std::u16string name = layer.label_at(time);
    if (const int loops = layer.loop_count(); loops > 1) {
        const std::string times = " *" + std::to_string(loops);
        name.append(times.begin(), times.end());
    }
    const int width = body.right - body.left;
    img::draw_text_fitted(target, {body.left + width / 2, top + truncated(2 * s)}, name, "track.name",
                          truncated(width - 6 * s), color);
}

void paint_body(img::image& target, jiv::state& document, const track_rows& rows, int row,
                const row_colors& colors, track_part under_pointer)
{
    const double s = jiv::shell.ui_scale();
    const int top = rows.top_of(row), height = rows.height();
    track_info& layer = document.layer_at(rows.first + row);
    const body_columns body(rows, layer);
    if (body.left < body.right) {
        const band middle{target, top + truncated(s), truncated(height - 2 * s)};
        middle.fill(body.left, body.right, trimmed);
        middle.fill(body.in, std::min(body.cycle_end, body.out), colors.played);
        if (layer.has_audio()) paint_waveform(target, layer, body, top);
        paint_cached_frames({target, top + truncated(height - 5 * s), truncated(4 * s)}, layer, body,
                            document.cache_resolution(), colors.cached);
        const band fades{target, top + truncated(s), truncated(3 * s)};
        fades.fill(body.in, body.faded_in, colors.fade);
        fades.fill(body.faded_out, body.out, colors.fade);
        paint_name(target, layer, document.time(), body, top, colors.name);
    }

    // The whole layer, and over it what plays: bright edges are left where the layer is trimmed.
    constexpr lib::color light = ui::colors::highlight, dark{255, 18, 119, 115};
    const int left = rows.body_left(layer), right = rows.body_right(layer);
    if (left <= right) draw_bevel_frame(target, {left, top, right + 1, top + height}, light, dark);
    const int in = rows.x_of(layer.timeline_in_point()), out = rows.x_of(layer.timeline_out_point());
    if (in <= out) draw_bevel_frame(target, {in, top, out + 1, top + height}, grey(48), grey(48));

    // Frames of the layer, not of the timeline.
    const auto write_frame = [&](int frame, int x, int align) {
        img::draw_text(frame_number_text(document, frame), 0, "timeline.digits", target, {x, top + height},
                       grey(136), align, 2);
    };
    if (under_pointer == track_part::in) write_frame(layer.in_point(), in + 2, 0);
    if (under_pointer == track_part::out) write_frame(layer.out_point(), out - 1, 2);
}

} // namespace

void paint_track_row(img::image& target, jiv::state& document, const track_rows& rows, int row,
                     track_part under_pointer)
{
    const int index = rows.first + row;
    const row_colors colors = colors_of(document.layer_at(index), document.is_selected(index));
    paint_body(target, document, rows, row, colors, under_pointer);
    paint_header(target, document, rows, row, colors);
}
