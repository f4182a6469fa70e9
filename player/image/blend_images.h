#pragma once

#include "player/base/geometry.h"
#include "player/image/blend_types.h"
#include "player/image/image_fp.h"

namespace img {

// Composites a layer onto the composition: the source's origin comes to lie on `position`. Nothing is clamped
// but the colours of masks. Only `normal` changes the target's alpha; a source without alpha is opaque.
void blend_images(image_fp& target, const image_fp& source, math::point2<int> position, alpha_type alpha,
                  blend_type blend, float opacity = 1, const math::rect<int>* clip = nullptr);

} // namespace img
