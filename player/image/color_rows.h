#pragma once

#include "player/image/color.h"
#include "player/image/image.h"
#include "player/image/image_fp.h"

#include <cstddef>

// What loops over a rectangle do to each of its rows. `start` is y * width + x; nothing is cut off here.
namespace img {

// Leaves planes alone whose part of the colour is 0: callers begin with a black image.
void fill_color_planes_row(image_fp& target, std::size_t start, std::size_t count, const color_fp& color);
// Puts the background behind the front, whose alpha stays as it is.
void composite_over_row_fp(image_fp& front, std::size_t front_start, const image_fp& background,
                           std::size_t background_start, std::size_t count);
// Paint a colour where the image is transparent; the image's alpha stays as it is. Colours aren't
// premultiplied.
void fill_behind_row(image& target, std::size_t start, std::size_t count, lib::color color);
void fill_behind_row_fp(image_fp& target, std::size_t start, std::size_t count, const color_fp& color);

} // namespace img
