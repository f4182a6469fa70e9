#pragma once

#include "player/document/state.h"
#include "player/widgets/button.h"

#include <memory>
#include <vector>

// The small buttons on both sides of the playback buttons. On the left stand comparison, new layers, saving,
// stereo and channels, on the right what concerns the view, memory and the panels.

class option_button final : public button
{
  public:
    // All but the first two may be left out.
    struct entry {
        std::string image;
        std::string hint_key;
        std::string left_command; // while there is no such command, the button is disabled
        std::function<void()> left_click;
        std::function<void()> right_click;
        std::function<bool()> active;                                   // it looks pressed
        std::function<std::string()> image_form;                        // behind the image's name
        std::function<std::u16string(const std::u16string& text)> hint; // fills in the hint's text
    };
    option_button(ui::point position, ui::point size, entry what);

    bool is_separator() const;
    // Disabled, it has a picture of its own, and still its hint.
    void set_enabled(bool enabled) { enabled_ = enabled; }

    bool is_enabled() override { return enabled_; }
    void activate() override;
    void right_click() override;
    void draw_state(img::image& target, ui::point at, const math::rect<int>& rect, state shown) override;
    std::u16string hint(ui::point at) override;

  private:
    entry entry_;
    bool enabled_;
};

class option_area final : public ui_object
{
  public:
    static constexpr int preload_button = 20;

    option_area(jiv::state& document, int y); // of the buttons' middle, in pixels at 96 dpi

    void rebuild(); // for another workspace
    // By its place in the bar, separators counted. There may be no such button.
    void show_button(int index, bool enabled);

    ui::mouse_handler* hit_test(ui::point at, ui::point origin, ui::point size) override;
    void draw(img::image& target, ui::point origin) override;

  private:
    int add(int x, std::vector<option_button::entry> table); // returns where the next one would stand
    void note_left_places();
    void place_left_buttons(int width);
    void place_last_button(int width);

    jiv::state& document_;
    int y_;
    int last_button_minimum_x_ = 0;
    struct left_place {
        int x;             // with room for everything
        double separators; // to its left
    };
    std::vector<left_place> left_;
    std::vector<std::shared_ptr<option_button>> buttons_; // shared with drags: a click may rebuild the bar
};
