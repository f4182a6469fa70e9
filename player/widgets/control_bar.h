#pragma once

#include "player/document/state.h"
#include "player/widgets/button.h"

#include <vector>

// The playback buttons, side by side around the origin. The window has one such bar and full screen another,
// with pictures of its own.

class control_button final : public button
{
  public:
    struct look {
        std::string hint_key;
        std::function<std::string()> image;
        std::function<bool()> active; // it looks pressed
        std::string prefix;           // before the names of all its pictures
    };
    control_button(ui::point position, ui::point size, look shown, std::function<void()> action);

    bool is_enabled() override { return true; }
    void activate() override { action_(); }
    void draw_state(img::image& target, ui::point at, const math::rect<int>& rect, state shown) override;
    std::u16string hint(ui::point at) override;

  private:
    look look_;
    std::function<void()> action_;
};

// Lengths are pixels at 96 dpi.
class control_area : public ui_object
{
  public:
    control_area(jiv::state& document, int y, int step, ui::point size, const std::string& prefix = "");

    ui::mouse_handler* hit_test(ui::point at, ui::point origin, ui::point size) override;
    void draw(img::image& target, ui::point origin) override;

  protected:
    std::vector<control_button> buttons_;
};

// It has one more button, which leaves full screen, at the right edge.
class control_area_fs final : public control_area
{
  public:
    control_area_fs(jiv::state& document, int y, int step, ui::point size);

    ui::mouse_handler* hit_test(ui::point at, ui::point origin, ui::point size) override;
    void draw(img::image& target, ui::point origin) override;

  private:
    void place_exit(int width);
};
