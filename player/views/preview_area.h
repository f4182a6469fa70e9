#pragma once

#include "player/document/state.h"
#include "player/views/layer_handles.h"
#include "player/views/preview_picture.h"
#include "player/widgets/ui_object.h"

#include <memory>
#include <vector>

// The values of the pixel under the pointer, left of the middle of the info bar. Whoever knows the pointer
// sets it; preview_area::color_at() has the values.
inline void (*draw_pixel_readout)(img::image& window, ui::point bottom_centre) = nullptr;

// The view of the composition above the timeline, with its info bar. Its mouse is in preview_mouse.cpp.
class preview_area : public ui_object, public ui::mouse_handler
{
  public:
    explicit preview_area(jiv::state& document);
    preview_area(const preview_area&) = delete;
    preview_area& operator=(const preview_area&) = delete;

    ui::mouse_handler* hit_test(ui::point at, ui::point origin, ui::point size) override;
    ui::press press_kind(int button, ui::point at, bool double_click) override;
    std::shared_ptr<ui::drag_handler> start_drag(int button, ui::point at) override;
    void click(int button, ui::point at, bool double_click) override;
    void wheel(ui::point at, int delta, int orientation) override;
    ui::cursor cursor(ui::point at) override;
    std::u16string hint(ui::point) override { return {}; }

    // Fills the window's image but for the column of the property panel. Where memory runs out, the last
    // picture stays.
    void draw(img::image& window, ui::point origin) override;
    // The patterns of stereo views are bound to the screen.
    void set_position_on_screen(ui::point at) { parity_ = {at.x & 1, at.y & 1}; }

    bool is_waiting() const { return picture_.is_waiting(); }

    // A pixel as last drawn, without what lies over the composition: linear, not clamped.
    img::color_fp color_at(ui::point at) { return picture_.color_at(document_, at); }

    jiv::state& document() const { return document_; }

    // Points of the window, as it was last tested for what is under the mouse.
    ui::point centre() const { return {origin_.x, origin_.y / 2}; }
    ui::point layer_center(const track_info& layer) const;
    bool point_on_selected_layer(ui::point at) const;
    int layer_at_point(ui::point at) const; // the layer count when there is none

    void zoom_by_steps(int steps);
    // After the zoom has changed: what was at this point with that pan and zoom is there again.
    void zoom_about_point(ui::point at, jiv::state::point_fp pan, double zoom);

    // Set while something is being dragged.
    bool panning = false;
    bool layer_editing = false;

    // They are drawn with the lower middle of the preview as their origin.
    std::vector<std::shared_ptr<ui_object>> infospots;
    std::shared_ptr<ui_object> mask_edit;
    std::shared_ptr<ui_object> fullscreen_button; // this one from where full_screen_button_place() says
    static ui::point full_screen_button_place(ui::point bottom_centre);
    bool shows_full_screen_button(ui::point bottom_centre) const;

  private:
    void draw_all(img::image& window);
    void draw_info_bar(img::image& window, int width);
    std::shared_ptr<ui::drag_handler> move_layers(int button, ui::point at);
    bool layer_is_under(ui::point at, const track_info& layer, int least) const;

    jiv::state& document_;
    layer_handles handles_{*this};
    views::preview_picture picture_;
    ui::point origin_; // the lower middle
    ui::point parity_;
    bool compared_ = false; // when it was last drawn
    bool failed_ = false;
};

// Steps of 120, to the right like downwards.
inline int wheel_steps(int delta, int orientation)
{
    return (orientation == ui::vertical_wheel ? delta : -delta) / 120;
}

ui::cursor cursor_of_wipe_bar(jiv::state::bar_hit bar);
