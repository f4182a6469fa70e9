#pragma once

#include "player/image/image.h"

namespace img {

// The working picture of compositing: planes blue, green, red and maybe alpha, in linear light, never
// clamped.
struct image_fp : frame_source {
    std::int32_t width = 0;
    std::int32_t height = 0;
    std::array<float_plane, 4> planes; // plane 3 is empty without alpha
    std::int32_t origin_x = 0;
    std::int32_t origin_y = 0;

    bool has_alpha() const { return !planes[3].empty(); }
    // Drops the pixels and attributes and keeps the memory.
    void clear();
    void swap(image_fp& other) noexcept;
    void copy_attributes(const image& source);
    std::size_t pixel_count() const
    {
        return static_cast<std::size_t>(width) * static_cast<std::size_t>(height);
    }
};

// Where the values of each plane begin from pixel y * width + x on; null for no alpha.
inline std::array<float*, 4> planes_at(image_fp& picture, std::size_t start)
{
    const auto at = [&](std::size_t k) { return picture.planes[k].data() + start; };
    return {at(0), at(1), at(2), picture.has_alpha() ? at(3) : nullptr};
}
inline std::array<const float*, 4> planes_at(const image_fp& picture, std::size_t start)
{
    const auto at = [&](std::size_t k) { return picture.planes[k].data() + start; };
    return {at(0), at(1), at(2), picture.has_alpha() ? at(3) : nullptr};
}

image_fp construct_image_fp(int width, int height, bool with_alpha);
// Gives an image a new size, its origin in the middle and no attributes; values held so far stay.
void allocate_image_fp(image_fp& out, int width, int height, bool with_alpha);

void fill_float_plane(float_plane& plane, float value);
void fill_image_fp(image_fp& out, float blue, float green, float red, float alpha);

} // namespace img
