#pragma once

#include "player/base/geometry.h"
#include "player/image/blend_types.h"
#include "player/image/image_fp.h"

#include <array>
#include <cstddef>

namespace img {

// Composites a layer onto the composition: the source's origin comes to lie on `position`. Nothing is clamped
// but the colours of masks. Only `normal` changes the target's alpha; a source without alpha is opaque.
void blend_images(image_fp& target, const image_fp& source, math::point2<int> position, alpha_type alpha,
                  blend_type blend, float opacity = 1, const math::rect<int>* clip = nullptr);

// The same for runs of pixels, given by where each plane's values begin; no alpha is null.
class row_blender
{
  public:
    row_blender(alpha_type alpha, blend_type blend, float opacity, bool source_has_alpha);

    void operator()(const std::array<const float*, 4>& source, const std::array<float*, 4>& target,
                    std::size_t count) const;
    // True when nothing of the target is left.
    bool replaces() const { return replaces_; }

  private:
    using operation = void (*)(const float* s, const float* a, float x, float* d, std::size_t count);

    operation apply_ = nullptr; // null: types that don't exist, which draw nothing
    float opacity_;
    bool uses_alpha_;
    bool writes_alpha_;
    bool replaces_;
};

} // namespace img
