#pragma once

#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>

// Tables that turn conversions of single values into look-ups. They are filled before any other static object
// is made, so that static objects of other files may use them, and never change afterwards.
//
// A half is the 16-bit pattern of a half-precision float; a code is a 10-bit film code.
namespace img {

template <class T>
using half_table = std::array<T, 65536>;

extern const std::array<std::uint8_t, 65536> mul8_table; // [a * 256 + b]: a * b / 255, rounded down
extern const std::array<std::uint8_t, 512> sat8_table;   // [sum of two bytes]: at most 255

extern const std::array<std::uint16_t, 512> float_to_half_base; // [sign and exponent of a float]
extern const std::array<std::uint8_t, 512> float_to_half_shift;
extern const half_table<float> half_to_float_table;

// Straight from half to byte. The first multiplies by 255.99; the others take steps of 1/256.
extern const half_table<std::uint8_t> half_to_byte_table;
extern const half_table<std::uint8_t> half_to_linear8_table;
extern const half_table<std::uint8_t> half_to_srgb8_table;
// The same for the upper 16 bits of a float.
extern const half_table<std::uint8_t> hi16_to_linear8_table;
extern const half_table<std::uint8_t> hi16_to_srgb8_table;

extern const std::array<std::uint16_t, 1024> code_to_linear10_table; // linear, 1023 is white
extern const std::array<std::uint16_t, 16384> fixed_to_code_table;   // [4.12 fixed point]
extern const std::array<std::int32_t, 256> srgb8_to_code_table;
extern const half_table<std::int32_t> half_to_code_table;
extern const std::array<std::int32_t, 65536> rgbe_to_code_table; // [exponent * 256 + mantissa]

// The half of a float, truncated: the index into every half table.
inline std::uint16_t float_table_index(float value)
{
    const std::uint32_t bits = std::bit_cast<std::uint32_t>(value);
    const std::size_t head = bits >> 23;
    return static_cast<std::uint16_t>(float_to_half_base[head] +
                                      ((bits & 0x7fffff) >> float_to_half_shift[head]));
}

// Exact.
float half_to_float(std::uint16_t half);

// The middle of the floats that share these upper 16 bits.
inline float hi16_middle(std::uint16_t upper)
{
    const bool finite = (upper & 0x7f80) != 0x7f80;
    return std::bit_cast<float>(static_cast<std::uint32_t>(upper) << 16 | (finite ? 0x8000u : 0u));
}

} // namespace img
