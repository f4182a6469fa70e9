#include "player/widgets/button.h"

#include "player/base/messages.h"
#include "player/image/ticks.h"

bool button::contains(ui::point at) const
{
    return rect_.contains({at.x - last_origin_.x - position_.x, at.y - last_origin_.y - position_.y});
}

ui::mouse_handler* button::hit_test(ui::point at, ui::point origin, ui::point)
{
    last_origin_ = origin;
    hover_ = contains(at);
    return hover_ ? this : nullptr;
}

void button::draw(img::image& target, ui::point origin)
{
    last_origin_ = origin;
    const state shown = !is_enabled() ? disabled : pressed_ ? held : hover_ ? hovered : normal;
    draw_state(target, {origin.x + position_.x, origin.y + position_.y}, rect_, shown);
}

ui::press button::press_kind(int mouse_button, ui::point, bool)
{
    return mouse_button == ui::left_button && is_enabled() ? ui::press::drag : ui::press::click;
}

std::shared_ptr<ui::drag_handler> button::start_drag(int, ui::point)
{
    if (const auto self = weak_from_this().lock()) return self;
    return {std::shared_ptr<void>(), this};
}

void button::click(int mouse_button, ui::point, bool)
{
    if (mouse_button == ui::right_button && is_enabled()) right_click();
}

void button::begin(ui::point)
{
    pressed_ = true;
}

void button::move(ui::point at)
{
    pressed_ = contains(at);
}

void button::end(ui::point)
{
    // What it activates may open a dialog above it. Since the press it may have been disabled, by a command
    // from outside.
    if (std::exchange(pressed_, false) && is_enabled()) activate();
}

void button::cancel()
{
    pressed_ = false;
}

ui_button::ui_button(int x, int y, int width, int height, std::string image, std::string hint_key,
                     std::function<bool()> enabled, std::function<void()> action)
    : button({x, y}, img::rect_around_point({}, width, height)), image_(std::move(image)),
      hint_key_(std::move(hint_key)), enabled_(std::move(enabled)), action_(std::move(action))
{
}

void ui_button::draw_state(img::image& target, ui::point at, const math::rect<int>&, state shown)
{
    static constexpr const char* suffixes[] = {"", "_over", "_pressed", "_disabled"};
    draw_skin_image(target, at, image_ + suffixes[shown]);
}

std::u16string ui_button::hint(ui::point)
{
    return translate(hint_key_);
}

ui_np_button::ui_np_button(int x, int y, bool next, std::function<bool()> enabled,
                           std::function<void()> action)
    : ui_button(x, y, 11, 11, next ? "button_panel_next" : "button_panel_previous",
                next ? "panel.next" : "panel.previous", std::move(enabled), std::move(action))
{
}
