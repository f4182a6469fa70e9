#pragma once

#include "player/widgets/ui_object.h"

#include <functional>
#include <memory>
#include <string>

// Something to click: a press and a release inside of it activate it once. Lengths are pixels and don't grow
// with the interface's scale; whoever makes a button scales them.
class button : public ui_object,
               public ui::quiet_mouse_handler,
               public ui::drag_handler,
               public std::enable_shared_from_this<button>
{
  public:
    enum state { normal, hovered, held, disabled };

    // The rectangle that reacts is relative to the position, and that to the origin of the area.
    button(ui::point position, const math::rect<int>& rect) : position_(position), rect_(rect) {}

    ui::point position() const { return position_; }
    void set_position(ui::point position) { position_ = position; }
    const math::rect<int>& rect() const { return rect_; }
    void set_rect(const math::rect<int>& rect) { rect_ = rect; }

    virtual bool is_enabled() = 0;
    virtual void activate() = 0;
    virtual void right_click() {}
    virtual void draw_state(img::image& target, ui::point at, const math::rect<int>& rect, state shown) = 0;

    ui::mouse_handler* hit_test(ui::point at, ui::point origin, ui::point size) override;
    void draw(img::image& target, ui::point origin) override;

    ui::press press_kind(int mouse_button, ui::point at, bool double_click) override;
    // A button that a shared pointer owns lives as long as its drag, even when activating it removes it.
    std::shared_ptr<ui::drag_handler> start_drag(int mouse_button, ui::point at) override;
    void click(int mouse_button, ui::point at, bool double_click) override;
    ui::cursor cursor(ui::point) override { return ui::cursor::arrow; }

    void begin(ui::point at) override;
    void move(ui::point at) override;
    void end(ui::point at) override;
    void cancel() override;
    void draw(ui::point, img::image&) override {}

  private:
    bool contains(ui::point at) const;

    ui::point position_;
    math::rect<int> rect_;
    ui::point last_origin_;
    bool pressed_ = false; // and the pointer is inside
    bool hover_ = false;
};

// A button with a picture: IMAGE.tga, IMAGE_over.tga, IMAGE_pressed.tga and IMAGE_disabled.tga.
class ui_button : public button
{
  public:
    // Centred on x, y.
    ui_button(int x, int y, int width, int height, std::string image, std::string hint_key,
              std::function<bool()> enabled, std::function<void()> action);

    bool is_enabled() override { return enabled_(); }
    void activate() override { action_(); }
    void draw_state(img::image& target, ui::point at, const math::rect<int>& rect, state shown) override;
    std::u16string hint(ui::point at) override;

  private:
    std::string image_;
    std::string hint_key_;
    std::function<bool()> enabled_;
    std::function<void()> action_;
};

// A small arrow to the next or the previous of something. It reacts on 11 x 11 pixels at every scale.
class ui_np_button : public ui_button
{
  public:
    ui_np_button(int x, int y, bool next, std::function<bool()> enabled, std::function<void()> action);
};
