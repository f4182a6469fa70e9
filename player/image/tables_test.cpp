/*
 * Compares single table entries with expected values where the rules change, such as zero, one,
 * infinity and NaN, and sends every half that is no NaN through both directions. A static object
 * also reads a table before main, and one colour is turned into linear light.
 */
#include "player/image/color.h"
#include "player/image/tables.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

namespace img {
namespace {

// Made before main, like the formats that enter themselves: the tables are there already.
const float one_at_start = half_to_float_table[0x3c00];

TEST(tables, are_ready_for_static_objects_of_other_files)
{
    // A table not yet filled would have given 0, since static storage starts out zeroed.
    EXPECT_EQ(one_at_start, 1.0f);
}

TEST(tables, floats_become_halves_by_truncation)
{
    // 1.0009 lies below 1.0009765625, the next half after 1, and falls back to 1. 65504 is the
    // largest finite half; 1e-10 is below the smallest, 2^-24, and leaves only its sign.
    const struct {
        float value;
        int half;
    } cases[] = {{1.0f, 0x3c00},     {1.0009765625f, 0x3c01},
                 {1.0009f, 0x3c00},  {-2.0f, 0xc000},
                 {65504.0f, 0x7bff}, {65536.0f, 0x7c00},
                 {1e-10f, 0},        {-1e-10f, 0x8000},
                 {0x1p-24f, 1},      {std::numeric_limits<float>::infinity(), 0x7c00}};
    for (const auto& c : cases)
        EXPECT_EQ(float_table_index(c.value), c.half) << c.value;
    for (int half = 0; half < 0x10000; ++half) {
        const float value = half_to_float_table[half];
        if (std::isnan(value)) continue;
        ASSERT_EQ(float_table_index(value), half);
    }
    // -0 equals 0 in comparisons, so the sign is checked by itself.
    EXPECT_TRUE(std::signbit(half_to_float_table[0x8000]));
    EXPECT_TRUE(std::isnan(half_to_float_table[0x7e00]));
}

TEST(tables, bytes_and_codes_at_their_landmarks)
{
    EXPECT_EQ(mul8_table[255 * 256 + 1], 1);
    EXPECT_EQ(mul8_table[128 * 256 + 128], 64);
    EXPECT_EQ(sat8_table[200 + 100], 255);
    EXPECT_EQ(half_to_byte_table[0x3c00], 255);
    // 0.5 * 255.99 is cut to 127, where the table in steps of 1/256 gives 128.
    EXPECT_EQ(half_to_byte_table[0x3800], 127);
    EXPECT_EQ(half_to_byte_table[0xbc00], 0);
    EXPECT_EQ(half_to_byte_table[0x7e00], 0);
    EXPECT_EQ(half_to_linear8_table[0x3800], 128);
    EXPECT_EQ(half_to_srgb8_table[0x3800], 188);
    EXPECT_EQ(hi16_to_linear8_table[0x3f80], 255);
    EXPECT_EQ(hi16_to_linear8_table[0x3f00], 128);
    EXPECT_EQ(hi16_to_srgb8_table[0x7fff], 0);
    EXPECT_EQ(code_to_linear10_table[95], 0);
    EXPECT_EQ(code_to_linear10_table[685], 1023);
    EXPECT_EQ(code_to_linear10_table[1023], 1023);
    EXPECT_EQ(srgb8_to_code_table[0], 95);
    EXPECT_EQ(srgb8_to_code_table[255], 685);
    EXPECT_EQ(half_to_code_table[0x3c00], 685);
    EXPECT_EQ(half_to_code_table[0x7c00], 1023);
    EXPECT_EQ(half_to_code_table[0xbc00], 0);
    // 512 / 4096 - 0.125 is 0, black; 4608 comes to 1, white.
    EXPECT_EQ(fixed_to_code_table[512], 95);
    EXPECT_EQ(fixed_to_code_table[4608], 685);
    EXPECT_EQ(rgbe_to_code_table[129 * 256 + 128], 685);
}

TEST(color, linear_light_of_a_picked_colour)
{
    const color_fp linear = color_fp_from_color({.alpha = 255, .red = 255, .green = 0, .blue = 128});
    EXPECT_EQ(linear.alpha, 1.0f);
    EXPECT_EQ(linear.red, 1.0f);
    EXPECT_EQ(linear.green, 0.0f);
    // 128 / 255 is about 0.502, which the sRGB curve takes down to 0.2159.
    EXPECT_NEAR(linear.blue, 0.2158605f, 1e-7);
}

} // namespace
} // namespace img
