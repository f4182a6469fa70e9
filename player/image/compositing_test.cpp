#include "player/image/compositing.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <string>
#include <vector>

namespace img {
namespace {

using bytes = std::vector<int>;

// Two rows of eleven pixels: eight are drawn as a group, the rest one by one.
image plain(std::string_view names, int blue, int green, int red, int alpha)
{
    image made = construct_image(names, 8, 11, 2);
    fill_image(made, static_cast<std::uint8_t>(blue), static_cast<std::uint8_t>(green),
               static_cast<std::uint8_t>(red), static_cast<std::uint8_t>(alpha));
    return made;
}

bytes pixel(const image& image, int x, int y)
{
    bytes values;
    for (const byte_plane& plane : image.planes)
        if (!plane.empty()) values.push_back(plane[y * image.width + x]);
    return values;
}

TEST(compositing, one_pixel_of_each_operation)
{
    const math::point2<int> corner{0, 0};
    const image clear = plain("BGRA", 10, 20, 30, 40);
    const image half = plain("BGRA", 100, 50, 0, 128);
    const image opaque = plain("BGR", 100, 50, 0, 0);
    const image grey = plain("L", 100, 0, 0, 0);
    const image white = plain("L", 255, 0, 0, 0);
    const image black = plain("L", 0, 0, 0, 0);
    image out;
    const struct {
        const char* what;
        std::function<void()> draw;
        bytes expected;
    } cases[] = {
        {"fill",
         [&] {
             fill_rect(out, {0, 0, 11, 2}, {255, 3, 2, 1});
         },
         {1, 2, 3, 255}},
        {"fill with nothing",
         [&] {
             fill_rect(out, {0, 0, 11, 2}, {0, 3, 2, 1});
         },
         {10, 20, 30, 40}},
        {"fill by half",
         [&] {
             fill_rect(out, {0, 0, 11, 2}, {128, 200, 200, 200});
         },
         {104, 109, 114, 147}},
        {"darken",
         [&] {
             multiply_rect(out, {0, 0, 11, 2}, {0, 76, 76, 255});
         },
         {10, 5, 8, 40}},
        {"over", [&] { composite_image(out, half, corner); }, {104, 59, 14, 147}},
        {"opaque source", [&] { composite_image(out, opaque, corner); }, {100, 50, 0, 255}},
        {"grey lights up", [&] { composite_image(out, grey, corner); }, {106, 112, 118, 124}},
        {"white is white", [&] { composite_image(out, white, corner); }, {255, 255, 255, 255}},
        {"black is nothing", [&] { composite_image(out, black, corner); }, {10, 20, 30, 40}},
        {"no opacity", [&] { composite_image_with_opacity(out, half, corner, 0); }, {10, 20, 30, 40}},
        {"faded", [&] { composite_image_with_opacity(out, half, corner, 128); }, {57, 40, 22, 94}},
        {"faded opaque source",
         [&] { composite_image_with_opacity(out, opaque, corner, 128); },
         {55, 35, 15, 148}},
        {"mask",
         [&] {
             composite_mask_in_color(out, half, corner, {255, 0, 0, 255}, 3);
         },
         {133, 10, 15, 147}},
        {"faded mask",
         [&] {
             composite_mask_in_color(out, half, corner, {128, 0, 0, 255}, 3);
         },
         {71, 15, 22, 94}},
    };
    for (const auto& c : cases) {
        out = clear;
        c.draw();
        for (const int x : {0, 7, 10}) {
            const bytes found = pixel(out, x, 1);
            for (std::size_t i = 0; i < 4; ++i)
                EXPECT_NEAR(found[i], c.expected[i], 1) << c.what << ", plane " << i;
        }
    }
}

// Which pixels changed, as a picture.
std::string changed(const image& before, const image& after)
{
    std::string rows;
    for (int y = 0; y < after.height; ++y) {
        for (int x = 0; x < after.width; ++x)
            rows += pixel(after, x, y) == pixel(before, x, y) ? '.' : '#';
        rows += '\n';
    }
    return rows;
}

TEST(compositing, touches_only_what_is_covered)
{
    const image before = construct_image("BGRA", 8, 6, 4);
    image stamp = construct_image("BGRA", 8, 4, 3);
    fill_image(stamp, 9, 9, 9, 9);
    stamp.attributes = {1, 1};
    image spanned = stamp;
    spanned.spans[3] = {{1, 2}, {0, 0}, {-5, 99}}; // the last one comes from a damaged file
    image stale = stamp;
    stale.spans[3] = {{0, 1}}; // not one for each row
    const math::rect<int> clip{2, 1, 4, 100};
    const lib::color white{255, 255, 255, 255};
    image out;
    const struct {
        const char* what;
        std::function<void()> draw;
        const char* expected;
    } cases[] = {
        {"rectangle",
         [&] {
             fill_rect(out, {4, -3, 99, 2}, white);
         },
         "....##\n....##\n......\n......\n"},
        {"left of it",
         [&] {
             fill_rect(out, {-4, 0, 0, 2}, white);
         },
         "......\n......\n......\n......\n"},
        {"turned round",
         [&] {
             fill_rect(out, {4, 2, 1, 0}, white);
         },
         "......\n......\n......\n......\n"},
        {"at its origin",
         [&] {
             composite_image(out, stamp, {2, 1});
         },
         ".####.\n.####.\n.####.\n......\n"},
        {"over the corner",
         [&] {
             composite_image(out, stamp, {0, 4});
         },
         "......\n......\n......\n###...\n"},
        {"clipped",
         [&] {
             composite_image(out, stamp, {2, 1}, &clip);
         },
         "......\n..##..\n..##..\n......\n"},
        {"spans",
         [&] {
             composite_image(out, spanned, {2, 1});
         },
         "..#...\n......\n.####.\n......\n"},
        {"clipped spans",
         [&] {
             composite_image(out, spanned, {2, 1}, &clip);
         },
         "......\n......\n..##..\n......\n"},
        {"stale spans",
         [&] {
             composite_image(out, stale, {2, 1});
         },
         ".####.\n.####.\n.####.\n......\n"},
        {"mask",
         [&] {
             composite_mask_in_color(out, spanned, {2, 1}, white, 3);
         },
         "..#...\n......\n.####.\n......\n"},
        {"no such plane",
         [&] {
             composite_mask_in_color(out, stamp, {2, 1}, white, 8);
         },
         "......\n......\n......\n......\n"},
    };
    for (const auto& c : cases) {
        out = before;
        c.draw();
        EXPECT_EQ(changed(before, out), c.expected) << c.what;
    }
}

TEST(compositing, images_of_other_kinds_do_no_harm)
{
    const image colour = plain("BGRA", 1, 2, 3, 255);
    image grey = plain("L", 7, 0, 0, 0);
    composite_image(grey, colour, {0, 0});
    composite_image_with_opacity(grey, colour, {0, 0}, 300);
    composite_mask_in_color(grey, colour, {0, 0}, {255, 5, 5, 5}, 3);
    fill_rect(grey, {0, 0, 11, 2}, {255, 5, 5, 5});
    EXPECT_EQ(pixel(grey, 10, 1), (bytes{5}));

    image packed = construct_image("W", 32, 11, 2);
    image halves = construct_image("BGR", 16, 11, 2);
    for (image* other : {&packed, &halves}) {
        const image before = *other;
        fill_rect(*other, {0, 0, 11, 2}, {255, 5, 5, 5});
        composite_image(*other, colour, {0, 0});
        EXPECT_EQ(other->planes, before.planes);
        image target = colour;
        composite_image(target, *other, {0, 0});
        EXPECT_EQ(target.planes, colour.planes);
    }
}

TEST(compositing, part_of_a_float_row)
{
    image_fp row = construct_image_fp(5, 1, true);
    fill_row_fp({.alpha = 0.5f, .red = 1, .green = 0.5f, .blue = 0}, row, 1, 3);
    const float cover[] = {0, 0.5f, 0.5f, 0.5f, 0};
    EXPECT_TRUE(std::ranges::equal(row.planes[3], cover));
    EXPECT_EQ(row.planes[2][3], 0.5f);
    EXPECT_EQ(row.planes[1][1], 0.25f);
    fill_row_fp({.alpha = 1, .red = 3, .green = 0, .blue = 0}, row, 0, 1);
    EXPECT_EQ(row.planes[2][0], 3);
    EXPECT_EQ(row.planes[3][0], 1);
}

} // namespace
} // namespace img
