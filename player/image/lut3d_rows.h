#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

// Rows of pixels through the 3D table of a lookup table (lookup_table::table_3d) and then a compiled table of
// the transfer (transfer::fixed_byte_table or fixed_curve_table), or into packed words of film codes. Planes
// come red, green, blue.
namespace img {

// One colour, given as three film codes: red, green, blue and the unused fourth value in fixed point.
std::array<std::uint16_t, 4> lut3d_sample(const std::uint16_t* lut3, int red, int green, int blue);

// Native words of three film codes, as in packed_rows.h. No program here needs these two: pictures are
// unpacked before a table changes their colours.
void lut3d_packed10_to_planes8(const void* words, std::uint8_t* red, std::uint8_t* green, std::uint8_t* blue,
                               const std::uint16_t* lut3, const std::uint8_t* fixed_bytes, std::size_t count);
void lut3d_packed10_to_planes32(const void* words, float* red, float* green, float* blue,
                                const std::uint16_t* lut3, const float* fixed_curves, std::size_t count);
// Linear floats, in place.
void apply_lut3d_row_fp(float* red, float* green, float* blue, const std::uint16_t* lut3,
                        const float* fixed_curves, std::size_t count);

} // namespace img
