#pragma once

#include "player/image/image.h"
#include "player/image/image_fp.h"
#include "player/image/transfer.h"

namespace img {

// Between 8 bits and floats, without a transfer: colour is sRGB-encoded in bytes and linear in floats.
void image_to_image_fp(image_fp& out, const image& source);
// Makes a "BGR" or "BGRA" image. `half_index` set quantises by way of half floats, which is more precise for
// dark values than the alternative; saving uses it.
void image_fp_to_image(const image_fp& source, image& out, bool half_index);
// Writes into the planes that an 8-bit image already has, from the left end of row `top` on; what doesn't fit
// is cut off.
void image_fp_to_image_planes(const image_fp& source, image& out, bool half_index, int top = 0);

// A decoded frame of any kind through a layer's transfer: to 8 bits for display, or to linear floats.
// `srgb_saturation` lets hue and saturation work on sRGB-encoded values.
void transfer_image(image& out, const image& source, const transfer& tf);
void image_to_image_fp_via_transfer(image_fp& out, const image& source, const transfer& tf,
                                    bool srgb_saturation);
// The same in place; an image of another kind becomes an 8-bit one.
void apply_transfer_in_place(image& target, const transfer& tf);
void apply_transfer_fp(image_fp& target, const transfer& tf, bool srgb_saturation);

// True when transfer_image would give back the same image.
bool transfer_is_neutral(const image& source, const transfer& tf);

} // namespace img
