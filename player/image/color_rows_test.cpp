#include "player/image/color_rows.h"
#include "player/image/ticks.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace img {
namespace {

// Nine pixels: a group of eight and one more.
TEST(color_rows, colour_behind_transparent_pixels)
{
    const struct {
        int alpha, color_alpha, expected;
    } cases[] = {{0, 255, 200}, {255, 255, 100}, {128, 255, 150},
                 {0, 0, 100},   {0, 128, 150},   {255, 128, 100}};
    for (const auto& c : cases) {
        image bytes = construct_image("BGRA", 8, 9, 1);
        fill_image(bytes, 100, 100, 100, static_cast<std::uint8_t>(c.alpha));
        fill_behind_row(bytes, 0, 9, {static_cast<std::uint8_t>(c.color_alpha), 200, 200, 200});
        image_fp floats = construct_image_fp(9, 1, true);
        fill_image_fp(floats, 100, 100, 100, c.alpha / 255.0f);
        fill_behind_row_fp(floats, 0, 9, {c.color_alpha / 255.0f, 200, 200, 200});
        for (const int x : {0, 8}) {
            EXPECT_NEAR(bytes.planes[1][x], c.expected, 1) << c.alpha << " before " << c.color_alpha;
            EXPECT_NEAR(floats.planes[1][x], c.expected, 0.5) << c.alpha << " before " << c.color_alpha;
        }
        EXPECT_EQ(bytes.planes[3][0], c.alpha);
    }
}

TEST(color_rows, planes_and_backgrounds)
{
    image_fp front = construct_image_fp(3, 1, true);
    fill_image_fp(front, 9, 9, 9, 0.5f);
    fill_color_planes_row(front, 1, 1, {.alpha = 1, .red = 0, .green = 0.5f, .blue = 0});
    EXPECT_EQ(front.planes[1][1], 0.5f);
    EXPECT_EQ(front.planes[1][2], 9);
    EXPECT_EQ(front.planes[2][1], 9);

    image_fp background = construct_image_fp(1, 1, false);
    fill_image_fp(background, 4, 4, 4, 0);
    composite_over_row_fp(front, 1, background, 0, 1);
    EXPECT_EQ(front.planes[1][1], 2.5f);
    EXPECT_EQ(front.planes[3][1], 0.5f);
}

TEST(ticks, are_centred_on_their_point)
{
    EXPECT_EQ(rect_around_point({10, 10}, 5, 4), (math::rect<int>{8, 8, 13, 12}));
    EXPECT_TRUE(rect_around_point({10, 10}, 0, 1).empty());

    const lib::color white{255, 255, 255, 255};
    image target = construct_image("BGR", 8, 20, 20);
    const auto drawn = [&] {
        const auto count = std::ranges::count(target.planes[0], 255);
        fill_image(target, 0, 0, 0, 0);
        return count;
    };
    draw_horizontal_tick(target, {10, 3}, 5, white);
    EXPECT_EQ(target.planes[0][3 * 20 + 12], 255);
    EXPECT_EQ(drawn(), 5);
    draw_vertical_tick(target, {10, 0}, 6, white);
    EXPECT_EQ(drawn(), 3);
    draw_horizontal_tick_clipped(target, {10, 3}, 5, white, {0, 0, 10, 20});
    EXPECT_EQ(drawn(), 2);
    draw_vertical_tick_clipped(target, {10, 3}, 5, white, {11, 0, 20, 20});
    EXPECT_EQ(drawn(), 0);
}

} // namespace
} // namespace img
