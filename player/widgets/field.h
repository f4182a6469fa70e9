#pragma once

#include "player/document/popup_menu.h"
#include "player/widgets/ui_colors.h"
#include "player/widgets/ui_object.h"

#include <functional>
#include <memory>
#include <string>

// A box with a value, which can be typed after a double click: Return takes it, Escape and a press anywhere
// drop it. Otherwise a field holds no value of its own. A shared pointer has to own it, for the focus refers
// to it.
class ui_field : public ui_object,
                 public ui_focus_handler,
                 public ui::quiet_mouse_handler,
                 public std::enable_shared_from_this<ui_field>
{
  public:
    // While it's false, the field is neither drawn nor hit.
    void set_visible_fn(std::function<bool()> visible) { visible_ = std::move(visible); }
    // While it's true, the value can be copied, but not changed.
    void set_read_only_fn(std::function<bool()> read_only) { read_only_ = std::move(read_only); }
    void set_context_menu_fn(std::function<void()> show) { context_menu_ = std::move(show); } // not its own
    void set_width(int pixels) { width_ = pixels; }

    bool is_visible() const { return visible_(); }
    bool is_enabled() const { return enabled_(); }
    bool is_read_only() const { return read_only_(); }

    ui::mouse_handler* hit_test(ui::point at, ui::point origin, ui::point size) override;
    void draw(img::image& target, ui::point origin) override;
    void click(int mouse_button, ui::point at, bool double_click) override;

    void begin() override;
    void type_char(char16_t c) override;
    void commit() override;
    void cancel() override;

  protected:
    // Centred on the position. The width grows with the interface's scale.
    ui_field(ui::point position, std::function<bool()> enabled, int width, lib::color typing_color);

    virtual bool can_append(const std::u16string& typed, char16_t c) const = 0;
    virtual void take(const std::u16string& typed) = 0;
    virtual popup_menu menu() = 0;
    virtual void double_clicked() = 0;
    virtual std::u16string shown_while_typing(const std::u16string& typed) const { return typed; }
    virtual void draw_value(img::image& target, ui::point centre, const math::rect<int>& box) = 0;
    void start_typing();
    // At the lower edge; a share of 0 is its left end, 1 and more its right one.
    void draw_mark(img::image& target, const math::rect<int>& box, double share, lib::color color) const;

    ui::point centre(ui::point origin) const { return {origin.x + position_.x, origin.y + position_.y}; }
    int width() const { return width_; }

  private:
    ui::point position_;
    std::function<bool()> enabled_;
    std::function<bool()> visible_ = [] { return true; };
    std::function<bool()> read_only_ = [] { return false; };
    std::function<void()> context_menu_;
    int width_, height_;
    lib::color typing_color_;
    bool typing_ = false;
    std::u16string typed_;
};
