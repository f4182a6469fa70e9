#pragma once

#include "player/base/parallel.h"
#include "player/image/color.h"
#include "player/image/tables.h"

#include <array>
#include <cstddef>
#include <cstdint>

// The innermost loops of all image work: each goes over `count` values of one to four planes. A destination
// may be the same run as a source. Whole images are cut into rows, never into other pieces: the last few
// bytes of a run are rounded differently (see below), and the place where a run ends must not depend on the
// threads.
namespace img {

// Moves and fills

void copy_bytes(const std::uint8_t* from, std::uint8_t* to, std::size_t count);
void copy_words(const void* from, void* to, std::size_t count); // of 32 bits
void fill_bytes(std::uint8_t value, std::uint8_t* to, std::size_t count);
void fill_plane_fp(float value, float* to, std::size_t count);
void interleave_bgra(const std::uint8_t* first, const std::uint8_t* second, const std::uint8_t* third,
                     const std::uint8_t* fourth, std::uint8_t* pixels, std::size_t count);
void interleave_bgr_opaque(const std::uint8_t* first, const std::uint8_t* second, const std::uint8_t* third,
                           std::uint8_t* pixels, std::size_t count); // the fourth byte is 255

// Through tables: one of 256 entries for bytes, else of 65536, indexed by a half or by float_table_index. The
// 32-bit values may be floats or integers.

template <class T>
void bytes_through_table32(const std::uint8_t* from, const T* table, T* to, std::size_t count)
{
    static_assert(sizeof(T) == 4);
    for (std::size_t i = 0; i < count; ++i)
        to[i] = table[from[i]];
}
void halves_through_table8(const std::uint16_t* from, const std::uint8_t* table, std::uint8_t* to,
                           std::size_t count);
template <class T>
void halves_through_table32(const std::uint16_t* from, const T* table, T* to, std::size_t count)
{
    static_assert(sizeof(T) == 4);
    for (std::size_t i = 0; i < count; ++i)
        to[i] = table[from[i]];
}
void floats_through_half_table8(const float* from, const std::uint8_t* table, std::uint8_t* to,
                                std::size_t count);
template <class T>
void floats_through_table32(const float* from, const T* table, T* to, std::size_t count)
{
    static_assert(sizeof(T) == 4);
    for (std::size_t i = 0; i < count; ++i)
        to[i] = table[float_table_index(from[i])];
}
// The table is indexed by the upper 16 bits of a float.
void floats_through_hi16_table8(const float* from, const std::uint8_t* table, std::uint8_t* to,
                                std::size_t count);
void halves_to_bytes(const std::uint16_t* from, std::uint8_t* to, std::size_t count);
void halves_to_floats(const std::uint16_t* from, float* to, std::size_t count);
void bytes_to_shares(const std::uint8_t* from, float* to, std::size_t count); // 255 becomes 1

// Fill such tables with rule(float), which several threads may call at once.
template <class Rule>
void build_half_table8(Rule&& rule, std::uint8_t* table)
{
    parallel_ranges(65536, 65536, [&](int begin, int end) {
        for (int half = begin; half < end; ++half)
            table[half] = rule(half_to_float_table[half]);
    });
}
template <class Rule>
void build_half_table(Rule&& rule, float* table)
{
    parallel_ranges(65536, 65536, [&](int begin, int end) {
        for (int half = begin; half < end; ++half)
            table[half] = rule(half_to_float_table[half]);
    });
}
template <class Rule>
void build_hi16_table8(Rule&& rule, std::uint8_t* table)
{
    parallel_ranges(65536, 65536, [&](int begin, int end) {
        for (int upper = begin; upper < end; ++upper)
            table[upper] = rule(hi16_middle(static_cast<std::uint16_t>(upper)));
    });
}

// Bytes, where 255 stands for 1. Sums end at 255.
//
// Groups of eight values divide by 256 with a weight of 255 counting as 256; the last count % 8 values use
// exact products (rounded down). The two may differ by one, and pictures made with them are compared byte for
// byte.

void add_const8(const std::uint8_t* value, std::uint8_t add, std::uint8_t* to, std::size_t count);
void scale8(const std::uint8_t* value, std::uint8_t factor, std::uint8_t* to, std::size_t count);
void multiply8(const std::uint8_t* value, const std::uint8_t* mask, std::uint8_t* to, std::size_t count);
void multiply_by_inverse_mask(const std::uint8_t* value, const std::uint8_t* mask, std::uint8_t* to,
                              std::size_t count);
// under towards value, by mask
void mix_const_by_mask8(std::uint8_t value, const std::uint8_t* mask, const std::uint8_t* under,
                        std::uint8_t* to, std::size_t count);
// under towards value, by scale * mask
void mix_const_by_scaled_mask8(std::uint8_t value, const std::uint8_t* mask, const std::uint8_t* under,
                               std::uint8_t scale, std::uint8_t* to, std::size_t count);
// value where the mask is 255, background where it is 0
void mix_to_const8(const std::uint8_t* value, const std::uint8_t* mask, std::uint8_t background,
                   std::uint8_t* to, std::size_t count);
// value towards background, by scale * (1 - mask)
void mix_to_const_scaled8(const std::uint8_t* value, const std::uint8_t* mask, std::uint8_t background,
                          std::uint8_t scale, std::uint8_t* to, std::size_t count);
// under towards value, by weight
void mix_by_const8(const std::uint8_t* value, std::uint8_t weight, const std::uint8_t* under,
                   std::uint8_t* to, std::size_t count);
// value + (1 - alpha) * under
void add_masked_const8(std::uint8_t value, std::uint8_t alpha, const std::uint8_t* under, std::uint8_t* to,
                       std::size_t count);
void add_masked8(const std::uint8_t* value, const std::uint8_t* alpha, const std::uint8_t* under,
                 std::uint8_t* to, std::size_t count);
// value_scale * value + (1 - alpha_scale * alpha) * under
void over_scaled8(const std::uint8_t* value, const std::uint8_t* alpha, const std::uint8_t* under,
                  std::uint8_t value_scale, std::uint8_t alpha_scale, std::uint8_t* to, std::size_t count);

// Floats. The last pointer is the destination; where it also stands in the formula, it is changed in place.
// "Clamped" values v are held between 0 and their alpha a; a NaN among them counts as 0.

// v + (1 - a) * under
void over_fp(const float* v, const float* a, const float* under, float* to, std::size_t count);
// x * v + (1 - x * a) * to
void over_scaled_fp(const float* v, const float* a, float x, float* to, std::size_t count);
// v + (1 - a) * to, v clamped; the second: x * v + (1 - a * x) * to
void over_clamped_fp(const float* v, const float* a, float* to, std::size_t count);
void over_clamped_scaled_fp(const float* v, const float* a, float x, float* to, std::size_t count);

// v * a + (1 - a) * under
void mix_fp(const float* v, const float* a, const float* under, float* to, std::size_t count);
// v * a + (1 - a) * background
void mix_const_fp(const float* v, const float* a, float background, float* to, std::size_t count);
// v * a * x + (1 - a * x) * to
void mix_scaled_fp(const float* v, const float* a, float x, float* to, std::size_t count);
// v * weight + to * (1 - weight)
void lerp_plane_fp(const float* v, float weight, float* to, std::size_t count);
// value * weight + (1 - weight) * to
void mix_to_const_fp(float value, float weight, float* to, std::size_t count);
// v towards value, by (1 - a) * weight
void mix_to_const_by_alpha_fp(const float* v, const float* a, float value, float weight, float* to,
                              std::size_t count);

// to + v, to + v * x, to + v * a, to + v * a * x; then the same with v clamped
void add_fp(const float* v, float* to, std::size_t count);
void add_scaled_fp(const float* v, float x, float* to, std::size_t count);
void add_product_fp(const float* v, const float* a, float* to, std::size_t count);
void add_product_scaled_fp(const float* v, const float* a, float x, float* to, std::size_t count);
void add_clamped_fp(const float* v, const float* a, float* to, std::size_t count);
void add_clamped_scaled_fp(const float* v, const float* a, float x, float* to, std::size_t count);

// b + d - b * d, of two planes; then with d in place and b = v * x, v * a, v * a * x, v clamped, v clamped *
// x
void union_fp(const float* b, const float* d, float* to, std::size_t count);
void screen_scaled_fp(const float* v, float x, float* to, std::size_t count);
void screen_product_fp(const float* v, const float* a, float* to, std::size_t count);
void screen_product_scaled_fp(const float* v, const float* a, float x, float* to, std::size_t count);
void screen_clamped_fp(const float* v, const float* a, float* to, std::size_t count);
void screen_clamped_scaled_fp(const float* v, const float* a, float x, float* to, std::size_t count);

void product_fp(const float* v, const float* a, float* to, std::size_t count);
// (1 - a) * v
void keep_inverse_fp(const float* v, const float* a, float* to, std::size_t count);
void multiply_fp(const float* v, float* to, std::size_t count);
// (v * x + 1 - x) * to
void multiply_mix_const_fp(const float* v, float x, float* to, std::size_t count);
// (v * a + 1 - a) * to; (v * a * x + 1 - a * x) * to
void multiply_mix_fp(const float* v, const float* a, float* to, std::size_t count);
void multiply_mix_scaled_fp(const float* v, const float* a, float x, float* to, std::size_t count);
// (v + 1 - a) * to; (v * x + 1 - a * x) * to; then the same with v clamped
void multiply_pm_fp(const float* v, const float* a, float* to, std::size_t count);
void multiply_pm_scaled_fp(const float* v, const float* a, float x, float* to, std::size_t count);
void multiply_clamped_fp(const float* v, const float* a, float* to, std::size_t count);
void multiply_clamped_scaled_fp(const float* v, const float* a, float x, float* to, std::size_t count);

// |b - to| with b = v, v * x, v * a, v * a * x, v clamped, v clamped * x
void difference_fp(const float* v, float* to, std::size_t count);
void difference_scaled_fp(const float* v, float x, float* to, std::size_t count);
void difference_product_fp(const float* v, const float* a, float* to, std::size_t count);
void difference_product_scaled_fp(const float* v, const float* a, float x, float* to, std::size_t count);
void difference_clamped_fp(const float* v, const float* a, float* to, std::size_t count);
void difference_clamped_scaled_fp(const float* v, const float* a, float x, float* to, std::size_t count);

// v * scale + offset
void scale_offset_fp(const float* v, float offset, float scale, float* to, std::size_t count);
void subtract_plane_from_fp(float value, const float* v, float* to, std::size_t count);

// Grey of sRGB-encoded bytes: (54 red + 183 green + 19 blue) / 256, rounded down. The first writes it to all
// three.
void gray_planes_in_place(std::uint8_t* blue, std::uint8_t* green, std::uint8_t* red, std::size_t count);
void luma_plane(const std::uint8_t* blue, const std::uint8_t* green, const std::uint8_t* red,
                std::uint8_t* to, std::size_t count);

// Colour, in linear light

// Each plane becomes a row of the matrix times all three.
void color_matrix_fp(float* first, float* second, float* third, const std::array<float, 9>& matrix,
                     std::size_t count);
void luma_plane_fp(const float* blue, const float* green, const float* red, float* to, std::size_t count);
void luma_planes_fp(float* blue, float* green, float* red, std::size_t count);
void luma_planes_u16(std::uint16_t* blue, std::uint16_t* green, std::uint16_t* red,
                     std::size_t count); // halves
// 0 within `tolerance` of the key colour, then rising by `scale` to 1. The second keeps what is less.
void key_matte_fp(const float* blue, const float* green, const float* red, float* to, const color_fp& key,
                  float scale, float tolerance, std::size_t count);
void key_matte_min_fp(const float* blue, const float* green, const float* red, float* to, const color_fp& key,
                      float scale, float tolerance, std::size_t count);

} // namespace img
