#include "player/image/color_encoding.h"
#include "player/image/kernels.h"
#include "player/image/pixel_runs.h"
#include "player/image/transfer.h"
#include "player/image/wide_loops.h"

#include <algorithm>
#include <cmath>

namespace img {

namespace {

using int_matrix = std::array<int, 9>; // 256 is 1

// One output colour for the first pixels of a row, in groups of four: each product is rounded down by itself.
int mix_in_group(const int* m, int red, int green, int blue)
{
    return std::clamp((m[0] * red >> 8) + (m[1] * green >> 8) + (m[2] * blue >> 8), 0, 255);
}

// The same for the up to three pixels that are left: the sum is rounded to the nearest.
int mix_in_tail(const int* m, int red, int green, int blue)
{
    return (std::clamp(m[0] * red + m[1] * green + m[2] * blue, 0, 65280) + 128) >> 8;
}

WIDE_LOOPS void mix_row(std::uint8_t* red, std::uint8_t* green, std::uint8_t* blue, const int_matrix& matrix,
                        std::size_t count)
{
    const int_matrix m = matrix; // so that no byte written can seem to change it
    const std::size_t grouped = count / 4 * 4;
    each_value(grouped, [=](std::size_t i) {
        const int r = red[i], g = green[i], b = blue[i];
        red[i] = static_cast<std::uint8_t>(mix_in_group(&m[0], r, g, b));
        green[i] = static_cast<std::uint8_t>(mix_in_group(&m[3], r, g, b));
        blue[i] = static_cast<std::uint8_t>(mix_in_group(&m[6], r, g, b));
    });
    for (std::size_t i = grouped; i < count; ++i) {
        const int r = red[i], g = green[i], b = blue[i];
        red[i] = static_cast<std::uint8_t>(mix_in_tail(&m[0], r, g, b));
        green[i] = static_cast<std::uint8_t>(mix_in_tail(&m[3], r, g, b));
        blue[i] = static_cast<std::uint8_t>(mix_in_tail(&m[6], r, g, b));
    }
}

} // namespace

void transfer::apply_hue_saturation(image& target) const
{
    if (!has_hue_saturation() || target.names[0] == 'L') return;
    for (std::size_t k = 0; k < 3; ++k)
        if (!target.names[k] || target.bits[k] != 8) return;

    // Settings from files may be anything; from here on products keep within 31 bits.
    constexpr double most = 1 << 21;
    const std::array<double, 9> exact = color_matrix();
    int_matrix m;
    for (std::size_t i = 0; i < 9; ++i)
        m[i] = static_cast<int>(std::lround(std::clamp(exact[i] * 256, -most, most)));

    std::uint8_t *blue = target.planes[0].data(), *green = target.planes[1].data(),
                 *red = target.planes[2].data();
    const std::size_t width = static_cast<std::size_t>(target.width);
    parallel_pixels(target.width, target.height, [&](std::size_t first, std::size_t count) {
        for (std::size_t row = first; row < first + count; row += width)
            mix_row(red + row, green + row, blue + row, m, width);
    });
}

void transfer::apply_hue_saturation_fp(image_fp& target, bool on_srgb_values) const
{
    if (!has_hue_saturation()) return;
    const std::array<double, 9> exact = color_matrix();
    std::array<float, 9> m;
    for (std::size_t i = 0; i < 9; ++i)
        m[i] = static_cast<float>(exact[i]);

    float* planes[] = {target.planes[2].data(), target.planes[1].data(), target.planes[0].data()};
    parallel_pixels(target.width, target.height, [&](std::size_t first, std::size_t count) {
        // Pieces that stay in the processor's cache from one step to the next.
        constexpr std::size_t piece = 2048;
        for (const std::size_t end = first + count; first < end; first += piece) {
            const std::size_t size = std::min(piece, end - first);
            if (on_srgb_values)
                for (float* plane : planes)
                    linear_to_srgb_row(plane + first, plane + first, size);
            color_matrix_fp(planes[0] + first, planes[1] + first, planes[2] + first, m, size);
            if (on_srgb_values)
                for (float* plane : planes)
                    srgb_to_linear_row(plane + first, plane + first, size);
        }
    });
}

} // namespace img
