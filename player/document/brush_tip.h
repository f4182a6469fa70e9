#pragma once

#include "player/image/image.h"

namespace jiv {

// Points are hit to a quarter of a pixel: phase 2, 0 lies half a pixel to the right.
inline constexpr int brush_phases = 4;

// What a round brush covers, on the plane "L", around the image's origin; softness is in percent. A tip that
// has the right size already stays as it is.
void build_brush_tip(img::image& tip, int size, int softness, int phase_x, int phase_y);

} // namespace jiv
