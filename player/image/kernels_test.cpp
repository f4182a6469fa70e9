/*
 * Checks the byte, float and colour kernels and the lookup tables against formulas or worked
 * values. Byte kernels are tested twice: random planes must come near a formula in doubles, and
 * runs of nine equal values pin down the exact bytes of a group and of the value after it. Most
 * tests walk a table of cases, each pairing a call with its expected result, and start each case
 * from a fresh destination so that none sees what another wrote.
 */
#include "player/image/kernels.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <random>
#include <vector>

namespace img {
namespace {

using bytes = std::vector<std::uint8_t>;

// The reference for all mixing cases, in doubles and without rounding, so that only the kernels'
// own rounding shows up as a difference.
double mix(double from, double towards, double weight)
{
    return from + (towards - from) * weight;
}

// 37 values are four groups and a rest; the last byte of the destination isn't the kernel's.
TEST(byte_kernels, come_close_to_their_formulas)
{
    constexpr int count = 37;
    // The fixed seed gives the same bytes on each run, so a failing index can be reproduced.
    std::mt19937 next(1);
    bytes p(count), q(count), r(count), to;
    for (bytes* run : {&p, &q, &r})
        for (auto& value : *run)
            value = static_cast<std::uint8_t>(next() >> 8);
    const auto P = [&](int i) { return p[i] / 255.0; };
    const auto Q = [&](int i) { return q[i] / 255.0; };
    const auto R = [&](int i) { return r[i] / 255.0; };
    // These must match the bytes 200 and 90 passed to the kernels below; changing one side alone
    // breaks the expected values.
    const double a = 200 / 255.0;
    const double b = 90 / 255.0;

    // Here run writes the whole plane to the pointer it gets, and expected gives the result for
    // one index on a scale of 0 to 1. A constant of 0 has its own case because mix_const_by_mask8
    // takes another path for it.
    const struct {
        const char* name;
        std::function<void(std::uint8_t*)> run;
        std::function<double(int)> expected;
    } cases[] = {
        {"add", [&](auto* d) { add_const8(&p[0], 200, d, count); }, [&](int i) { return P(i) + a; }},
        {"scale", [&](auto* d) { scale8(&p[0], 200, d, count); }, [&](int i) { return P(i) * a; }},
        {"multiply", [&](auto* d) { multiply8(&p[0], &q[0], d, count); }, [&](int i) { return P(i) * Q(i); }},
        {"multiply by inverse", [&](auto* d) { multiply_by_inverse_mask(&p[0], &q[0], d, count); },
         [&](int i) { return P(i) * (1 - Q(i)); }},
        {"mix const by mask", [&](auto* d) { mix_const_by_mask8(200, &q[0], &r[0], d, count); },
         [&](int i) { return mix(R(i), a, Q(i)); }},
        {"mix black by mask", [&](auto* d) { mix_const_by_mask8(0, &q[0], &r[0], d, count); },
         [&](int i) { return mix(R(i), 0, Q(i)); }},
        {"mix const by scaled mask",
         [&](auto* d) { mix_const_by_scaled_mask8(200, &q[0], &r[0], 90, d, count); },
         [&](int i) { return mix(R(i), a, Q(i) * b); }},
        {"mix to const", [&](auto* d) { mix_to_const8(&p[0], &q[0], 200, d, count); },
         [&](int i) { return mix(a, P(i), Q(i)); }},
        {"mix to const, scaled", [&](auto* d) { mix_to_const_scaled8(&p[0], &q[0], 200, 90, d, count); },
         [&](int i) { return mix(P(i), a, b * (1 - Q(i))); }},
        {"mix by const", [&](auto* d) { mix_by_const8(&p[0], 90, &r[0], d, count); },
         [&](int i) { return mix(R(i), P(i), b); }},
        {"add masked const", [&](auto* d) { add_masked_const8(90, 200, &r[0], d, count); },
         [&](int i) { return b + (1 - a) * R(i); }},
        {"add masked", [&](auto* d) { add_masked8(&p[0], &q[0], &r[0], d, count); },
         [&](int i) { return P(i) + (1 - Q(i)) * R(i); }},
        {"over scaled", [&](auto* d) { over_scaled8(&p[0], &q[0], &r[0], 90, 200, d, count); },
         [&](int i) { return b * P(i) + (1 - a * Q(i)) * R(i); }},
    };
    for (const auto& c : cases) {
        // Refilling for each case also resets the extra byte, which shows whether a kernel wrote
        // past count.
        to.assign(count + 1, 77);
        c.run(to.data());
        for (int i = 0; i < count; ++i)
            EXPECT_NEAR(to[i], std::min(1.0, c.expected(i)) * 255, 2.01) << c.name << " at " << i;
        EXPECT_EQ(to[count], 77) << c.name;
    }
}

// Eight equal values make a group, the ninth is rounded on its own.
TEST(byte_kernels, groups_and_the_last_values_round_in_their_own_ways)
{
    // The lambdas capture nothing, so they convert to plain function pointers. In the third case
    // the group gives 255 * 1 >> 8 = 0 while the table gives 1. In the full mix the group reaches
    // 255, but the ninth value stops at 255 * 255 >> 8 = 254.
    const struct {
        const char* name;
        int value;
        void (*run)(const std::uint8_t* from, std::uint8_t* to);
        int group, last;
    } cases[] = {
        {"white by 255", 255, [](auto* p, auto* to) { scale8(p, 255, to, 9); }, 255, 255},
        {"white by 1", 255, [](auto* p, auto* to) { scale8(p, 1, to, 9); }, 1, 1},
        {"1 by 255", 1, [](auto* p, auto* to) { scale8(p, 255, to, 9); }, 0, 1},
        {"full mix", 255, [](auto* p, auto* to) { mix_by_const8(p, 255, to, to, 9); }, 255, 254},
        {"over without opacity", 90, [](auto* p, auto* to) { over_scaled8(p, p, p, 0, 0, to, 9); }, 90, 90},
    };
    for (const auto& c : cases) {
        const bytes from(9, static_cast<std::uint8_t>(c.value));
        // The zeros matter for the full mix, which uses this plane as its backdrop as well as its
        // destination.
        bytes to(9, 0);
        c.run(from.data(), to.data());
        // Counting matches among the first eight proves that the whole group agrees, not just one
        // of its values.
        EXPECT_EQ(std::count(to.begin(), to.begin() + 8, c.group), 8) << c.name;
        EXPECT_EQ(to[8], c.last) << c.name;
    }
}

// Nine pixels are a group and one more.
TEST(byte_kernels, grey_of_colours)
{
    // Single colours show the cut: red gives 54 * 255 >> 8 = 53. Their three greys add up to 253,
    // yet white gives 255, because there the sum is cut only once.
    const std::uint8_t colours[][4] = {
        {0, 0, 255, 53}, {0, 255, 0, 182}, {255, 0, 0, 18}, {255, 255, 255, 255}, {0, 0, 0, 0}}; // then grey
    for (const auto& [blue, green, red, grey] : colours) {
        bytes b(9, blue), g(9, green), r(9, red);
        const bytes expected(9, grey);
        bytes luma(9);
        // This has to run before gray_planes_in_place, which overwrites the colours it reads.
        luma_plane(b.data(), g.data(), r.data(), luma.data(), 9);
        EXPECT_EQ(luma, expected);
        gray_planes_in_place(b.data(), g.data(), r.data(), 9);
        EXPECT_EQ(b, expected);
        EXPECT_EQ(g, expected);
        EXPECT_EQ(r, expected);
    }
}

// The kernels that compositing uses are tested there.
TEST(float_kernels, formulas)
{
    // These inputs and the expected values are exact in binary, which is why the comparison below
    // can ask for equality.
    const float p = 0.75f;
    const float q = 0.25f;
    const float r = 2.0f;
    const struct {
        const char* name;
        void (*run)(const float* p, const float* q, float* to);
        float expected;
    } cases[] = {
        {"mix const", [](auto* p, auto* q, auto* to) { mix_const_fp(p, q, 4, to, 1); }, 0.1875f + 3.0f},
        {"by alpha", [](auto* p, auto* q, auto* to) { mix_to_const_by_alpha_fp(p, q, 4, 0.5f, to, 1); },
         0.46875f + 1.5f},
        {"union", [](auto* p, auto* q, auto* to) { union_fp(p, q, to, 1); }, 0.8125f},
        {"product", [](auto* p, auto* q, auto* to) { product_fp(p, q, to, 1); }, 0.1875f},
        {"keep inverse", [](auto* p, auto* q, auto* to) { keep_inverse_fp(p, q, to, 1); }, 0.5625f},
        {"scale and offset", [](auto* p, auto*, auto* to) { scale_offset_fp(p, 1, 2, to, 1); }, 2.5f},
        {"subtract from", [](auto* p, auto*, auto* to) { subtract_plane_from_fp(1, p, to, 1); }, 0.25f},
    };
    for (const auto& c : cases) {
        // Starting from 2 rather than 0 reveals a kernel that mixes in the old destination where
        // it should replace it.
        float to = r;
        c.run(&p, &q, &to);
        EXPECT_EQ(to, c.expected) << c.name;
    }
}

TEST(float_kernels, colour)
{
    // Each column is a pixel: pure blue, pure green and a middle grey.
    float b[] = {1, 0, 0.5f};
    float g[] = {0, 1, 0.5f};
    float r[] = {0, 0, 0.5f};
    const color_fp key{.alpha = 1, .red = 0, .green = 1, .blue = 0};
    float matte[] = {9, 9, 9};
    // The distances from the green key are 2, 0 and 1.5, and half of each is the matte.
    key_matte_fp(b, g, r, matte, key, 1, 0, 3);
    EXPECT_EQ(std::vector<float>(matte, matte + 3), (std::vector<float>{1, 0, 0.75f}));
    // Builds on the matte from the call above. Tolerance 1 gives 0.5, -0.5 and 0.25; the negative
    // one becomes 0, and each is below or equal to what was there.
    key_matte_min_fp(b, g, r, matte, key, 1, 1, 3);
    EXPECT_EQ(std::vector<float>(matte, matte + 3), (std::vector<float>{0.5f, 0, 0.25f}));

    float swapped[3][3] = {{1, 2, 3}, {4, 5, 6}, {7, 8, 9}};
    // The rows select the third plane, the first plane and twice the second. The 1 expected in
    // swapped[1][0] is the old first value, so it also proves that inputs are read before the
    // planes are overwritten.
    color_matrix_fp(swapped[0], swapped[1], swapped[2], {0, 0, 1, 1, 0, 0, 0, 2, 0}, 3);
    EXPECT_EQ(swapped[0][0], 7);
    EXPECT_EQ(swapped[1][0], 1);
    EXPECT_EQ(swapped[2][2], 12);

    // 0x3c00 is 1.0 as a half float, so this is a pure blue pixel and its luma is the blue weight
    // alone.
    std::uint16_t halves[3][1] = {{0x3c00}, {0}, {0}};
    luma_planes_u16(halves[0], halves[1], halves[2], 1);
    EXPECT_EQ(halves[1][0], float_table_index(0.0722f));
    // The planes still hold the original pixels, because the matte kernels only read them. This
    // call overwrites them, so it comes last.
    luma_planes_fp(b, g, r, 3);
    EXPECT_EQ(r[0], 0.0722f);
    EXPECT_EQ(b[1], 0.7152f);
}

TEST(tables, built_from_a_rule_or_looked_up)
{
    // One entry for each possible 16-bit index.
    std::vector<std::uint8_t> table(65536);
    const float values[] = {0.5f, 1.0f, -3.0f};
    std::uint8_t to[3];
    // Negative input gives 0 instead of being converted to an unsigned byte.
    const auto rule = [](float v) { return static_cast<std::uint8_t>(v > 0 ? v * 100 : 0); };
    build_half_table8(rule, table.data());
    floats_through_half_table8(values, table.data(), to, 3);
    EXPECT_EQ(bytes(to, to + 3), (bytes{50, 100, 0}));
    // Overwrites the table built for halves. Each lookup must follow its own build, as the two
    // kinds share this storage.
    build_hi16_table8(rule, table.data());
    floats_through_hi16_table8(values, table.data(), to, 3);
    EXPECT_EQ(bytes(to, to + 3), (bytes{50, 100, 0}));
}

} // namespace
} // namespace img
