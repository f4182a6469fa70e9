#pragma once

#include "player/image/image.h"
#include "player/image/image_fp.h"

#include <array>

namespace img {

// Where the colours of a decoded frame are. Grey frames have one plane for all three.
struct frame_layout {
    enum class kind { bytes, halves, packed, packed_swapped };
    kind pixels = kind::bytes;
    // Planes of blue, green and red; -1 when there is no colour at all.
    std::array<int, 3> color{0, 1, 2};
    // The first plane after the colours: alpha, if it has a name.
    int extra = 3;

    bool is_packed() const { return pixels == kind::packed || pixels == kind::packed_swapped; }
};
frame_layout layout_of(const image& source);

// Lays out `out` for the colours of `source` and gives it the attributes and the planes after the colours,
// halves as bytes. The first makes three planes of 8 bits, the second one of packed film codes that have been
// through a 3D table.
void start_display_image(image& out, const image& source);
void start_packed_image(image& out, const image& source);
// A picture of 8 bits for those who need blue, green and red: itself, or `made` when it's grey.
const image& with_three_colors(const image& picture, image& made);
// Makes a float image of the source's size with its attributes and its alpha; colours are still to be
// written.
void start_float_image(image_fp& out, const image& source);

} // namespace img
