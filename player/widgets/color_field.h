#pragma once

#include "player/widgets/field.h"

// A colour as its red, green and blue numbers, which can be typed. Drags make it lighter or darker.
class ui_color_field : public ui_field
{
  public:
    ui_color_field(ui::point position, std::function<bool()> enabled, std::function<lib::color()> get,
                   std::function<void(const lib::color&)> set);
    void set_default_color(lib::color color) { default_ = color; } // that a reset sets

    ui::press press_kind(int mouse_button, ui::point at, bool double_click) override;
    std::shared_ptr<ui::drag_handler> start_drag(int mouse_button, ui::point at) override;
    std::u16string hint(ui::point at) override;

  protected:
    bool can_append(const std::u16string& typed, char16_t c) const override;
    void take(const std::u16string& typed) override;
    popup_menu menu() override;
    void double_clicked() override;
    void draw_value(img::image& target, ui::point centre, const math::rect<int>& box) override;

  private:
    void set_channels(lib::color color);

    std::function<lib::color()> get_;
    std::function<void(const lib::color&)> set_;
    lib::color default_;
};

// A swatch that lets its user choose a colour in the system's dialog.
class ui_color_spot : public ui_object, public ui::quiet_mouse_handler
{
  public:
    ui_color_spot(ui::point position, std::function<bool()> enabled, std::function<lib::color()> get,
                  std::function<void(const lib::color&)> set);

    ui::mouse_handler* hit_test(ui::point at, ui::point origin, ui::point size) override;
    void draw(img::image& target, ui::point origin) override;
    void click(int mouse_button, ui::point at, bool double_click) override;
    std::u16string hint(ui::point at) override;

  private:
    math::rect<int> box(ui::point origin) const;

    ui::point position_;
    std::function<bool()> enabled_;
    std::function<lib::color()> get_;
    std::function<void(const lib::color&)> set_;
};
