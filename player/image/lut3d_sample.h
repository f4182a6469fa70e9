#pragma once

#include "player/image/lookup_table.h"

#include <cstdint>
#include <emmintrin.h>

// How a 3D table is read between its nodes. Inlined into the loops over rows, which differ in what they read
// and write.
namespace img {

// A colour as three film codes, 0 to 1023.
struct film_color {
    std::uint32_t red, green, blue;
};

// Weights of the two neighbours on an axis, four lanes for the lower node and four for the upper, by the low
// six bits of a code. They add up to 1023/1024 of 1, not to 1; stored pictures were made that way.
struct lut3d_weights {
    alignas(16) std::uint16_t lanes[64][8];
    constexpr lut3d_weights() : lanes()
    {
        for (int part = 0; part < 64; ++part)
            for (int lane = 0; lane < 8; ++lane)
                lanes[part][lane] =
                    static_cast<std::uint16_t>((lane < 4 ? 1023 - part * 16 : part * 16) * 32);
    }
};
inline constexpr lut3d_weights lut3d_axis;

// Red, green, blue and the unused value in the lower four lanes, in 4.12 fixed point.
inline __m128i lut3d_lanes(const std::uint16_t* lut3, film_color color)
{
    constexpr std::size_t next_green = lookup_table::nodes * 4;
    constexpr std::size_t next_red = next_green * lookup_table::nodes;
    const std::uint16_t* node =
        lut3 + (color.red >> 6) * next_red + (color.green >> 6) * next_green + (color.blue >> 6) * 4;

    const auto weights = [](std::uint32_t code) {
        return _mm_load_si128(reinterpret_cast<const __m128i*>(lut3d_axis.lanes[code & 63]));
    };
    // Table values have 14 bits: doubled, the upper half of a signed product is value * weight / 1024.
    const auto weigh = [](__m128i pair, __m128i by) {
        return _mm_mulhi_epi16(_mm_add_epi16(pair, pair), by);
    };
    // Two pairs of weighted neighbours become one pair of sums.
    const auto join = [](__m128i a, __m128i b) {
        return _mm_add_epi16(_mm_unpacklo_epi64(a, b), _mm_unpackhi_epi64(a, b));
    };

    const __m128i blue = weights(color.blue);
    const auto along_blue = [&](std::size_t offset) {
        // Neighbours on the blue axis stand side by side: one load brings both.
        return weigh(_mm_loadu_si128(reinterpret_cast<const __m128i*>(node + offset)), blue);
    };
    const __m128i green = weights(color.green);
    const __m128i lower = weigh(join(along_blue(0), along_blue(next_green)), green);
    const __m128i upper = weigh(join(along_blue(next_red), along_blue(next_red + next_green)), green);
    const __m128i both = weigh(join(lower, upper), weights(color.red));
    return _mm_add_epi16(both, _mm_srli_si128(both, 8));
}

struct fixed_color {
    std::uint32_t red, green, blue;
};

inline fixed_color lut3d_color(const std::uint16_t* lut3, film_color color)
{
    const auto all = static_cast<std::uint64_t>(_mm_cvtsi128_si64(lut3d_lanes(lut3, color)));
    return {static_cast<std::uint32_t>(all & 0xffff), static_cast<std::uint32_t>(all >> 16 & 0xffff),
            static_cast<std::uint32_t>(all >> 32 & 0xffff)};
}

} // namespace img
