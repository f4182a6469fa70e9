/*
 * Fills each look-up table once at start-up by running a rule over all its indices. Tables indexed
 * by a half first turn the index into its float, those indexed by a float's upper 16 bits into the
 * middle of the floats they cover, and the rule then sees an ordinary number. The two
 * float-to-half tables share one rule, since a base only fits the shift made with it.
 */
#include "player/image/tables.h"

#include "player/image/color_encoding.h"

#include <algorithm>
#include <cmath>

// Image formats enter themselves before main, and tests keep images as static objects: the tables come first.
#define FIRST_OF_ALL __attribute__((init_priority(101)))

namespace img {

namespace {

template <class Table, class Rule>
Table build(Rule rule)
{
    Table table;
    for (std::size_t i = 0; i < table.size(); ++i)
        table[i] = static_cast<typename Table::value_type>(rule(static_cast<int>(i)));
    return table;
}

template <class T, class Rule>
half_table<T> build_of_half(Rule rule)
{
    return build<half_table<T>>([&](int i) { return rule(half_to_float(static_cast<std::uint16_t>(i))); });
}

template <class Rule>
half_table<std::uint8_t> build_of_hi16(Rule rule)
{
    return build<half_table<std::uint8_t>>(
        [&](int i) { return rule(hi16_middle(static_cast<std::uint16_t>(i))); });
}

// Base and shift for one sign and exponent: values too small for a half become 0, too large ones infinity.
struct half_step {
    int base;
    int shift;
};

// The head is a float's sign bit above its eight exponent bits; the half is the base plus the
// fraction shifted right. For 1.0 the exponent is 0, which gives base 15 << 10 = 0x3c00 and shift
// 13, keeping ten of 23 fraction bits.
half_step half_step_of(int head)
{
    const int sign = head >= 256 ? 0x8000 : 0;
    const int exponent = (head & 255) - 127;
    // Shift 24 clears all 23 fraction bits, leaving only the sign.
    if (exponent < -24) return {sign, 24};
    // Subnormal halves count steps of 2^-24: exponent -15 gives base 0x200 and shift 14.
    if (exponent < -14) return {sign | (0x0400 >> (-exponent - 14)), -exponent - 1};
    if (exponent <= 15) return {sign | ((exponent + 15) << 10), 13};
    if (exponent < 128) return {sign | 0x7c00, 24};
    // Infinity keeps its empty fraction, and a NaN the upper ten bits of its own.
    return {sign | 0x7c00, 13};
}

int byte_of(float value)
{
    // Written so that NaN ends up here too.
    if (!(value > 0)) return 0;
    // Large values are caught before the cast, since infinity doesn't fit an int; 0.5 becomes
    // 127.995 and so 127.
    return value >= 1 ? 255 : static_cast<int>(value * 255.99);
}

std::uint8_t srgb_byte_of(float value)
{
    // The power is slow, and most halves and floats lie outside of its range.
    if (!(value > 0)) return 0;
    if (value >= 1) return 255;
    return normalized_float_to_byte(static_cast<float>(linear_to_srgb(value)));
}

int code_of(double value)
{
    // Far beyond the last code; spares half of the logarithms.
    return value >= 100 ? 1023 : linear_to_cineon_code(value);
}

} // namespace

float half_to_float(std::uint16_t half)
{
    const std::uint32_t sign = (half & 0x8000u) << 16;
    const std::uint32_t exponent = (half >> 10) & 31u;
    const std::uint32_t fraction = half & 0x3ffu;
    // Zero and subnormals: the fraction counts steps of 2^-24, and negating the float keeps -0.
    if (exponent == 0) {
        const float value = static_cast<float>(fraction) * 0x1p-24f;
        return sign ? -value : value;
    }
    // 112 is 127 - 15, the difference of the exponent biases; 31 becomes 255, so infinities and
    // NaNs remain.
    return std::bit_cast<float>(sign | fraction << 13 | (exponent == 31 ? 255u : exponent + 112) << 23);
}

FIRST_OF_ALL const std::array<std::uint8_t, 65536> mul8_table =
    build<std::array<std::uint8_t, 65536>>([](int i) { return (i >> 8) * (i & 255) / 255; });
FIRST_OF_ALL const std::array<std::uint8_t, 512> sat8_table =
    build<std::array<std::uint8_t, 512>>([](int i) { return std::min(i, 255); });

FIRST_OF_ALL const std::array<std::uint16_t, 512> float_to_half_base =
    build<std::array<std::uint16_t, 512>>([](int i) { return half_step_of(i).base; });
FIRST_OF_ALL const std::array<std::uint8_t, 512> float_to_half_shift =
    build<std::array<std::uint8_t, 512>>([](int i) { return half_step_of(i).shift; });
FIRST_OF_ALL const half_table<float> half_to_float_table = build_of_half<float>([](float v) { return v; });

FIRST_OF_ALL const half_table<std::uint8_t> half_to_byte_table = build_of_half<std::uint8_t>(byte_of);
FIRST_OF_ALL const half_table<std::uint8_t> half_to_linear8_table =
    build_of_half<std::uint8_t>(normalized_float_to_byte);
FIRST_OF_ALL const half_table<std::uint8_t> half_to_srgb8_table = build_of_half<std::uint8_t>(srgb_byte_of);
FIRST_OF_ALL const half_table<std::uint8_t> hi16_to_linear8_table = build_of_hi16(normalized_float_to_byte);
FIRST_OF_ALL const half_table<std::uint8_t> hi16_to_srgb8_table = build_of_hi16(srgb_byte_of);

FIRST_OF_ALL const std::array<std::uint16_t, 1024> code_to_linear10_table =
    build<std::array<std::uint16_t, 1024>>(
        [](int i) { return std::clamp(std::round(cineon_code_to_linear(i) * 1023), 0.0, 1023.0); });
// The first 512 entries stand for negative values: index 512 is 0, 4608 is 1.0.
FIRST_OF_ALL const std::array<std::uint16_t, 16384> fixed_to_code_table =
    build<std::array<std::uint16_t, 16384>>([](int i) { return code_of(i / 4096.0 - 0.125); });
FIRST_OF_ALL const std::array<std::int32_t, 256> srgb8_to_code_table =
    build<std::array<std::int32_t, 256>>([](int i) { return code_of(srgb_to_linear(i / 255.0)); });
FIRST_OF_ALL const half_table<std::int32_t> half_to_code_table = build_of_half<std::int32_t>(code_of);
// Mantissa 128 with exponent 129 is 128 * 2^-7 = 1.0.
FIRST_OF_ALL const std::array<std::int32_t, 65536> rgbe_to_code_table =
    build<std::array<std::int32_t, 65536>>(
        [](int i) { return code_of(std::ldexp(static_cast<double>(i & 255), (i >> 8) - 136)); });

} // namespace img
