#pragma once

#include "player/document/state.h"
#include "player/views/preview_picture.h"
#include "player/widgets/ui_object.h"

#include <memory>
#include <vector>

// The values of the pixel under the pointer, left of the middle of the info bar. Whoever knows the pointer
// sets it; preview_area::color_at() has the values.
inline void (*draw_pixel_readout)(img::image& window, ui::point bottom_centre) = nullptr;

// The view of the composition above the timeline, with its info bar.
class preview_area : public ui_object
{
  public:
    explicit preview_area(jiv::state& document) : document_(document) {}

    ui::mouse_handler* hit_test(ui::point at, ui::point origin, ui::point size) override;

    // Fills the window's image but for the column of the property panel. Where memory runs out, the last
    // picture stays.
    void draw(img::image& window, ui::point origin) override;
    // The patterns of stereo views are bound to the screen: this is where the window stands on it.
    void set_window_position(ui::point at) { parity_ = {at.x & 1, at.y & 1}; }

    bool is_waiting() const { return picture_.is_waiting(); }

    // A pixel as last drawn, without what lies over the composition: linear, not clamped.
    img::color_fp color_at(ui::point at) { return picture_.color_at(document_, at); }

    // Set while something is being dragged.
    bool panning = false;
    bool layer_editing = false;

    // They are drawn with the lower middle of the preview as their origin.
    std::vector<std::shared_ptr<ui_object>> infospots;
    std::shared_ptr<ui_object> mask_edit;
    std::shared_ptr<ui_object> fullscreen_button; // this one from where full_screen_button_place() says
    static ui::point full_screen_button_place(ui::point bottom_centre);

  private:
    void draw_all(img::image& window);
    void draw_info_bar(img::image& window, int width);

    jiv::state& document_;
    views::preview_picture picture_;
    ui::point parity_;
    bool compared_ = false; // when it was last drawn
    bool failed_ = false;
};
