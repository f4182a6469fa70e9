#pragma once

#include "player/image/color.h"
#include "player/widgets/ui_object.h"

#include <functional>

// Two controls for what a correction adds to a colour: the wheel moves the channels against each other, which
// gives a tint, and the scale moves them together.

// Drags move the tint with the pointer, a double click puts it there.
class ui_color_wheel : public ui_object, public ui::quiet_mouse_handler
{
  public:
    ui_color_wheel(ui::point position, std::function<bool()> enabled, std::function<img::color_fp()> get,
                   std::function<void(const img::color_fp&)> set);

    ui::mouse_handler* hit_test(ui::point at, ui::point origin, ui::point size) override;
    void draw(img::image& target, ui::point origin) override;
    ui::press press_kind(int mouse_button, ui::point at, bool double_click) override;
    std::shared_ptr<ui::drag_handler> start_drag(int mouse_button, ui::point at) override;
    void click(int mouse_button, ui::point at, bool double_click) override;
    std::u16string hint(ui::point at) override;

  private:
    ui::point position_;
    ui::point centre_; // of the last test
    std::function<bool()> enabled_;
    std::function<img::color_fp()> get_;
    std::function<void(const img::color_fp&)> set_;
};

// Drags and the wheel change the strength: the mean of the channels.
class ui_color_scale : public ui_object, public ui::quiet_mouse_handler
{
  public:
    ui_color_scale(ui::point position, std::function<bool()> enabled, std::function<img::color_fp()> get,
                   std::function<void(const img::color_fp&)> set);

    ui::mouse_handler* hit_test(ui::point at, ui::point origin, ui::point size) override;
    void draw(img::image& target, ui::point origin) override;
    ui::press press_kind(int mouse_button, ui::point at, bool double_click) override;
    std::shared_ptr<ui::drag_handler> start_drag(int mouse_button, ui::point at) override;
    void click(int mouse_button, ui::point at, bool double_click) override;
    void wheel(ui::point at, int delta, int orientation) override;
    std::u16string hint(ui::point at) override;

  private:
    ui::point position_;
    std::function<bool()> enabled_;
    std::function<img::color_fp()> get_;
    std::function<void(const img::color_fp&)> set_;
};
