#pragma once

#include <cstddef>
#include <cstdint>

// The ways in which a colour value is written down. NaN counts as 0 wherever the result is an integer.
namespace img {

// Film codes of 10 bits: 95 is black (0.0), 685 is white (1.0), 300 codes are a decade.
double cineon_code_to_linear(int code);
double cineon_code_to_linear_double(double code);
int linear_to_cineon_code(double linear); // rounded down, 0 to 1023

// Neither clamps; negative values stay on the straight part.
double srgb_to_linear(double encoded);
double linear_to_srgb(double linear);
// The same for a row, in single precision; both pointers may be the same.
void srgb_to_linear_row(const float* encoded, float* linear, std::size_t count);
void linear_to_srgb_row(const float* linear, float* encoded, std::size_t count);

// The values of 3D tables: 14 bits for -0.125 to 3.87, in steps of 1/4096.
inline constexpr int fixed_4_12_count = 0x4000;
std::uint16_t to_fixed_4_12(double value);
double from_fixed_4_12(int value);

// 256 steps of equal width between 0 and 1: 0.5 gives 128.
std::uint8_t normalized_float_to_byte(float value);

} // namespace img
