#pragma once

#include "player/base/geometry.h"
#include "player/image/color.h"
#include "player/image/image.h"
#include "player/image/image_fp.h"

// Drawing on 8-bit images, with which the player paints its own window. Everything is cut to the target and
// to the clip rectangle, if there is one; images of other depths are left alone.
namespace img {

// The colour's alpha decides how much it covers.
void fill_rect(image& target, const math::rect<int>& area, lib::color color);
// Darkens: blue, green and red are multiplied by the colour's. Its alpha isn't used.
void multiply_rect(image& target, const math::rect<int>& area, lib::color color);

// A source's origin comes to lie on `position`. Colours of sources with alpha are premultiplied. A grey
// source without alpha lights up a colour image: 0 leaves it, 255 gives white.
void composite_image(image& target, const image& source, math::point2<int> position,
                     const math::rect<int>* clip = nullptr);
void composite_image_with_opacity(image& target, const image& source, math::point2<int> position, int opacity,
                                  const math::rect<int>* clip = nullptr);
// Paints the colour wherever the given plane of `coverage` isn't 0.
void composite_mask_in_color(image& target, const image& coverage, math::point2<int> position,
                             lib::color color, int plane, const math::rect<int>* clip = nullptr);
// Takes away what lies under a tip, colour and alpha alike.
void erase_with_brush_tip(image& canvas, const image& tip, math::point2<int> point,
                          const math::rect<int>* clip = nullptr);

// Fills a part of one row; `start` is y * width + x. Nothing is cut off here.
void fill_row_fp(const color_fp& color, image_fp& target, std::size_t start, std::size_t count);

} // namespace img
