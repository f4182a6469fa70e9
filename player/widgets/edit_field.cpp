#include "player/widgets/edit_field.h"

#include "player/base/messages.h"
#include "player/document/shell_services.h"
#include "player/image/compositing.h"
#include "player/image/text_drawing.h"
#include "player/widgets/clipboard.h"
#include "player/widgets/typed_values.h"
#include "player/widgets/value_drag.h"
#include "utility/ascii.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

class ui_ef_drag_handler final : public ui::value_drag<double>
{
  public:
    ui_ef_drag_handler(double start, std::function<void(double)> set, double step, bool by_factors)
        : value_drag(start, std::move(set)), step_(step), by_factors_(by_factors)
    {
    }

  private:
    double value_after(const double& start, ui::point moved) const override
    {
        const double change = ui::drag_travel(moved.x, moved.y) * step_;
        return by_factors_ ? start * std::pow(10, change) : start + change;
    }

    double step_;
    bool by_factors_;
};

} // namespace

ui_edit_field::ui_edit_field(ui::point position, std::function<bool()> enabled, std::function<double()> get,
                             std::function<void(double)> set)
    : ui_field(position, std::move(enabled), 140, ui::colors::typed), get_(std::move(get)),
      set_([set = std::move(set)](double value) {
          if (std::isfinite(value)) set(value);
      }),
      parts_{{get_, set_}}
{
    set_default(0);
}

void ui_edit_field::set_default(double value)
{
    set_default_fn([value] { return value; });
}

void ui_edit_field::set_default_fn(std::function<double()> value)
{
    default_ = std::move(value);
    before_reset_.clear();
    after_reset_.clear();
}

void ui_edit_field::set_scale_mode(scale mode)
{
    scale_ = mode;
    set_default(mode == logarithmic ? 1 : 0);
}

void ui_edit_field::set_drag_step(double step)
{
    drag_step_ = step;
    fine_drag_step_ = step * 0.2;
}

void ui_edit_field::set_range(double minimum, double maximum)
{
    minimum_ = minimum;
    maximum_ = maximum;
}

void ui_edit_field::set_joined(std::vector<part> values)
{
    set_parts(std::move(values));
    joined_ = true;
}

bool ui_edit_field::is_modified() const
{
    const auto differs = [normal = default_()](double value) { return value != normal; };
    return joined_ ? std::ranges::any_of(present(), differs) : differs(get_());
}

std::vector<double> ui_edit_field::present() const
{
    std::vector<double> values;
    for (const part& one : parts_)
        values.push_back(one.get());
    return values;
}

void ui_edit_field::bring_back(const std::vector<part>& parts, const std::vector<double>& values)
{
    for (std::size_t i = 0; i < values.size(); ++i)
        parts[i].set(values[i]);
}

bool ui_edit_field::would_undo() const
{
    return before_reset_ != after_reset_ && owner_() == owner_of_reset_ && !is_modified() &&
           present() == after_reset_;
}

bool ui_edit_field::can_reset() const
{
    return is_enabled() && !is_read_only() && (is_modified() || would_undo());
}

void ui_edit_field::reset(bool undo)
{
    if (is_read_only()) return;
    if (undo) return bring_back(parts_, before_reset_);
    before_reset_ = present();
    owner_of_reset_ = owner_();
    set_(default_());
    after_reset_ = present();
}

void ui_edit_field::toggle_reset()
{
    reset(would_undo());
}

void ui_edit_field::add_context_menu(popup_menu& menu)
{
    menu.push_back({translate("ui_cm_copy"), [this] { clipboard_put_text(value_text(copy_format_)); }});
    menu.push_back({.text = translate("ui_cm_paste"),
                    .action =
                        [this] {
                            const std::vector<double> pasted = pasted_values();
                            if (pasted.empty() || is_read_only()) return;
                            if (pasted.size() > 1)
                                bring_back(parts_, pasted);
                            else
                                set_(pasted.front());
                        },
                    .enabled = !is_read_only() && !pasted_values().empty()});
    menu.push_back({});
    const bool undo = !is_read_only() && would_undo();
    menu.push_back({.text = translate(undo ? "ui_cm_undo_reset" : "ui_cm_reset"),
                    .action = [this] { toggle_reset(); },
                    .enabled = can_reset()});
}

popup_menu ui_edit_field::menu()
{
    popup_menu menu;
    add_context_menu(menu);
    return menu;
}

void ui_edit_field::double_clicked()
{
    if (is_read_only()) return;
    if (jiv::shell.key_held(jiv::modifier_key::ctrl))
        toggle_reset();
    else
        start_typing();
}

ui::press ui_edit_field::press_kind(int mouse_button, ui::point, bool double_click)
{
    return is_read_only() ? ui::press::click : ui::draggable_press(mouse_button, double_click);
}

std::shared_ptr<ui::drag_handler> ui_edit_field::start_drag(int, ui::point)
{
    const double step = jiv::shell.key_held(jiv::modifier_key::alt) ? fine_drag_step_ : drag_step_;
    const double start = get_();
    const auto set_from_start = [start, set = set_, parts = parts_, values = present()](double value) {
        bring_back(parts, values);
        if (value != start) set(value);
    };
    return std::make_shared<ui_ef_drag_handler>(
        start, parts_.size() > 1 ? std::function<void(double)>(set_from_start) : set_, step,
        scale_ == logarithmic);
}

void ui_edit_field::wheel(ui::point, int delta, int orientation)
{
    if (is_read_only()) return;
    const int steps = delta / 120 * (orientation == ui::vertical_wheel ? 1 : -1);
    set_((std::round(get_() / wheel_step_) + steps) * wheel_step_);
}

std::u16string ui_edit_field::hint(ui::point)
{
    return hint_with_meaning(meaning_key_, "panel.edit_field_hint");
}

// The comma of most European keyboards is the point. In whole numbers it's dropped: "1,920".
void ui_edit_field::type_char(char16_t c)
{
    const char* const precision = std::strchr(display_format_, '.');
    const bool shows_decimals = precision && precision[1] != '0';
    ui_field::type_char(c == u',' && shows_decimals ? u'.' : c);
}

bool ui_edit_field::can_append(const std::u16string& typed, char16_t c) const
{
    if (typed.size() >= 16) return false;
    if (c == u'+' || c == u'-') return typed.empty();
    if (c == u'.') return typed.find(c) == typed.npos;
    return TUtils::isDigit(c);
}

void ui_edit_field::take(const std::u16string& typed)
{
    if (const auto value = read_number(typed)) set_(*value);
}

void ui_edit_field::draw(img::image& target, ui::point origin)
{
    ui_field::draw(target, origin);
    if (label_.empty() || !is_visible()) return;
    const ui::point middle = centre(origin);
    const int x = middle.x + math::truncated(-(width() / 2) - 8 * jiv::shell.ui_scale());
    img::draw_text(label_, 0, "panel.label", target, {x, middle.y},
                   is_enabled() ? ui::colors::text : ui::colors::disabled_text, 1, 1);
}

std::u16string ui_edit_field::value_text(const char* format) const
{
    const std::vector<double> values = present();
    if (!joined_ || std::ranges::count(values, values.front()) == std::ssize(values))
        return format_number(format, get_());
    std::u16string text;
    for (const double value : values)
        text += (text.empty() ? u"" : u" / ") + format_number("%.5g", value);
    return text;
}

// One, or one for each part of a joined field.
std::vector<double> ui_edit_field::pasted_values() const
{
    const std::optional<std::u16string> text = clipboard_get_text();
    const std::vector<double> values = text ? read_numbers(*text) : std::vector<double>();
    return values.size() == 1 || (joined_ && values.size() == parts_.size()) ? values : std::vector<double>();
}

void ui_edit_field::draw_value(img::image& target, ui::point centre, const math::rect<int>& box)
{
    const bool enabled = is_enabled();
    if (enabled && maximum_ > minimum_) draw_bar(target, box);
    const std::u16string text = enabled ? value_text(display_format_) : u"---";
    img::draw_text(img::fit_text(text, "panel.value", box.width()), 0, "panel.value", target,
                   {centre.x, centre.y - math::truncated(jiv::shell.ui_scale())},
                   enabled && !is_read_only() ? ui::colors::text : ui::colors::disabled_text, 1, 1);
}

void ui_edit_field::draw_bar(img::image& target, const math::rect<int>& box) const
{
    constexpr lib::color groove{255, 72, 72, 72};
    const double s = jiv::shell.ui_scale();
    img::fill_rect(
        target,
        {box.left + 1, math::truncated(box.bottom - 5 * s), math::truncated(box.right - s), box.bottom - 1},
        groove);
    const double value = scale_ == logarithmic ? std::log10(get_()) : get_();
    draw_mark(target, box, (value - minimum_) / (maximum_ - minimum_), bar_color_);
}
