#include "player/widgets/field.h"

#include "player/document/shell_services.h"
#include "player/image/compositing.h"
#include "player/image/text_drawing.h"
#include "player/image/ticks.h"
#include "player/widgets/scaled.h"

namespace {

bool ends_in_pair(const std::u16string& text)
{
    return text.size() > 1 && text.back() >= 0xdc00 && text.back() < 0xe000;
}

} // namespace

ui_field::ui_field(ui::point position, std::function<bool()> enabled, int width, lib::color typing_color)
    : position_(position), enabled_(std::move(enabled)), width_(scaled(width)), height_(scaled(21)),
      typing_color_(typing_color)
{
}

ui::mouse_handler* ui_field::hit_test(ui::point at, ui::point origin, ui::point)
{
    const bool inside = img::rect_around_point(centre(origin), width_, height_).contains(at);
    return inside && visible_() && enabled_() ? this : nullptr;
}

void ui_field::draw(img::image& target, ui::point origin)
{
    if (!typing_ && !visible_()) return;
    const ui::point middle = centre(origin);
    const math::rect<int> box = img::rect_around_point(middle, width_, height_);
    draw_panel_box(target, box, ui::colors::box, typing_ ? typing_color_ : ui::colors::box);
    if (typing_)
        img::draw_text(shown_while_typing(typed_) + u'_', 0, "panel.value", target, middle, typing_color_, 1,
                       1);
    else
        draw_value(target, middle, box);
}

void ui_field::click(int mouse_button, ui::point, bool double_click)
{
    if (mouse_button == ui::left_button && double_click) double_clicked();
    if (mouse_button != ui::right_button) return;
    if (context_menu_)
        context_menu_();
    else
        jiv::shell.show_menu(menu());
}

void ui_field::start_typing()
{
    ui::set_focus(shared_from_this());
}

void ui_field::draw_mark(img::image& target, const math::rect<int>& box, double share, lib::color color) const
{
    const double s = jiv::shell.ui_scale();
    const int room = math::truncated(width_ - 5 * s);
    const int at = box.left + (share >= 1 ? room : share > 0 ? math::nearest(room * share) : 0);
    img::fill_rect(target,
                   {math::truncated(at + s), math::truncated(box.bottom - 5 * s), math::truncated(at + 4 * s),
                    math::truncated(box.bottom - s)},
                   color);
}

void ui_field::begin()
{
    typing_ = true;
    typed_.clear();
}

void ui_field::type_char(char16_t c)
{
    constexpr char16_t backspace = 8;
    if (c == backspace) {
        if (ends_in_pair(typed_)) typed_.pop_back();
        if (!typed_.empty()) typed_.pop_back();
    } else if (can_append(typed_, c)) {
        typed_ += c;
    }
}

void ui_field::commit()
{
    // What takes the value may open a dialog above the field.
    typing_ = false;
    take(std::exchange(typed_, {}));
}

void ui_field::cancel()
{
    typing_ = false;
    typed_.clear();
}
