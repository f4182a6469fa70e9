#include "player/widgets/text_field.h"

#include "player/base/messages.h"
#include "player/document/shell_services.h"
#include "player/image/text_drawing.h"
#include "player/widgets/clipboard.h"

#include <algorithm>

ui_text_field::ui_text_field(ui::point position, std::function<bool()> enabled,
                             std::function<std::u16string()> get,
                             std::function<void(const std::u16string&)> set)
    : ui_field(position, std::move(enabled), 140, ui::colors::typed), get_(std::move(get)),
      set_(std::move(set)), shown_(static_cast<std::size_t>(16 * jiv::shell.ui_scale()))
{
}

std::u16string ui_text_field::hint(ui::point)
{
    return translate(hint_key_);
}

// Keys such as Delete, and letters with Ctrl, arrive as control characters.
bool ui_text_field::can_append(const std::u16string&, char16_t c) const
{
    return c >= u' ' && c != 0x7f;
}

popup_menu ui_text_field::menu()
{
    popup_menu menu;
    menu.push_back({translate("ui_cm_copy"), [this] { clipboard_put_text(get_()); }});
    menu.push_back({.text = translate("ui_cm_paste"),
                    .action =
                        [this] {
                            const auto pasted = clipboard_get_text();
                            if (pasted && !is_read_only()) set_(*pasted);
                        },
                    .enabled = !is_read_only() && clipboard_get_text()});
    return menu;
}

void ui_text_field::double_clicked()
{
    if (double_click_)
        double_click_();
    else if (!is_read_only())
        start_typing();
}

std::u16string ui_text_field::shown_while_typing(const std::u16string& typed) const
{
    return typed.size() > shown_ ? u"..." + typed.substr(typed.size() - shown_) : typed;
}

void ui_text_field::draw_value(img::image& target, ui::point centre, const math::rect<int>& box)
{
    constexpr lib::color text{255, 171, 171, 171}, disabled_text{255, 103, 106, 113};
    std::u16string shown = is_enabled() ? get_() : u"---";
    if (shown.size() > shown_) shown = shown.substr(0, shown_) + u"...";
    std::ranges::replace(shown, u'\n', u' ');
    img::draw_text(shown, box.width(), "panel.value", target, centre,
                   is_enabled() && !is_read_only() ? text : disabled_text, 1, 1);
}
