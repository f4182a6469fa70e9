/*
 * Checks the row converters against results worked out by hand or by a plain loop. Most outputs go
 * into planes that are one entry longer than the row, whose last entry must keep its value. Row
 * lengths include odd ones, since those take a separate path in the video converters.
 */
#include "player/image/packed_rows.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

namespace {

using bytes = std::vector<std::uint8_t>;

bytes random_bytes(std::size_t count)
{
    // A fixed seed gives the same bytes on each run, so that a failure can be repeated.
    std::mt19937 random(7);
    bytes result(count);
    for (std::uint8_t& b : result)
        b = static_cast<std::uint8_t>(random());
    return result;
}

// Three planes with a guard behind each row, so that a write past the last pixel shows.
struct planes {
    // The last entry of each plane is the guard. Rows that fill fewer than four planes leave the
    // others at 99 throughout, so guards_stand holds for them too.
    explicit planes(std::size_t count) : a(count + 1, 99), b(a), c(a), d(a) {}
    bytes pixel(std::size_t i) const { return {a[i], b[i], c[i]}; }
    bool guards_stand() const { return a.back() == 99 && b.back() == 99 && c.back() == 99 && d.back() == 99; }
    bytes a, b, c, d;
};

TEST(packed_rows, film_codes_go_through_the_table_of_their_channel)
{
    std::vector<std::uint8_t> table8(3072);
    std::vector<float> table32(3072);
    // The float table holds its own indices, so a wrong result tells which entry was read. The
    // byte table wraps at 256 but still gives the three codes below different values: 249, 35 and
    // 36.
    for (std::size_t i = 0; i < 3072; ++i) {
        table8[i] = static_cast<std::uint8_t>(i * 7);
        table32[i] = static_cast<float>(i);
    }
    const int red = 1023, green = 5, blue = 700;
    // The two unused low bits are set, so that they would show if they got into blue.
    const std::uint32_t word = red << 22 | green << 12 | blue << 2 | 3u;
    // The first word differs from the rest, and the checks look at the last pixel of the row.
    const std::uint32_t words[] = {0, word, word, word, word};
    bytes swapped;
    // Written out high byte first by shifts, whatever the machine's own order is.
    for (std::uint32_t w : words)
        for (int shift : {24, 16, 8, 0})
            swapped.push_back(static_cast<std::uint8_t>(w >> shift));

    const bytes expected = {table8[2048 + red], table8[1024 + green], table8[blue]};
    planes native(5), other(5);
    img::packed10_to_planes8(words, native.a.data(), native.b.data(), native.c.data(), table8.data(), 5);
    img::packed10be_to_planes8(swapped.data(), other.a.data(), other.b.data(), other.c.data(), table8.data(),
                               5);
    EXPECT_EQ(native.pixel(4), expected);
    EXPECT_EQ(other.pixel(4), expected);
    EXPECT_TRUE(native.guards_stand() && other.guards_stand());

    std::vector<float> r(5), g(5), b(5);
    img::packed10_to_planes32(words, r.data(), g.data(), b.data(), table32.data(), 5);
    EXPECT_EQ((std::vector{r[4], g[4], b[4]}), (std::vector<float>{2048 + red, 1024 + green, blue}));
    img::packed10be_to_planes32(swapped.data(), r.data(), g.data(), b.data(), table32.data(), 5);
    EXPECT_EQ((std::vector{r[4], g[4], b[4]}), (std::vector<float>{2048 + red, 1024 + green, blue}));
}

TEST(packed_rows, splits_interleaved_bytes)
{
    for (std::size_t count : {0, 1, 5, 64, 101}) {
        const bytes source = random_bytes(count * 4);
        // The expected plane, picked byte by byte, for a pixel size of `step` bytes.
        const auto every = [&](std::size_t step, std::size_t first) {
            bytes result;
            for (std::size_t i = 0; i < count; ++i)
                result.push_back(source[i * step + first]);
            // The guard is part of the expected plane, so that one comparison covers the values
            // and the end of the row.
            result.push_back(99);
            return result;
        };
        planes of3(count), of4(count), of4x(count);
        img::split_bgr24(source.data(), of3.a.data(), of3.b.data(), of3.c.data(), count);
        img::split_bgra32(source.data(), of4.a.data(), of4.b.data(), of4.c.data(), of4.d.data(), count);
        img::split_bgrx32(source.data(), of4x.a.data(), of4x.b.data(), of4x.c.data(), count);
        EXPECT_EQ(of3.a, every(3, 0));
        EXPECT_EQ(of3.b, every(3, 1));
        EXPECT_EQ(of3.c, every(3, 2));
        EXPECT_EQ(of4.a, every(4, 0));
        EXPECT_EQ(of4.b, every(4, 1));
        EXPECT_EQ(of4.c, every(4, 2));
        EXPECT_EQ(of4.d, every(4, 3));
        EXPECT_EQ(of4x.c, of4.c);
    }
}

TEST(packed_rows, widens_five_bit_colours)
{
    // The words are 0x7fff, 0x0001 and 0xfc00: white, the least blue, and full red with the unused
    // top bit set, which must not change the result.
    const std::uint8_t words[] = {0xff, 0x7f, 0x01, 0x00, 0x00, 0xfc};
    planes out(3);
    img::rgb555_to_planes(words, out.a.data(), out.b.data(), out.c.data(), 3);
    EXPECT_EQ(out.pixel(0), (bytes{255, 255, 255}));
    EXPECT_EQ(out.pixel(1), (bytes{8, 0, 0}));
    EXPECT_EQ(out.pixel(2), (bytes{0, 0, 255}));
}

// The two converters have separate expectations because their factors differ in precision. Black,
// white, an overflow that must be clamped and a strong red are covered. For the third case green
// is 8146 / 64 = 127 in one and 125.3, cut to 125, in the other.
TEST(packed_rows, video_levels_become_blue_green_red)
{
    const struct {
        std::uint8_t y, u, v;
        bytes uyvy, yuv;
    } cases[] = {
        {16, 128, 128, {0, 0, 0}, {0, 0, 0}},
        {235, 128, 128, {255, 255, 255}, {254, 254, 254}},
        {255, 255, 255, {255, 127, 255}, {255, 125, 255}},
        {81, 90, 240, {0, 0, 254}, {0, 0, 254}},
    };
    for (const auto& c : cases) {
        planes packed(2), planar(2);
        // Both pixels get the same light, so either must match the expected colour.
        const std::uint8_t pair[] = {c.u, c.y, c.v, c.y}, y[] = {c.y, c.y};
        img::uyvy_to_planes(pair, packed.a.data(), packed.b.data(), packed.c.data(), 2);
        img::yuv422_to_planes(y, &c.u, &c.v, planar.a.data(), planar.b.data(), planar.c.data(), 2);
        EXPECT_EQ(packed.pixel(0), c.uyvy);
        EXPECT_EQ(packed.pixel(1), c.uyvy);
        EXPECT_EQ(planar.pixel(0), c.yuv);
        EXPECT_EQ(planar.pixel(1), c.yuv);
    }
}

TEST(packed_rows, odd_video_rows_end_with_their_last_pixel)
{
    // Exact sizes: reading beyond them is what the sanitizers would report.
    const bytes row = {90, 81, 240, 81, 90, 81};
    planes out(3);
    img::uyvy_to_planes(row.data(), out.a.data(), out.b.data(), out.c.data(), 3);
    EXPECT_EQ(out.pixel(2), out.pixel(1));
    EXPECT_TRUE(out.guards_stand());

    // Three pixels need two colour samples, the second for the last pixel alone.
    const bytes y(3, 81), u(2, 90), v(2, 240);
    planes planar(3);
    img::yuv422_to_planes(y.data(), u.data(), v.data(), planar.a.data(), planar.b.data(), planar.c.data(), 3);
    EXPECT_EQ(planar.pixel(2), planar.pixel(0));
    EXPECT_TRUE(planar.guards_stand());
}

} // namespace
