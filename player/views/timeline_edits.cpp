#include "player/views/timeline_edits.h"

#include "player/base/format_message.h"
#include "player/base/messages.h"
#include "player/base/printed.h"
#include "player/document/shell_services.h"
#include "player/image/text_drawing.h"
#include "player/image/ticks.h"
#include "player/views/timeline_drags.h"
#include "player/widgets/typed_values.h"
#include "player/widgets/ui_colors.h"
#include "player/widgets/ui_object.h"
#include "utility/ascii.h"

#include <cstdlib>

math::rect<int> tm_edit_base::box_around(ui::point centre)
{
    const double s = jiv::shell.ui_scale();
    return img::rect_around_point(centre, math::truncated(55 * s), math::truncated(19 * s));
}

void tm_edit_base::draw(img::image& target, ui::point centre) const
{
    constexpr lib::color box_color{255, 24, 24, 24}, text_color{255, 195, 196, 201};
    const lib::color border = editing_ ? ui::colors::highlight : box_color;
    draw_panel_box(target, box_around(centre), box_color, border);
    const std::string value = value_text();
    const std::u16string shown = editing_ ? text_ + u'_' : std::u16string(value.begin(), value.end());
    img::draw_text(shown, 0, "default", target, centre, editing_ ? ui::colors::highlight : text_color, 1, 1);
}

ui::press tm_edit_base::press_kind(int button, ui::point, bool double_click)
{
    return ui::draggable_press(button, double_click);
}

void tm_edit_base::click(int button, ui::point, bool double_click)
{
    if (button == ui::left_button && double_click) ui::set_focus(self_);
    if (button == ui::right_button) jiv::shell.show_menu(menu());
}

void tm_edit_base::begin()
{
    editing_ = true;
    text_.clear();
}

void tm_edit_base::type_char(char16_t c)
{
    constexpr char16_t backspace = 8;
    constexpr std::size_t longest = 7;
    if (c == backspace) {
        if (!text_.empty()) text_.pop_back();
    } else if (text_.size() < longest && accepts_char(text_, c)) {
        text_ += c;
    }
}

void tm_edit_base::commit()
{
    commit_text(text_);
    cancel();
}

void tm_edit_base::cancel()
{
    editing_ = false;
    text_.clear();
}

std::shared_ptr<ui::drag_handler> tm_fps_edit::start_drag(int, ui::point)
{
    return make_fps_drag(document_);
}

void tm_fps_edit::wheel(ui::point, int delta, int orientation)
{
    const int steps = (orientation == ui::vertical_wheel ? delta : -delta) / 120;
    for (int i = 0; i < std::abs(steps); ++i)
        steps > 0 ? document_.fps_step_up() : document_.fps_step_down();
}

std::u16string tm_fps_edit::hint(ui::point)
{
    return translate("tm_fps_edit");
}

void tm_fps_edit::type_char(char16_t c)
{
    tm_edit_base::type_char(c == u',' ? u'.' : c); // "23,976" on most European keyboards
}

std::string tm_fps_edit::value_text() const
{
    return printed("%d.%02d", document_.fpcs() / 100, document_.fpcs() % 100);
}

void tm_fps_edit::commit_text(const std::u16string& typed)
{
    if (const auto value = read_number(typed)) document_.set_fpcs(math::nearest(*value * 100));
}

bool tm_fps_edit::accepts_char(const std::u16string& typed, char16_t c) const
{
    return TUtils::isDigit(c) || (c == u'.' && typed.find(u'.') == typed.npos);
}

popup_menu tm_fps_edit::menu()
{
    popup_menu menu;
    for (const int rate : {2398, 2400, 2500, 2997, 3000, 5000, 5994, 6000})
        menu.push_back(menu_choice(format_number("%.2f", rate / 100.0), 1, document_.fpcs() == rate,
                                   [this, rate] { document_.set_fpcs(rate); }));
    menu.push_back({});
    const int present = document_.fpcs();
    menu.push_back({format_message(translate("tm_fps_set_as_default"), present / 100.0),
                    [this, present] { document_.set_default_cfps(present); }});
    return menu;
}

std::u16string tm_n_edit::hint(ui::point)
{
    return translate("tm_n_edit");
}

std::string tm_n_edit::value_text() const
{
    return std::to_string(document_.timeline_length());
}

void tm_n_edit::commit_text(const std::u16string& typed)
{
    if (const auto value = read_number(typed)) document_.set_timeline_length(math::nearest(*value), false);
}

bool tm_n_edit::accepts_char(const std::u16string&, char16_t c) const
{
    return TUtils::isDigit(c);
}

popup_menu tm_n_edit::menu()
{
    return menu_of_commands(command_menu{"timeline_fit_all_layers", "timeline_trim_to_workarea"});
}
