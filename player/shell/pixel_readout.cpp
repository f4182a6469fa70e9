#include "player/shell/pixel_readout.h"

#include "player/base/printed.h"
#include "player/document/shell_services.h"
#include "player/image/text_drawing.h"
#include "player/shell/main_window.h"
#include "player/shell/window_areas.h"
#include "player/widgets/typed_values.h"
#include "player/widgets/window_layout.h"

#include <algorithm>
#include <cstdlib>

namespace {

constexpr lib::color text_color{255, 194, 197, 201};

struct hsv {
    double hue = 0; // in degrees
    double saturation = 0;
    double value = 0;
};

hsv hsv_of(const img::color_fp& c)
{
    const double most = std::max({c.red, c.green, c.blue});
    const double range = most - std::min({c.red, c.green, c.blue});
    hsv result{0, most == 0 ? 0 : range / most, most};
    if (range == 0) return result;
    if (most == c.red)
        result.hue = 60 * (c.green - c.blue) / range + (c.green < c.blue ? 360 : 0);
    else if (most == c.green)
        result.hue = 60 * (c.blue - c.red) / range + 120;
    else
        result.hue = 60 * (c.red - c.green) / range + 240;
    return result;
}

std::u16string place_text(ui::point at)
{
    constexpr int most = 99998; // more digits don't fit
    const bool fits = std::abs(at.x) <= most && std::abs(at.y) <= most;
    return fits ? wide_printed("X , Y  [ %d , %d ]", at.x, at.y) : u"X , Y  [ ... ]";
}

// As many decimals as fit beside the next value.
std::u16string channel_text(double value)
{
    constexpr std::size_t most = 5;
    std::u16string text;
    for (const char* const format : {"%.3f", "%.2f", "%.1f", "%.0f", "%.0e"}) {
        text = format_number(format, value);
        if (text.size() <= most) break;
    }
    return text;
}

} // namespace

void draw_pixel_values(img::image& window, ui::point bottom_centre)
{
    const ui::point pointer = main_window_cursor_pos(), size = view_size();
    const int preview_width = size.x - property_panel_width();
    if (pointer.x < 0 || pointer.y < 0 || pointer.x >= preview_width || pointer.y >= bottom_centre.y) return;
    const double s = jiv::shell.ui_scale();
    const double room = bottom_centre.x - 190 * s;
    const auto draw = [&](int x, const std::u16string& text, lib::color color) {
        const ui::point at{math::truncated(x * s), math::truncated(bottom_centre.y - s)};
        img::draw_text(text, 0, "default", window, at, color, 0, 2);
    };

    if (room <= 135 * s) return;
    draw(20, place_text(window_point_to_composition(pointer)), text_color);
    if (room <= 275 * s) return;
    const img::color_fp color = areas().preview.color_at(pointer);
    draw(150, channel_text(color.red), {255, 241, 70, 62});
    draw(185, channel_text(color.green), {255, 72, 237, 85});
    draw(220, channel_text(color.blue), {255, 63, 169, 247});
    draw(255, channel_text(color.alpha), text_color);
    if (room <= 440 * s) return;
    const hsv values = hsv_of(color);
    draw(295, wide_printed("H: %.1f  S: %.3f  V: %.3f", values.hue, values.saturation, values.value),
         text_color);
}
