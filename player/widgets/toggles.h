#pragma once

#include "player/widgets/button.h"

// A picture that shows whether something is on, perhaps with a text beside it that belongs to the button:
// IMAGE_on.tga, IMAGE_off.tga, both also with _over behind, and IMAGE_disabled.tga.
class ui_check_box : public button
{
  public:
    ui_check_box(int x, int y, int width, int height, std::string image, std::function<bool()> enabled,
                 std::function<bool()> get, std::function<void(bool)> set);
    void set_hint(std::string key) { hint_key_ = std::move(key); }
    // dx, dy: from the right edge of the picture and from its middle.
    void set_text(std::string key, int dx, int dy);

    bool is_enabled() override { return enabled_(); }
    void activate() override { set_(!get_()); }
    void draw_state(img::image& target, ui::point at, const math::rect<int>& rect, state shown) override;
    std::u16string hint(ui::point at) override;

  private:
    math::rect<int> box_;
    std::string image_;
    std::string hint_key_ = "panel.checkbox_hint";
    std::string text_key_;
    ui::point text_offset_;
    std::function<bool()> enabled_, get_;
    std::function<void(bool)> set_;
};

// A word that is lit while something is on.
class ui_tab_label : public button
{
  public:
    ui_tab_label(int x, int y, std::string text_key, std::function<bool()> enabled, std::function<bool()> get,
                 std::function<void(bool)> set);

    bool is_enabled() override { return enabled_(); }
    void activate() override { set_(!get_()); }
    void draw_state(img::image& target, ui::point at, const math::rect<int>& rect, state shown) override;

  private:
    std::string text_key_;
    std::function<bool()> enabled_, get_;
    std::function<void(bool)> set_;
};

// A word that only stands there.
class ui_static_text : public ui_object
{
  public:
    ui_static_text(ui::point position, std::string text_key, std::function<bool()> active);

    ui::mouse_handler* hit_test(ui::point, ui::point, ui::point) override { return nullptr; }
    void draw(img::image& target, ui::point origin) override;

  private:
    ui::point position_;
    std::string text_key_;
    std::function<bool()> active_;
};
