/*
 * Turns a point and a length into a rectangle one pixel thick and hands it to fill_rect; the
 * clipped variants intersect it with the clip first.
 */
#include "player/image/ticks.h"

#include "player/image/compositing.h"

namespace img {

// Right and bottom are exclusive. Around x = 10 a width of 5 covers 8 to 12, a width of 4 covers 8
// to 11.
math::rect<int> rect_around_point(math::point2<int> point, int width, int height)
{
    return {point.x - width / 2, point.y - height / 2, point.x + (width + 1) / 2, point.y + (height + 1) / 2};
}

// The top side takes both upper corners, the left side and the bottom one lower corner each, the
// right side none. A frame of 4 by 3 gives 4 + 2 + 3 + 1 = 10 pixels.
std::array<math::rect<int>, 4> sides_of_frame(const math::rect<int>& r)
{
    return {{{r.left, r.top, r.right, r.top + 1},
             {r.left, r.top + 1, r.left + 1, r.bottom},
             {r.left + 1, r.bottom - 1, r.right, r.bottom},
             {r.right - 1, r.top + 1, r.right, r.bottom - 1}}};
}

void draw_horizontal_tick(image& target, math::point2<int> point, int length, lib::color color)
{
    fill_rect(target, rect_around_point(point, length, 1), color);
}

void draw_vertical_tick(image& target, math::point2<int> point, int length, lib::color color)
{
    fill_rect(target, rect_around_point(point, 1, length), color);
}

void draw_horizontal_tick_clipped(image& target, math::point2<int> point, int length, lib::color color,
                                  const math::rect<int>& clip)
{
    fill_rect(target, intersection(clip, rect_around_point(point, length, 1)), color);
}

void draw_vertical_tick_clipped(image& target, math::point2<int> point, int length, lib::color color,
                                const math::rect<int>& clip)
{
    fill_rect(target, intersection(clip, rect_around_point(point, 1, length)), color);
}

} // namespace img
