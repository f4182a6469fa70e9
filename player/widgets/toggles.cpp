/*
 * Draws a picture with an optional text, a word that lights up and a word that does nothing.
 * Whether they are on, enabled or active is asked through callbacks at the time it's needed, so
 * nobody has to tell them about changes. The two buttons measure their translated text in the same
 * font they draw it with, and derive their rectangle from it.
 */
#include "player/widgets/toggles.h"

#include "player/base/messages.h"
#include "player/image/text_drawing.h"
#include "player/image/ticks.h"
#include "player/widgets/ui_colors.h"

using namespace ui::colors;

// box_ keeps the rectangle of the picture alone, because set_text widens that of the button.
ui_check_box::ui_check_box(int x, int y, int width, int height, std::string image,
                           std::function<bool()> enabled, std::function<bool()> get,
                           std::function<void(bool)> set)
    : button({x, y}, img::rect_around_point({}, width, height)), box_(rect()), image_(std::move(image)),
      enabled_(std::move(enabled)), get_(std::move(get)), set_(std::move(set))
{
}

void ui_check_box::set_text(std::string key, int dx, int dy)
{
    const int width = img::measure_text(translate(key), 0, "panel.value").x;
    // Starts from box_ and not from the present rectangle, so a second call replaces the first
    // instead of adding to it. With a right edge at 10, a text 40 wide and dx = 5, the button ends
    // at 55. dy moves the text but not the rectangle.
    set_rect({box_.left, box_.top, box_.right + width + dx, box_.bottom});
    text_key_ = std::move(key);
    text_offset_ = {dx, dy};
}

void ui_check_box::draw_state(img::image& target, ui::point at, const math::rect<int>&, state shown)
{
    if (shown == disabled) {
        draw_skin_image(target, at, image_ + "_disabled");
    } else {
        const bool on = get_() != (shown == held); // pressed, it already shows what the release will set
        // A box that is on and held down draws IMAGE_off_over: the first suffix tells the value,
        // the second that the state isn't normal.
        draw_skin_image(target, at, image_ + (on ? "_on" : "_off") + (shown == normal ? "" : "_over"));
    }
    if (text_key_.empty()) return;
    img::draw_text(translate(text_key_), 0, "panel.value", target,
                   {at.x + box_.right + text_offset_.x, at.y + text_offset_.y},
                   shown == disabled ? disabled_text : text, 0, 1);
}

std::u16string ui_check_box::hint(ui::point)
{
    return translate(hint_key_);
}

ui_tab_label::ui_tab_label(int x, int y, std::string text_key, std::function<bool()> enabled,
                           std::function<bool()> get, std::function<void(bool)> set)
    : button({x, y}, {}), text_key_(std::move(text_key)), enabled_(std::move(enabled)), get_(std::move(get)),
      set_(std::move(set))
{
    // Measured once: the rectangle keeps this size if the translation changes later.
    const ui::point size = img::measure_text(translate(text_key_), 0, "panel.text");
    set_rect(img::rect_around_point({}, size.x, size.y));
}

void ui_tab_label::draw_state(img::image& target, ui::point at, const math::rect<int>&, state shown)
{
    // The getter isn't asked while the label is disabled. Held down, a lit word already turns to
    // the plain colour, and an unlit one to the highlight.
    const lib::color color = shown == disabled ? disabled_text : get_() != (shown == held) ? highlight : text;
    img::draw_text(translate(text_key_), 0, "panel.text", target, at, color, 1, 1);
}

ui_static_text::ui_static_text(ui::point position, std::string text_key, std::function<bool()> active)
    : position_(position), text_key_(std::move(text_key)), active_(std::move(active))
{
}

void ui_static_text::draw(img::image& target, ui::point origin)
{
    // active_ only chooses the colour. It's called at each drawing and so must not be empty.
    img::draw_text(translate(text_key_), 0, "panel.text", target,
                   {origin.x + position_.x, origin.y + position_.y}, active_() ? text : disabled_text, 1, 1);
}
