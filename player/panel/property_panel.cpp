#include "player/panel/property_panel.h"

#include "player/document/shell_services.h"
#include "player/image/compositing.h"
#include "player/panel/tabs.h"

#include <algorithm>

namespace {

class pp_drag_handler final : public ui::drag_handler
{
  public:
    pp_drag_handler(property_panel& panel, bool by_thumb) : panel_(panel), by_thumb_(by_thumb) {}

    // A press beside the thumb brings it there.
    void begin(ui::point at) override
    {
        from_ = at;
        start_ = panel_.scroll();
        const auto [top, bottom] = std::pair{panel_.thumb().top, panel_.thumb().bottom};
        const double gap = 8 * jiv::shell.ui_scale();
        if (by_thumb_ && at.y < top) move_by(math::truncated(at.y - top - gap));
        if (by_thumb_ && at.y >= bottom) move_by(math::truncated(gap + (at.y - bottom)));
        start_ = panel_.scroll();
    }
    void move(ui::point at) override { move_by(at.y - from_.y); }
    void end(ui::point) override {}
    void cancel() override { panel_.set_scroll(start_); }
    ui::cursor cursor(ui::point) override { return by_thumb_ ? ui::cursor::arrow : ui::cursor::closed_hand; }
    void draw(ui::point, img::image&) override {}

  private:
    void move_by(int pixels)
    {
        const int room = panel_.visible_height();
        panel_.set_scroll(!by_thumb_ ? start_ - pixels
                          : room > 0 ? start_ + pixels * panel_.content_height() / room
                                     : start_);
    }

    property_panel& panel_;
    bool by_thumb_;
    int start_ = 0;
    ui::point from_;
};

} // namespace

void property_panel::build_sections()
{
    const auto add = [this](const char* name, std::shared_ptr<pp_group> tab) {
        sections_.emplace_back(name, std::string("panel.tab_") + name, std::move(tab));
    };
    add("layer", std::make_shared<pp_tab_layer>(document_));
    add("source", std::make_shared<pp_tab_source>(document_));
    add("color_mapping", std::make_shared<pp_tab_color_mapping>(document_));
    add("color", std::make_shared<pp_tab_color>(document_));
    add("transform", std::make_shared<pp_tab_placement>(document_));
    add("blending", std::make_shared<pp_tab_blending>(document_));
    add("color_key", std::make_shared<pp_tab_color_key>(document_));
    add("alpha_replacement", std::make_shared<pp_tab_alpha_replacement>(document_));
    add("brush", std::make_shared<pp_tab_brush>(document_));
    add("text", std::make_shared<pp_tab_text>(document_));
}

void property_panel::section_states(std::map<std::string, bool>& states) const
{
    states.clear();
    for (const pp_section& section : sections_)
        states[section.name()] = section.expanded();
}

void property_panel::apply_section_states(const std::map<std::string, bool>& states)
{
    for (pp_section& section : sections_)
        if (const auto found = states.find(section.name()); found != states.end())
            section.set_expanded(found->second);
}

int property_panel::content_height() const
{
    const double gap = 4 * jiv::shell.ui_scale();
    int height = 0;
    for (const pp_section& section : sections_)
        height = math::truncated(height + section.height() + gap);
    return height == 0 ? 0 : math::truncated(height - gap);
}

int property_panel::visible_height() const
{
    return math::truncated(size_.y - 12 * jiv::shell.ui_scale());
}

void property_panel::set_scroll(int pixels)
{
    scroll_ = std::max(0, std::min(pixels, content_height() - visible_height()));
}

// Sections open and close, and the window changes its size.
void property_panel::lay_out(ui::point size)
{
    size_ = size;
    set_scroll(scroll_);
}

bool property_panel::in_scroll_strip(ui::point at) const
{
    return at.x >= size_.x - 18 * jiv::shell.ui_scale();
}

math::rect<int> property_panel::thumb() const
{
    const double s = jiv::shell.ui_scale();
    const int content = content_height(), room = visible_height();
    if (content == 0) return {};
    const int top = math::truncated(room * scroll_ / content + 8 * s);
    return {math::truncated(size_.x - 18 * s), top, math::truncated(size_.x - 8 * s),
            top + room * room / content};
}

template <class Visit>
void property_panel::visit_sections(Visit visit)
{
    const double s = jiv::shell.ui_scale();
    const int x = math::truncated(size_.x - 207 * s + 207 * s * 0.5 - 8 * s);
    int y = math::truncated(8 * s - scroll_);
    for (pp_section& section : sections_) {
        visit(section, ui::point{x, y});
        y = math::truncated(y + section.height() + 4 * s);
    }
}

ui::mouse_handler* property_panel::hit_test(ui::point at, ui::point, ui::point size)
{
    lay_out(size);
    const bool inside =
        math::rect<int>{math::truncated(size.x - 207 * jiv::shell.ui_scale()), 0, size.x, size.y}.contains(
            at);
    // Controls hear that the pointer has left, also where it has gone to the timeline above some of them.
    constexpr ui::point nowhere{-10000, -10000};
    ui::mouse_handler* hit = inside ? this : nullptr;
    visit_sections([&](pp_section& section, ui::point origin) {
        if (ui::mouse_handler* const handler = section.hit_test(inside ? at : nowhere, origin, size))
            hit = handler;
    });
    return hit;
}

void property_panel::draw(img::image& target, ui::point)
{
    if (!document_.pp_visible()) return;
    constexpr lib::color thumb_color{255, 136, 136, 136};
    lay_out({target.width, target.height});
    img::fill_rect(target, thumb(), thumb_color);
    visit_sections([&](pp_section& section, ui::point origin) {
        if (origin.y < size_.y && origin.y + section.height() > 0) section.draw(target, origin);
    });
}

ui::press property_panel::press_kind(int mouse_button, ui::point at, bool double_click)
{
    const bool drags =
        mouse_button == ui::left_button || (mouse_button == ui::middle_button && !in_scroll_strip(at));
    return drags && !double_click ? ui::press::drag : ui::press::click;
}

std::shared_ptr<ui::drag_handler> property_panel::start_drag(int, ui::point at)
{
    return std::make_shared<pp_drag_handler>(*this, in_scroll_strip(at));
}

void property_panel::wheel(ui::point at, int delta, int orientation)
{
    if (orientation == ui::vertical_wheel && in_scroll_strip(at)) set_scroll(scroll_ - delta);
}

ui::cursor property_panel::cursor(ui::point at)
{
    return in_scroll_strip(at) ? ui::cursor::arrow : ui::cursor::open_hand;
}
