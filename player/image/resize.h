#pragma once

#include "player/image/image.h"

#include <array>
#include <cstddef>
#include <cstdint>

// Resizing of 8-bit images with a Lanczos filter of three pixels to each side. Everything is in integers, so
// the same picture comes out everywhere. Sides may have up to 32767 pixels.
namespace img {

// All three leave images of other depths alone, and drop the row spans, which fit no more. The origin stays.
void resize_image(image& target, int width, int height);
void resize_image_width(image& target, int width);
void resize_image_height(image& target, int height);

// One line of bytes; the second form for lines whose values lie `step` bytes apart.
void resample_row_lanczos(const std::uint8_t* from, int length, std::uint8_t* to, int new_length);
template <class Byte>
struct strided_line {
    Byte* first = nullptr;
    std::ptrdiff_t step = 1;
};
void resample_column_lanczos(strided_line<const std::uint8_t> from, int length, strided_line<std::uint8_t> to,
                             int new_length);

// Weights by distance in 1/256 of a pixel; 256 at the centre, 0 from the third pixel on.
const std::array<std::int32_t, 1024>& lanczos_table();

} // namespace img
