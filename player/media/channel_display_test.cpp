#include "player/media/channel_display.h"
#include "player/media/color_key_rows.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <vector>

namespace {

using view = channel_view;
using bytes = std::array<int, 3>; // blue, green, red

constexpr view all_views[] = {view::b_grayscale, view::b_color,  view::b_hidden,    view::g_grayscale,
                              view::g_color,     view::g_hidden, view::r_grayscale, view::r_color,
                              view::r_hidden,    view::rgb,      view::alpha,       view::luma};

TEST(channel_display, planes_of_bytes_and_floats)
{
    const bytes expected[] = {{10, 10, 10}, {10, 0, 0},   {0, 20, 30},  {20, 20, 20},
                              {0, 20, 0},   {10, 0, 30},  {30, 30, 30}, {0, 0, 30},
                              {10, 20, 0},  {10, 20, 30}, {40, 40, 40}, {21, 21, 21}};
    for (const view v : all_views) {
        const bytes& wanted = expected[static_cast<int>(v)];
        img::image picture = img::construct_image("BGRA", 8, 3, 2);
        img::fill_image(picture, 10, 20, 30, 40);
        channel_display_filter(picture, v);
        img::image_fp floats = img::construct_image_fp(3, 2, true);
        img::fill_image_fp(floats, 10, 20, 30, 40);
        channel_display_filter_fp(floats, v);
        for (int k = 0; k < 3; ++k) {
            EXPECT_EQ(picture.planes[k][5], wanted[k]) << static_cast<int>(v) << " " << k;
            EXPECT_NEAR(floats.planes[k][5], wanted[k], 0.5) << static_cast<int>(v) << " " << k;
        }
        EXPECT_EQ(picture.planes[3][5], 40);
        EXPECT_EQ(floats.planes[3][5], 40);
    }
}

TEST(channel_display, pictures_without_some_channels)
{
    img::image opaque = img::construct_image("BGR", 8, 1, 1);
    img::fill_image(opaque, 10, 20, 30, 0);
    channel_display_filter(opaque, view::alpha);
    EXPECT_EQ(opaque.planes[2][0], 0);

    // Alpha follows the grey plane here, where green is in other pictures.
    for (const view v : {view::b_color, view::g_hidden, view::luma, view::r_grayscale, view::alpha}) {
        img::image grey = img::construct_image("LA", 8, 1, 1);
        grey.planes[0][0] = 50;
        grey.planes[1][0] = 60;
        channel_display_filter(grey, v);
        EXPECT_EQ(grey.planes[0][0], v == view::alpha ? 60 : 50);
        EXPECT_EQ(grey.planes[1][0], 60);
    }
    img::image nothing;
    channel_display_filter(nothing, view::luma);
}

// The words of films: red, green and blue codes of 10 bits, the lowest two bits unused.
TEST(channel_display, packed_words)
{
    const auto word = [](unsigned red, unsigned green, unsigned blue) {
        return red << 22 | green << 12 | blue << 2;
    };
    struct {
        view shown;
        std::uint32_t expected;
    } const cases[] = {
        {view::b_grayscale, word(500, 500, 500)}, {view::b_color, word(0, 0, 500)},
        {view::b_hidden, word(700, 600, 0)},      {view::g_grayscale, word(600, 600, 600)},
        {view::g_color, word(0, 600, 0)},         {view::g_hidden, word(700, 0, 500)},
        {view::r_grayscale, word(700, 700, 700)}, {view::r_color, word(700, 0, 0)},
        {view::r_hidden, word(0, 600, 500)},
    };
    for (const char name : {'u', 'U', 'W'}) {
        const auto film = [&] {
            img::image picture = img::construct_image(std::string_view(&name, 1), 32, 1, 1);
            const std::uint32_t stored = word(700, 600, 500);
            const std::uint32_t value = name == 'U' ? __builtin_bswap32(stored) : stored;
            std::memcpy(picture.planes[0].data(), &value, 4);
            return picture;
        };
        const auto value_of = [](const img::image& picture) {
            std::uint32_t value;
            std::memcpy(&value, picture.planes[0].data(), 4);
            return value;
        };
        for (const auto& c : cases) {
            img::image picture = film();
            channel_display_filter(picture, c.shown);
            EXPECT_EQ(value_of(picture), c.expected) << static_cast<int>(c.shown);
            EXPECT_EQ(picture.names[0], name == 'U' ? 'u' : name);
        }
        img::image luma = film();
        channel_display_filter(luma, view::luma);
        const std::uint32_t grey = value_of(luma) >> 22;
        EXPECT_EQ(value_of(luma), word(grey, grey, grey));
        EXPECT_NEAR(grey, 615, 10);

        img::image alpha = film();
        alpha.frame = 7;
        channel_display_filter(alpha, view::alpha);
        EXPECT_EQ(alpha.bits[0], 8);
        EXPECT_EQ(alpha.planes[1][0], 0);
        EXPECT_EQ(alpha.frame, 7);
    }
}

TEST(color_keys, follow_their_formula_in_rows_of_any_length)
{
    struct {
        lib::color key;
        int slope, tolerance;
    } const keys[] = {
        {{255, 0, 255, 0}, 6, 48}, {{255, 9, 8, 7}, 42, 0}, {{255, 0, 0, 0}, 42, 765}, {{}, 0, 3}};
    std::vector<std::uint8_t> planes[3];
    std::uint32_t noise = 1;
    for (auto& plane : planes)
        for (int i = 0; i < 77; ++i)
            plane.push_back(static_cast<std::uint8_t>((noise = noise * 1664525 + 1013904223) >> 24));
    for (auto& plane : planes)
        plane[0] = 0;
    planes[0][1] = planes[2][1] = 0, planes[1][1] = 155; // 100 from green
    for (const auto& k : keys) {
        std::vector<std::uint8_t> alpha(77, 9), least(77, 100);
        color_key_alpha(planes[0].data(), planes[1].data(), planes[2].data(), alpha.data(), 76, k.key,
                        k.slope, k.tolerance);
        color_key_alpha_min(planes[0].data(), planes[1].data(), planes[2].data(), least.data(), 76, k.key,
                            k.slope, k.tolerance);
        for (int i = 0; i < 76; ++i) {
            const int distance = std::abs(planes[0][i] - k.key.blue) + std::abs(planes[1][i] - k.key.green) +
                                 std::abs(planes[2][i] - k.key.red);
            const int expected = std::clamp((distance - k.tolerance) * k.slope / 2, 0, 255);
            ASSERT_EQ(alpha[i], expected) << i;
            ASSERT_EQ(least[i], std::min(expected, 100)) << i;
        }
        EXPECT_EQ(alpha[76], 9);
        EXPECT_TRUE(k.slope != 6 || alpha[1] == 156);
    }
}

} // namespace
