#pragma once

#include "player/document/state.h"
#include "player/views/rectangles.h"

#include <functional>
#include <string>

// What the preview shows on top of the composition. All of it goes into the window's image, whose height is
// the preview's; `width` is that of the preview.
namespace views {

void draw_background_grid(img::image& window, int width, const jiv::state& document);
void draw_mask(img::image& window, int width, const jiv::state& document);
// The frame, the handles and the name of a layer that is being edited.
void draw_layer_selection(img::image& window, int width, const jiv::state& document, const track_info& layer);
// Where the composition's middle is while it's panned.
void draw_origin_marker(img::image& window, int width, const jiv::state& document);
// The bars between compared layers. The document keeps their places, for the mouse.
void draw_wipe_bars(img::image& window, int width, jiv::state& document);

// A read-out of the info bar, `x` from the middle of the preview.
struct info_text {
    int x = 0;
    int width = 0;
    bool right_aligned = false;
    std::string icon; // of the skin
    std::u16string text;
    lib::color color;
};
void draw_info_text(img::image& window, point bottom_centre, const info_text& spot);
int info_text_indent(); // of a text that isn't right-aligned, for the icon
// What is being typed into the info bar.
void draw_typed_text(img::image& window, point bottom_left, const std::u16string& text);

} // namespace views
