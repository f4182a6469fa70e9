/*
 * Turns blue, green and red planes into grey or into a colour-key matte, and runs three planes
 * through a 3 by 3 matrix. Bytes use integer weights and floats use fractional ones, while 16-bit
 * values pass through lookup tables on the way in and out. Several kernels overwrite their own
 * inputs, so they read all channels of a pixel before writing any. key_matte_min_fp also reads its
 * destination, which must already hold a matte.
 */
#include "player/image/kernels.h"
#include "player/image/wide_loops.h"

#include <algorithm>
#include <cmath>

namespace img {

namespace {

inline std::uint8_t grey(std::uint8_t blue, std::uint8_t green, std::uint8_t red)
{
    // The weights add up to 256, so equal channels come back unchanged and the largest sum, 65280,
    // fits in 16 bits. The result is cut: pure blue gives 19 * 255 >> 8 = 18.
    return static_cast<std::uint8_t>(static_cast<std::uint16_t>(54 * red + 183 * green + 19 * blue) >> 8);
}

inline float luma(float blue, float green, float red)
{
    return 0.0722f * blue + 0.7152f * green + 0.2126f * red;
}

// A NaN counts as 0.
inline float from_0_to_1(float value)
{
    const float kept = value > 0 ? value : 0;
    return kept < 1 ? kept : 1;
}

inline float matte(float blue, float green, float red, const color_fp& key, float scale, float tolerance)
{
    // The pixel is clamped but the key is not. Pure blue against a pure green key is 1 + 1 + 0 = 2
    // away, which the factor 0.5 turns into 1 at scale 1 and tolerance 0. Colours closer than the
    // tolerance come out negative, so callers must clamp.
    const float distance = std::abs(from_0_to_1(blue) - key.blue) + std::abs(from_0_to_1(green) - key.green) +
                           std::abs(from_0_to_1(red) - key.red);
    return (distance - tolerance) * scale * 0.5f;
}

} // namespace

WIDE_LOOPS void gray_planes_in_place(std::uint8_t* blue, std::uint8_t* green, std::uint8_t* red,
                                     std::size_t count)
{
    each_value(count, [=](std::size_t i) { blue[i] = green[i] = red[i] = grey(blue[i], green[i], red[i]); });
}

WIDE_LOOPS void luma_plane(const std::uint8_t* blue, const std::uint8_t* green, const std::uint8_t* red,
                           std::uint8_t* to, std::size_t count)
{
    each_value(count, [=](std::size_t i) { to[i] = grey(blue[i], green[i], red[i]); });
}

WIDE_LOOPS void color_matrix_fp(float* first, float* second, float* third, const std::array<float, 9>& matrix,
                                std::size_t count)
{
    const std::array<float, 9> m = matrix;
    each_value(count, [=](std::size_t i) {
        // All three inputs are saved first, because the second and third rows need the old values
        // of planes already overwritten.
        const float u = first[i];
        const float v = second[i];
        const float w = third[i];
        first[i] = m[0] * u + m[1] * v + m[2] * w;
        second[i] = m[3] * u + m[4] * v + m[5] * w;
        third[i] = m[6] * u + m[7] * v + m[8] * w;
    });
}

WIDE_LOOPS void luma_plane_fp(const float* blue, const float* green, const float* red, float* to,
                              std::size_t count)
{
    each_value(count, [=](std::size_t i) { to[i] = luma(blue[i], green[i], red[i]); });
}

WIDE_LOOPS void luma_planes_fp(float* blue, float* green, float* red, std::size_t count)
{
    each_value(count, [=](std::size_t i) { blue[i] = green[i] = red[i] = luma(blue[i], green[i], red[i]); });
}

void luma_planes_u16(std::uint16_t* blue, std::uint16_t* green, std::uint16_t* red, std::size_t count)
{
    for (std::size_t i = 0; i < count; ++i) {
        // The 16-bit values serve as indices into the table of floats, and float_table_index turns
        // the weighted sum back into such an index.
        blue[i] = green[i] = red[i] = float_table_index(
            luma(half_to_float_table[blue[i]], half_to_float_table[green[i]], half_to_float_table[red[i]]));
    }
}

WIDE_LOOPS void key_matte_fp(const float* blue, const float* green, const float* red, float* to,
                             const color_fp& key, float scale, float tolerance, std::size_t count)
{
    const color_fp k = key;
    each_value(count, [=](std::size_t i) {
        to[i] = from_0_to_1(matte(blue[i], green[i], red[i], k, scale, tolerance));
    });
}

WIDE_LOOPS void key_matte_min_fp(const float* blue, const float* green, const float* red, float* to,
                                 const color_fp& key, float scale, float tolerance, std::size_t count)
{
    const color_fp k = key;
    each_value(count, [=](std::size_t i) {
        const float t = matte(blue[i], green[i], red[i], k, scale, tolerance);
        const float most = t > 0 ? t : 0;
        // No upper limit is needed while to holds at most 1, as the smaller value wins. A new 0.25
        // replaces 0.75, and a new 1.5 would change nothing.
        to[i] = most < to[i] ? most : to[i];
    });
}

} // namespace img
