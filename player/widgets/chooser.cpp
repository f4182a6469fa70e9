#include "player/widgets/chooser.h"

#include "player/base/messages.h"
#include "player/base/text.h"
#include "player/document/shell_services.h"
#include "player/image/compositing.h"
#include "player/image/text_drawing.h"
#include "player/image/ticks.h"
#include "player/widgets/ui_colors.h"

ui_basic_chooser::ui_basic_chooser(int x, int y, int width, int height, std::function<bool()> enabled,
                                   std::function<int()> get, std::function<void(int)> set)
    : position_{x, y}, width_(width), height_(height), enabled_(std::move(enabled)), get_(std::move(get)),
      set_(std::move(set)), previous_arrow_(
                                math::truncated(8 * jiv::shell.ui_scale() - width / 2), 0, false,
                                [this] { return arrows_enabled(); }, [this] { select_previous(); }),
      next_arrow_(
          math::truncated(width - width / 2 - 9 * jiv::shell.ui_scale()), 0, true,
          [this] { return arrows_enabled(); }, [this] { select_next(); })
{
}

bool ui_basic_chooser::arrows_enabled()
{
    return enabled_() && count() != 0 && !read_only_();
}

void ui_basic_chooser::select_previous()
{
    if (arrows_enabled()) set_(previous(get_()));
}

void ui_basic_chooser::select_next()
{
    if (arrows_enabled()) set_(next(get_()));
}

void ui_basic_chooser::fill_menu(popup_menu& menu)
{
    const int current = get_();
    int value = first();
    for (int i = 0; i < count(); ++i, value = next(value))
        menu.push_back({text(value), [this, value] { set_(value); }, value == current, 1});
}

math::rect<int> ui_basic_chooser::box(ui::point origin) const
{
    return img::rect_around_point({origin.x + position_.x, origin.y + position_.y}, width_, height_);
}

ui::mouse_handler* ui_basic_chooser::hit_test(ui::point at, ui::point origin, ui::point size)
{
    const ui::point centre{origin.x + position_.x, origin.y + position_.y};
    // Both are asked, since the question also tells them whether the pointer is above them.
    ui::mouse_handler* const previous = previous_arrow_.hit_test(at, centre, size);
    ui::mouse_handler* const next = next_arrow_.hit_test(at, centre, size);
    if (next) return next;
    if (previous) return previous;
    return box(origin).contains(at) ? this : nullptr;
}

void ui_basic_chooser::draw(img::image& target, ui::point origin)
{
    const ui::point centre{origin.x + position_.x, origin.y + position_.y};
    img::fill_rect(target, box(origin), ui::colors::box);
    const std::u16string shown = enabled_() && count() != 0 ? text(get_()) : u"---";
    const int room = math::truncated(width_ - 32 * jiv::shell.ui_scale());
    img::draw_text(img::fit_text(shown, "panel.value", room), 0, "panel.value", target, centre,
                   arrows_enabled() ? ui::colors::text : ui::colors::disabled_text, 1, 1);
    previous_arrow_.draw(target, centre);
    next_arrow_.draw(target, centre);
}

void ui_basic_chooser::click(int mouse_button, ui::point, bool)
{
    if (mouse_button != ui::right_button) return;
    if (context_menu_) return context_menu_();
    if (!arrows_enabled()) return;
    popup_menu menu;
    fill_menu(menu);
    jiv::shell.show_menu(menu);
}

void ui_basic_chooser::wheel(ui::point, int delta, int)
{
    for (int steps = delta / 120; steps < 0; ++steps)
        select_next();
    for (int steps = delta / 120; steps > 0; --steps)
        select_previous();
}

std::u16string ui_basic_chooser::hint(ui::point)
{
    return hint_with_meaning(meaning_key_, hint_key_);
}

int ui_chooser::first()
{
    return items_.empty() ? 0 : items_.begin()->first;
}

int ui_chooser::next(int value)
{
    const auto found = items_.find(value);
    if (found == items_.end() || std::next(found) == items_.end()) return first();
    return std::next(found)->first;
}

int ui_chooser::previous(int value)
{
    if (items_.empty()) return 0;
    const auto found = items_.find(value);
    return (found == items_.end() || found == items_.begin() ? items_.rbegin()
                                                             : std::make_reverse_iterator(found))
        ->first;
}

std::u16string ui_chooser::text(int value)
{
    const auto found = items_.find(value);
    return found == items_.end() ? utf8_to_wide("(" + std::to_string(value) + ")") : translate(found->second);
}
