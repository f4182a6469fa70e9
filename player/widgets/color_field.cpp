#include "player/widgets/color_field.h"

#include "player/base/messages.h"
#include "player/document/shell_services.h"
#include "player/image/compositing.h"
#include "player/image/skin.h"
#include "player/image/text_drawing.h"
#include "player/image/ticks.h"
#include "player/widgets/clipboard.h"
#include "player/widgets/scaled.h"
#include "player/widgets/typed_values.h"
#include "player/widgets/value_drag.h"
#include "utility/ascii.h"

#include <algorithm>

namespace {

std::uint8_t nearest_byte(double value)
{
    return static_cast<std::uint8_t>(math::nearest(std::clamp(value, 0., 255.)));
}

// The darkest and the brightest of its channels.
std::pair<int, int> extent(lib::color color)
{
    return std::minmax({int{color.red}, int{color.green}, int{color.blue}});
}

// Keeps the hue, also where channels come to an end.
lib::color lighter_by(lib::color color, int change)
{
    const auto [least, most] = extent(color);
    const double lightness = (least + most) / 2.;
    const double wanted = std::clamp(lightness + change, 0., 255.);
    const auto channel = [&, least = least, most = most](std::uint8_t value) {
        if (least == most) return nearest_byte(value + change);
        const double hue = lightness > 127 ? (value * 128 / 255. + 127 - lightness) / (255 - lightness)
                                           : double(value) / (least + most);
        return nearest_byte(wanted > 127 ? ((255 - wanted) * hue + wanted - 127) * 255 / 128
                                         : hue * 2 * wanted);
    };
    return {color.alpha, channel(color.red), channel(color.green), channel(color.blue)};
}

class ui_cf_drag_handler final : public ui::value_drag<lib::color>
{
    using value_drag::value_drag;
    lib::color value_after(const lib::color& start, ui::point moved) const override
    {
        const int change = ui::drag_travel(moved.x, moved.y);
        return change == 0 ? start : lighter_by(start, change);
    }
};

} // namespace

ui_color_field::ui_color_field(ui::point position, std::function<bool()> enabled,
                               std::function<lib::color()> get, std::function<void(const lib::color&)> set)
    : ui_field(position, std::move(enabled), 120, ui::colors::highlight), get_(std::move(get)),
      set_(std::move(set))
{
}

ui::press ui_color_field::press_kind(int mouse_button, ui::point, bool double_click)
{
    return ui::draggable_press(mouse_button, double_click);
}

std::shared_ptr<ui::drag_handler> ui_color_field::start_drag(int, ui::point)
{
    return std::make_shared<ui_cf_drag_handler>(get_(), set_);
}

std::u16string ui_color_field::hint(ui::point)
{
    return translate("panel.color_field_hint");
}

bool ui_color_field::can_append(const std::u16string& typed, char16_t c) const
{
    if (typed.size() >= 16) return false;
    if (c == u' ') return !typed.empty() && typed.back() != c;
    return TUtils::isDigit(c);
}

void ui_color_field::set_channels(lib::color color)
{
    color.alpha = get_().alpha;
    set_(color);
}

void ui_color_field::take(const std::u16string& typed)
{
    if (const auto color = read_color(typed)) set_channels(*color);
}

popup_menu ui_color_field::menu()
{
    popup_menu menu;
    menu.push_back({translate("ui_cm_copy"), [this] { clipboard_put_color(get_()); }});
    menu.push_back({.text = translate("ui_cm_paste"),
                    .action =
                        [this] {
                            if (const auto pasted = clipboard_get_color()) set_channels(*pasted);
                        },
                    .enabled = clipboard_get_color().has_value()});
    menu.push_back({});
    menu.push_back({translate("ui_cm_reset"), [this] { set_(default_); }});
    return menu;
}

void ui_color_field::double_clicked()
{
    if (jiv::shell.key_held(jiv::modifier_key::ctrl))
        set_(default_);
    else
        start_typing();
}

void ui_color_field::draw_value(img::image& target, ui::point centre, const math::rect<int>& box)
{
    constexpr lib::color disabled_text{255, 103, 106, 113}, dark{255, 33, 35, 43}, light{255, 153, 160, 177};
    std::u16string text = u"---";
    if (is_enabled()) {
        const lib::color color = get_();
        text = color_text(color);
        const double s = jiv::shell.ui_scale();
        const math::rect<int> strip{math::truncated(box.left + s), math::truncated(box.bottom - 5 * s),
                                    math::truncated(box.right - s), math::truncated(box.bottom - s)};
        for (int x = strip.left; x < strip.right; ++x)
            img::fill_rect(target, {x, strip.top, x + 1, strip.bottom},
                           lib::mix_colors(dark, light, double(x - strip.left) / (strip.width() - 1)));
        const auto [least, most] = extent(color);
        draw_mark(target, box, (least + most) / 2 / 255., ui::colors::highlight);
    }
    img::draw_text(text, 0, "panel.value", target, {centre.x, centre.y - 1},
                   is_enabled() ? ui::colors::text : disabled_text, 1, 1);
}

ui_color_spot::ui_color_spot(ui::point position, std::function<bool()> enabled,
                             std::function<lib::color()> get, std::function<void(const lib::color&)> set)
    : position_(position), enabled_(std::move(enabled)), get_(std::move(get)), set_(std::move(set))
{
}

math::rect<int> ui_color_spot::box(ui::point origin) const
{
    const int side = scaled(21);
    return img::rect_around_point({origin.x + position_.x, origin.y + position_.y}, side, side);
}

ui::mouse_handler* ui_color_spot::hit_test(ui::point at, ui::point origin, ui::point)
{
    return box(origin).contains(at) && enabled_() ? this : nullptr;
}

void ui_color_spot::draw(img::image& target, ui::point origin)
{
    img::fill_rect(target, box(origin), ui::colors::box);
    const img::image* const spot = find_skin_image("color_spot.tga");
    if (!spot || !enabled_()) return;
    lib::color color = get_();
    color.alpha = 255;
    const ui::point corner{origin.x + position_.x - spot->width / 2,
                           origin.y + position_.y - spot->height / 2};
    img::composite_mask_in_color(target, *spot, corner, color, 3);
}

void ui_color_spot::click(int mouse_button, ui::point, bool)
{
    if (mouse_button != ui::left_button) return;
    lib::color color = get_();
    if (jiv::shell.choose_color(color)) set_(color);
}

std::u16string ui_color_spot::hint(ui::point)
{
    return translate("panel.color_spot_hint");
}
