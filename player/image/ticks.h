#pragma once

#include "player/base/geometry.h"
#include "player/image/color.h"
#include "player/image/image.h"

#include <array>

// The marks of rulers, cursors and grids: one pixel wide, centred on a point. An even length has its extra
// pixel before the point.
namespace img {

math::rect<int> rect_around_point(math::point2<int> point, int width, int height);
// What a frame of one pixel inside the rectangle consists of; the parts don't overlap.
std::array<math::rect<int>, 4> sides_of_frame(const math::rect<int>& r);

void draw_horizontal_tick(image& target, math::point2<int> point, int length, lib::color color);
void draw_vertical_tick(image& target, math::point2<int> point, int length, lib::color color);
void draw_horizontal_tick_clipped(image& target, math::point2<int> point, int length, lib::color color,
                                  const math::rect<int>& clip);
void draw_vertical_tick_clipped(image& target, math::point2<int> point, int length, lib::color color,
                                const math::rect<int>& clip);

} // namespace img
