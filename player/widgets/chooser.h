#pragma once

#include "player/document/popup_menu.h"
#include "player/widgets/button.h"

#include <map>

// Shows one of several values, each a number with a text. Two arrows and the wheel go through them and
// around, a right click shows them all. Whoever derives from it says which there are.
class ui_basic_chooser : public ui_object, public ui::quiet_mouse_handler
{
  public:
    // Centred on x, y; lengths are pixels.
    ui_basic_chooser(int x, int y, int width, int height, std::function<bool()> enabled,
                     std::function<int()> get, std::function<void(int)> set);
    // The arrows call back.
    ui_basic_chooser(const ui_basic_chooser&) = delete;
    ui_basic_chooser& operator=(const ui_basic_chooser&) = delete;

    void set_hint(std::string key) { hint_key_ = std::move(key); }
    void set_meaning(std::string key) { meaning_key_ = std::move(key); } // a text above the hint
    void set_context_menu_fn(std::function<void()> show) { context_menu_ = std::move(show); } // not its own
    void set_read_only_fn(std::function<bool()> read_only) { read_only_ = std::move(read_only); }

    virtual int count() = 0;
    virtual int first() = 0;
    virtual int next(int value) = 0; // the first after the last
    virtual int previous(int value) = 0;
    virtual std::u16string text(int value) = 0;

    bool arrows_enabled();
    void select_previous();
    void select_next();
    void fill_menu(popup_menu& menu);

    ui::mouse_handler* hit_test(ui::point at, ui::point origin, ui::point size) override;
    void draw(img::image& target, ui::point origin) override;
    void click(int mouse_button, ui::point at, bool double_click) override;
    void wheel(ui::point at, int delta, int orientation) override;
    std::u16string hint(ui::point at) override;

  private:
    math::rect<int> box(ui::point origin) const;

    ui::point position_;
    int width_, height_;
    std::string meaning_key_, hint_key_ = "panel.chooser_hint";
    std::function<bool()> enabled_;
    std::function<int()> get_;
    std::function<void(int)> set_;
    std::function<void()> context_menu_;
    std::function<bool()> read_only_ = [] { return false; };
    ui_np_button previous_arrow_, next_arrow_;
};

// A chooser of given values.
//
//   auto depth = std::make_shared<ui_chooser>(100, 20, 140, 21, enabled, get, set);
//   depth->set_item(8, "depth_8");
//   depth->set_item(16, "depth_16");
class ui_chooser : public ui_basic_chooser
{
  public:
    using ui_basic_chooser::ui_basic_chooser;
    void set_item(int value, std::string text_key) { items_[value] = std::move(text_key); }

    int count() override { return static_cast<int>(items_.size()); }
    int first() override;
    int next(int value) override;
    int previous(int value) override;
    std::u16string text(int value) override;

  private:
    std::map<int, std::string> items_;
};
