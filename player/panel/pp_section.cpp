#include "player/base/messages.h"
#include "player/document/shell_services.h"
#include "player/image/compositing.h"
#include "player/image/text_drawing.h"
#include "player/panel/property_panel.h"
#include "player/widgets/scaled.h"
#include "player/widgets/ui_colors.h"

namespace {

int bar_height()
{
    return scaled(22);
}

math::rect<int> bar(ui::point origin)
{
    const int width = scaled(179), left = origin.x - width / 2;
    return {left, origin.y, left + width, origin.y + bar_height()};
}

ui::point tab_origin(ui::point origin)
{
    return {origin.x, origin.y + scaled(26)};
}

} // namespace

pp_section::pp_section(std::string name, std::string title_key, std::shared_ptr<pp_group> tab)
    : name_(std::move(name)), title_key_(std::move(title_key)), tab_(std::move(tab)),
      expand_box_(
          scaled(-77), scaled(11), scaled(11), scaled(11), "expand", [] { return true; },
          [this] { return expanded_; }, [this](bool expanded) { expanded_ = expanded; })
{
    expand_box_.set_hint("panel.expand_hint");
}

int pp_section::height() const
{
    return expanded_ ? math::truncated(4 * jiv::shell.ui_scale() + bar_height()) + tab_->height()
                     : bar_height();
}

ui::mouse_handler* pp_section::hit_test(ui::point at, ui::point origin, ui::point size)
{
    // Each is asked: that is how a control learns that the pointer has left it.
    ui::mouse_handler* const in_tab = expanded_ ? tab_->hit_test(at, tab_origin(origin), size) : nullptr;
    ui::mouse_handler* const in_box = expand_box_.hit_test(at, origin, size);
    if (in_tab) return in_tab;
    if (in_box) return in_box;
    return bar(origin).contains(at) ? this : nullptr;
}

void pp_section::draw(img::image& target, ui::point origin)
{
    constexpr lib::color background{255, 36, 36, 36};
    img::fill_rect(target, bar(origin), background);
    img::draw_text(translate(title_key_), 0, "panel.default", target, {origin.x, origin.y + bar_height() / 2},
                   ui::colors::text, 1, 1);
    expand_box_.draw(target, origin);
    if (expanded_) tab_->draw(target, tab_origin(origin));
}

void pp_section::click(int mouse_button, ui::point, bool double_click)
{
    if (mouse_button == ui::left_button && double_click) expanded_ = !expanded_;
}
