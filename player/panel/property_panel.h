#pragma once

#include "player/panel/pp_group.h"

#include <deque>
#include <map>
#include <string>

// A tab under a bar with its title, which opens and closes it.
class pp_section final : public ui_object, public ui::quiet_mouse_handler
{
  public:
    pp_section(std::string name, std::string title_key, std::shared_ptr<pp_group> tab);
    pp_section(const pp_section&) = delete; // its box calls back
    pp_section& operator=(const pp_section&) = delete;

    const std::string& name() const { return name_; }
    bool expanded() const { return expanded_; }
    void set_expanded(bool expanded) { expanded_ = expanded; }
    int height() const;

    // The origin is the middle of its upper edge.
    ui::mouse_handler* hit_test(ui::point at, ui::point origin, ui::point size) override;
    void draw(img::image& target, ui::point origin) override;
    void click(int mouse_button, ui::point at, bool double_click) override;

  private:
    std::string name_, title_key_;
    std::shared_ptr<pp_group> tab_;
    bool expanded_ = true;
    ui_check_box expand_box_;
};

// The column at the right edge of the window with all that can be set of the selected layer, and of the
// brush. It scrolls by drags of its background, by the thumb at the edge and by the wheel over that.
class property_panel final : public ui_object, public ui::quiet_mouse_handler
{
  public:
    explicit property_panel(jiv::state& document) : document_(document) {}

    void build_sections(); // once, after the texts are loaded

    // By the sections' names: whether they are open. Unknown names are ignored, and missing ones change
    // nothing.
    void section_states(std::map<std::string, bool>& states) const;
    void apply_section_states(const std::map<std::string, bool>& states);

    // The size is that of the window above the timeline.
    ui::mouse_handler* hit_test(ui::point at, ui::point origin, ui::point size) override;
    void draw(img::image& target, ui::point origin) override;

    ui::press press_kind(int mouse_button, ui::point at, bool double_click) override;
    std::shared_ptr<ui::drag_handler> start_drag(int mouse_button, ui::point at) override;
    void wheel(ui::point at, int delta, int orientation) override;
    ui::cursor cursor(ui::point at) override;

    int content_height() const;
    int visible_height() const;
    int scroll() const { return scroll_; }
    void set_scroll(int pixels); // as far as there is something to see
    math::rect<int> thumb() const;

  private:
    void lay_out(ui::point size);
    bool in_scroll_strip(ui::point at) const;
    template <class Visit>
    void visit_sections(Visit visit);

    jiv::state& document_;
    std::deque<pp_section> sections_;
    int scroll_ = 0;
    ui::point size_;
};
