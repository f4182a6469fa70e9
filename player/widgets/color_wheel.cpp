#include "player/widgets/color_wheel.h"

#include "player/base/messages.h"
#include "player/base/usage.h"
#include "player/document/shell_services.h"
#include "player/image/compositing.h"
#include "player/widgets/ui_colors.h"
#include "player/widgets/value_drag.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double unit_on_wheel = 45; // from the middle to the circle; it grows with the interface's scale
constexpr double unit_on_scale = 34;
constexpr double change_per_pixel = 0.005;
constexpr int faded = 77;
const double sqrt3 = std::sqrt(3.);

double mean(const img::color_fp& color)
{
    return (color.red + color.green + color.blue) / 3.;
}

img::color_fp add(const img::color_fp& color, double red, double green, double blue)
{
    return {color.alpha, static_cast<float>(color.red + red), static_cast<float>(color.green + green),
            static_cast<float>(color.blue + blue)};
}

img::color_fp add(const img::color_fp& color, double all)
{
    return add(color, all, all, all);
}

struct offset {
    double x, y;
};

// Red points up, green to the lower left and blue to the lower right.
img::color_fp tinted(const img::color_fp& color, offset by)
{
    const double across = sqrt3 * by.x;
    return add(color, -by.y, (by.y - across) / 2, (by.y + across) / 2);
}

// Where a tint lies on the wheel, at most on its circle.
offset tint_of(const img::color_fp& color)
{
    const double red = color.red - mean(color), green = color.green - mean(color);
    const offset at{-(2 * green + red) / sqrt3, -red};
    const double length = std::max(1., std::hypot(at.x, at.y));
    return {at.x / length, at.y / length};
}

img::color_fp grey(const img::color_fp& color)
{
    const float all = static_cast<float>(mean(color));
    return {color.alpha, all, all, all};
}

class ui_cw_drag_handler final : public ui::value_drag<img::color_fp>
{
    using value_drag::value_drag;
    img::color_fp value_after(const img::color_fp& start, ui::point moved) const override
    {
        return tinted(start, {moved.x * change_per_pixel, moved.y * change_per_pixel});
    }
};

class ui_cs_drag_handler final : public ui::value_drag<img::color_fp>
{
    using value_drag::value_drag;
    img::color_fp value_after(const img::color_fp& start, ui::point moved) const override
    {
        return add(start, -ui::drag_travel(moved.y, moved.x) * change_per_pixel);
    }
};

// Lengths grow with the interface, as pictures do.
math::rect<int> area_around(ui::point middle, int left, int top, int right, int bottom)
{
    const double s = jiv::shell.ui_scale();
    return {middle.x + math::truncated(left * s), middle.y + math::truncated(top * s),
            middle.x + math::truncated(right * s), middle.y + math::truncated(bottom * s)};
}

} // namespace

ui_color_wheel::ui_color_wheel(ui::point position, std::function<bool()> enabled,
                               std::function<img::color_fp()> get,
                               std::function<void(const img::color_fp&)> set)
    : position_(position), enabled_(std::move(enabled)), get_(std::move(get)), set_(std::move(set))
{
}

ui::mouse_handler* ui_color_wheel::hit_test(ui::point at, ui::point origin, ui::point)
{
    centre_ = {origin.x + position_.x, origin.y + position_.y};
    return area_around(centre_, -50, -49, 50, 50).contains(at) && enabled_() ? this : nullptr;
}

void ui_color_wheel::draw(img::image& target, ui::point origin)
{
    const ui::point middle{origin.x + position_.x, origin.y + position_.y};
    if (!enabled_()) return draw_skin_image(target, middle, "wheel", faded);
    draw_skin_image(target, middle, "wheel");

    constexpr lib::color mark{255, 111, 119, 134};
    const offset tint = tint_of(get_());
    const double unit = unit_on_wheel * jiv::shell.ui_scale();
    const ui::point at{middle.x + math::nearest(unit * tint.x), middle.y + math::nearest(unit * tint.y)};
    // A cross with a gap around its middle.
    for (const math::rect<int>& piece :
         {area_around(at, -6, 0, -3, 1), area_around(at, 0, -6, 1, -3), area_around(at, 0, 0, 1, 1),
          area_around(at, 4, 0, 7, 1), area_around(at, 0, 4, 1, 7)})
        img::fill_rect(target, piece, mark);
}

ui::press ui_color_wheel::press_kind(int mouse_button, ui::point, bool double_click)
{
    return ui::draggable_press(mouse_button, double_click);
}

std::shared_ptr<ui::drag_handler> ui_color_wheel::start_drag(int, ui::point)
{
    return std::make_shared<ui_cw_drag_handler>(get_(), set_);
}

void ui_color_wheel::click(int mouse_button, ui::point at, bool double_click)
{
    if (mouse_button != ui::left_button || !double_click) return;
    const img::color_fp color = get_();
    const bool has_tint = color.red != color.green || color.green != color.blue;
    if (has_tint && jiv::shell.key_held(jiv::modifier_key::ctrl)) return set_(grey(color));
    const double unit = unit_on_wheel * jiv::shell.ui_scale();
    set_(tinted(grey(color), {(at.x - centre_.x) / unit, (at.y - centre_.y) / unit}));
    usage.color_corrections_used = true;
}

std::u16string ui_color_wheel::hint(ui::point)
{
    return translate("panel.color_wheel_hint");
}

ui_color_scale::ui_color_scale(ui::point position, std::function<bool()> enabled,
                               std::function<img::color_fp()> get,
                               std::function<void(const img::color_fp&)> set)
    : position_(position), enabled_(std::move(enabled)), get_(std::move(get)), set_(std::move(set))
{
}

ui::mouse_handler* ui_color_scale::hit_test(ui::point at, ui::point origin, ui::point)
{
    const ui::point middle{origin.x + position_.x, origin.y + position_.y};
    return area_around(middle, -7, -34, 8, 35).contains(at) && enabled_() ? this : nullptr;
}

void ui_color_scale::draw(img::image& target, ui::point origin)
{
    const ui::point middle{origin.x + position_.x, origin.y + position_.y};
    if (!enabled_()) return draw_skin_image(target, middle, "strength", faded);
    draw_skin_image(target, middle, "strength");

    const double s = jiv::shell.ui_scale();
    const int y = middle.y - math::nearest(std::clamp(mean(get_()), -1., 1.) * unit_on_scale * s);
    const math::rect<int> line = area_around({middle.x, y}, -12, 0, 13, 1);
    img::fill_rect(target, line, ui::colors::highlight);
}

ui::press ui_color_scale::press_kind(int mouse_button, ui::point, bool double_click)
{
    return ui::draggable_press(mouse_button, double_click);
}

std::shared_ptr<ui::drag_handler> ui_color_scale::start_drag(int, ui::point)
{
    return std::make_shared<ui_cs_drag_handler>(get_(), set_);
}

void ui_color_scale::click(int mouse_button, ui::point, bool double_click)
{
    if (mouse_button != ui::left_button || !double_click) return;
    const img::color_fp color = get_();
    if (jiv::shell.key_held(jiv::modifier_key::ctrl)) set_(add(color, -mean(color)));
}

void ui_color_scale::wheel(ui::point, int delta, int orientation)
{
    if (orientation != ui::vertical_wheel) return;
    constexpr double step = 0.1;
    const img::color_fp color = get_();
    const double strength = mean(color);
    set_(add(color, (delta / 120 + std::round(strength / step)) * step - strength));
}

std::u16string ui_color_scale::hint(ui::point)
{
    return translate("panel.color_scale_hint");
}
