#include "player/image/color_rows.h"

#include "player/image/kernels.h"

namespace img {

void fill_color_planes_row(image_fp& target, std::size_t start, std::size_t count, const color_fp& color)
{
    const float values[3] = {color.blue, color.green, color.red};
    for (int i = 0; i < 3; ++i)
        if (values[i] != 0) fill_plane_fp(values[i], target.planes[i].data() + start, count);
}

void composite_over_row_fp(image_fp& front, std::size_t front_start, const image_fp& background,
                           std::size_t background_start, std::size_t count)
{
    if (!front.has_alpha()) return; // opaque
    const float* alpha = front.planes[3].data() + front_start;
    for (int i = 0; i < 3; ++i) {
        float* row = front.planes[i].data() + front_start;
        over_fp(row, alpha, background.planes[i].data() + background_start, row, count);
    }
}

void fill_behind_row(image& target, std::size_t start, std::size_t count, lib::color color)
{
    if (color.alpha == 0 || !target.has_color() || !target.has_alpha()) return;
    const std::uint8_t* alpha = target.planes[3].data() + start;
    const std::uint8_t values[3] = {color.blue, color.green, color.red};
    for (int i = 0; i < 3; ++i) {
        std::uint8_t* row = target.planes[i].data() + start;
        if (color.alpha == 255)
            mix_to_const8(row, alpha, values[i], row, count);
        else
            mix_to_const_scaled8(row, alpha, values[i], color.alpha, row, count);
    }
}

void fill_behind_row_fp(image_fp& target, std::size_t start, std::size_t count, const color_fp& color)
{
    if (color.alpha == 0 || !target.has_alpha()) return;
    const float* alpha = target.planes[3].data() + start;
    const float values[3] = {color.blue, color.green, color.red};
    for (int i = 0; i < 3; ++i) {
        float* row = target.planes[i].data() + start;
        if (color.alpha == 1)
            mix_const_fp(row, alpha, values[i], row, count);
        else
            mix_to_const_by_alpha_fp(row, alpha, values[i], color.alpha, row, count);
    }
}

} // namespace img
