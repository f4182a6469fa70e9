#include "player/views/stereo_rows.h"

#include "player/image/kernels.h"

namespace views {

namespace {

constexpr std::size_t blue = 0, green = 1, red = 2;

using row = std::array<float*, 4>;
using source_row = std::array<const float*, 4>;

// For glasses of red and cyan. The left view's red is left out: it would flicker.
void merge_anaglyph(const row& right, const source_row& left, std::size_t count)
{
    img::scale_offset_fp(left[blue], 0, 0.3f, right[red], count);
    for (std::size_t i = 0; i < count; ++i)
        right[red][i] += 0.7f * left[green][i];
}

// For glasses of green and magenta.
void merge_green_magenta(const row& right, const source_row& left, std::size_t count)
{
    for (const std::size_t k : {blue, red})
        for (std::size_t i = 0; i < count; ++i)
            right[k][i] = 0.41f * right[k][i] + 0.59f * right[green][i];
    img::luma_plane_fp(left[blue], left[green], left[red], right[green], count);
}

void copy_row(const row& right, const source_row& left, std::size_t count)
{
    for (std::size_t k = 0; k < 4; ++k)
        if (right[k] && left[k]) img::copy_words(left[k], right[k], count);
}

void copy_every_other(const row& right, const source_row& left, std::size_t first, std::size_t count)
{
    for (std::size_t k = 0; k < 4; ++k)
        if (right[k] && left[k])
            for (std::size_t x = first; x < count; x += 2)
                right[k][x] = left[k][x];
}

} // namespace

void merge_stereo_rows(img::image_fp& right, const img::image_fp& left, int top,
                       jiv::state::stereo_view_type how, point parity)
{
    using enum jiv::state::stereo_view_type;
    const auto count = static_cast<std::size_t>(right.width);
    for (int i = 0; i < right.height; ++i) {
        const row to = planes_at(right, static_cast<std::size_t>(i) * count);
        const source_row from = planes_at(left, static_cast<std::size_t>(i) * count);
        const int y = top + i;
        if (how == anaglyph)
            merge_anaglyph(to, from, count);
        else if (how == anaglyph_gm)
            merge_green_magenta(to, from, count);
        else if (how == interlaced && (y + parity.y) % 2 == 0)
            copy_row(to, from, count);
        else if (how == checkerboard)
            copy_every_other(to, from, static_cast<std::size_t>((y + parity.x + parity.y) % 2), count);
    }
}

} // namespace views
