/*
 * Manages float images: three colour planes of full size and an alpha plane that is empty when not
 * wanted. Allocation also sets a centred origin and blanks the source data, so copy_attributes()
 * belongs after it. Pixel values are a separate step, which the fill functions split into parallel
 * ranges.
 */
#include "player/image/image_fp.h"

#include "player/base/parallel.h"

#include <algorithm>
#include <stdexcept>
#include <utility>

namespace img {

void image_fp::clear()
{
    width = 0;
    height = 0;
    for (float_plane& plane : planes)
        plane.clear();
    origin_x = 0;
    origin_y = 0;
    static_cast<frame_source&>(*this) = {};
}

void image_fp::swap(image_fp& other) noexcept
{
    std::swap(static_cast<frame_source&>(*this), static_cast<frame_source&>(other));
    std::swap(width, other.width);
    std::swap(height, other.height);
    planes.swap(other.planes);
    std::swap(origin_x, other.origin_x);
    std::swap(origin_y, other.origin_y);
}

void image_fp::copy_attributes(const image& source)
{
    // Only the first two attributes, the origin, have a place here; the other six aren't taken
    // over.
    origin_x = source.attributes[0];
    origin_y = source.attributes[1];
    static_cast<frame_source&>(*this) = source;
}

image_fp construct_image_fp(int width, int height, bool with_alpha)
{
    image_fp made;
    allocate_image_fp(made, width, height, with_alpha);
    return made;
}

void allocate_image_fp(image_fp& out, int width, int height, bool with_alpha)
{
    // Thrown before anything changes, so `out` keeps its old state.
    if (width < 0 || height < 0) throw std::length_error("negative image size");
    out.width = width;
    out.height = height;
    for (int i = 0; i < 4; ++i)
        out.planes[i].resize(i < 3 || with_alpha ? out.pixel_count() : 0);
    // Whole-number halves: a width of 1921 gives 960.
    out.origin_x = width / 2;
    out.origin_y = height / 2;
    static_cast<frame_source&>(out) = {};
}

void fill_float_plane(float_plane& plane, float value)
{
    // Counted in floats, not bytes: 100,000 values make two steps, the second from 65,536 on.
    constexpr std::size_t step = 64 * 1024;
    const std::size_t size = plane.size();
    parallel_ranges(
        static_cast<int>((size + step - 1) / step), static_cast<std::int64_t>(size), [&](int begin, int end) {
            std::fill(plane.data() + begin * step, plane.data() + std::min(size, end * step), value);
        });
}

void fill_image_fp(image_fp& out, float blue, float green, float red, float alpha)
{
    fill_float_plane(out.planes[0], blue);
    fill_float_plane(out.planes[1], green);
    fill_float_plane(out.planes[2], red);
    fill_float_plane(out.planes[3], alpha);
}

} // namespace img
