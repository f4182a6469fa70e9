#pragma once

#include "player/widgets/handlers.h"

// In the info bar, where there is room left of its middle: the place of the pixel under the pointer and its
// values in linear light. For the hook draw_pixel_readout.
void draw_pixel_values(img::image& window, ui::point bottom_centre);
