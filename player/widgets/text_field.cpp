/*
 * Draws a value fetched through one callback as a single shortened line, and passes pasted or
 * typed text to another. No copy of the value is kept: drawing and copying ask for it anew.
 * Resting and typed text go through the same shortening, which keeps the beginning of the one and
 * the end of the other.
 */
#include "player/widgets/text_field.h"

#include "player/base/messages.h"
#include "player/image/text_drawing.h"
#include "player/widgets/clipboard.h"
#include "player/widgets/scaled.h"

#include <algorithm>

namespace {

// As much of its beginning or of its end as there is room for, and dots for the rest.
std::u16string shorten(const std::u16string& text, std::size_t most, int room, bool keep_end)
{
    const auto fits = [room](const std::u16string& part) {
        return img::measure_text(part, 0, "panel.value").x <= room;
    };
    // A cut in front of the second half of a surrogate pair would leave half a character on each
    // side, so such sizes are skipped.
    const auto is_second_half = [&](std::size_t at) { return text[at] >= 0xdc00 && text[at] < 0xe000; };
    if (text.empty() || (text.size() <= most && fits(text))) return text;
    // Tries ever shorter pieces until one fits together with its dots. Of 20 units with `most` at
    // 16, the first cut is at 16, or at 4 if the end is kept. The dots count towards the room but
    // not towards `most`.
    for (std::size_t size = std::min(most, text.size() - 1); size > 0; --size) {
        const std::size_t cut = keep_end ? text.size() - size : size;
        if (is_second_half(cut)) continue;
        const std::u16string part = keep_end ? u"..." + text.substr(cut) : text.substr(0, cut) + u"...";
        if (fits(part)) return part;
    }
    return u"...";
}

} // namespace

ui_text_field::ui_text_field(ui::point position, std::function<bool()> enabled,
                             std::function<std::u16string()> get,
                             std::function<void(const std::u16string&)> set)
    : ui_field(position, std::move(enabled), 140, ui::colors::typed), get_(std::move(get)),
      set_(std::move(set))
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
                            // The clipboard is read again here, as it may have changed since the
                            // menu was built.
                            if (pasted && !is_read_only()) set_(*pasted);
                        },
                    .enabled = !is_read_only() && clipboard_get_text()});
    return menu;
}

void ui_text_field::double_clicked()
{
    // A function that was set replaces typing, and it runs for a read-only field, too.
    if (double_click_)
        double_click_();
    else if (!is_read_only())
        start_typing();
}

// For its text, with the mark behind what is typed.
int ui_text_field::room() const
{
    return width() - scaled(12);
}

std::u16string ui_text_field::shown_while_typing(const std::u16string& typed) const
{
    return shorten(typed, shown_, room(), true);
}

void ui_text_field::draw_value(img::image& target, ui::point centre, const math::rect<int>&)
{
    constexpr lib::color text{255, 171, 171, 171}, disabled_text{255, 103, 106, 113};
    // A disabled field shows dashes without calling the getter, which therefore needn't have a
    // value then.
    std::u16string shown = is_enabled() ? get_() : u"---";
    // Only this copy loses its line breaks; the value keeps them.
    std::ranges::replace(shown, u'\n', u' ');
    img::draw_text(shorten(shown, shown_, room(), false), 0, "panel.value", target, centre,
                   is_enabled() && !is_read_only() ? text : disabled_text, 1, 1);
}
