#include "player/image/blend_images.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <random>

namespace img {
namespace {

image_fp random_image(int width, int height, bool with_alpha, unsigned seed)
{
    std::mt19937 next(seed);
    std::uniform_real_distribution<float> colour(-0.5f, 2.0f);
    std::uniform_real_distribution<float> cover(0.0f, 1.0f);
    image_fp made = construct_image_fp(width, height, with_alpha);
    for (int i = 0; i < 4; ++i)
        for (float& value : made.planes[i])
            value = i == 3 ? cover(next) : colour(next);
    return made;
}

// One value by the general rule: a source term and a coverage for each alpha type, then the blend.
double blended(alpha_type alpha, blend_type blend, double x, double s, double a, double d)
{
    const double term = alpha == alpha_type::normal ? s * a
                        : alpha == alpha_type::mask ? std::clamp(s, 0.0, a)
                                                    : s;
    const double b = term * x;
    const double k = (alpha == alpha_type::ignore ? 1 : a) * x;
    switch (blend) {
    case blend_type::normal:
        return b + (1 - k) * d;
    case blend_type::add:
        return b + d;
    case blend_type::multiply:
        return (b + 1 - k) * d;
    case blend_type::screen:
        return b + d - b * d;
    case blend_type::difference:
        return std::abs(b - d);
    }
    return 0;
}

TEST(blend_images, every_combination_follows_the_general_rule)
{
    const math::point2<int> position{30, 20}; // cuts the source at the right and at the bottom
    for (int combination = 0; combination < 5 * 4 * 2 * 2 * 2; ++combination) {
        const auto blend = static_cast<blend_type>(combination % 5);
        const auto alpha = static_cast<alpha_type>(combination / 5 % 4);
        const float opacity = combination / 20 % 2 ? 1.0f : 0.3f;
        const bool source_alpha = combination / 40 % 2;
        const bool target_alpha = combination / 80 % 2;
        const image_fp source = random_image(39, 27, source_alpha, 1);
        const image_fp before = random_image(37, 23, target_alpha, 2);
        image_fp target = before;
        blend_images(target, source, position, alpha, blend, opacity);

        const alpha_type used = source_alpha ? alpha : alpha_type::ignore;
        for (int y = 0; y < 23; ++y) {
            for (int x = 0; x < 37; ++x) {
                const int at = y * 37 + x;
                const int from = (y - 20 + 13) * 39 + x - 30 + 19;
                const bool covered = x >= 30 - 19 && y >= 20 - 13;
                const double a = covered && source_alpha ? source.planes[3][from] : 1;
                for (int i = 0; i < (target_alpha ? 4 : 3); ++i) {
                    double expected = before.planes[i][at];
                    if (covered && i < 3)
                        expected = blended(used, blend, opacity, source.planes[i][from], a, expected);
                    else if (covered && blend == blend_type::normal)
                        expected = blended(alpha_type::pm, blend, opacity, used == alpha_type::ignore ? 1 : a,
                                           used == alpha_type::ignore ? 1 : a, expected);
                    ASSERT_NEAR(target.planes[i][at], expected, 1e-5)
                        << "blend " << combination % 5 << ", alpha " << combination / 5 % 4 << ", opacity "
                        << opacity << ", plane " << i << " at " << x << ", " << y;
                }
            }
        }
    }
}

TEST(blend_images, values_that_are_no_colours)
{
    const float nan = std::numeric_limits<float>::quiet_NaN();
    const float inf = std::numeric_limits<float>::infinity();
    const struct {
        const char* what;
        alpha_type alpha;
        blend_type blend;
        float s, a, d, expected;
    } cases[] = {
        {"an opaque picture hides a broken one", alpha_type::ignore, blend_type::normal, 0.5f, 1, nan, 0.5f},
        {"highlights stay", alpha_type::pm, blend_type::add, inf, 1, 1, inf},
        {"a mask's broken colour is black", alpha_type::mask, blend_type::normal, nan, 0.5f, 1, 0.5f},
        {"a mask's colour ends at its alpha", alpha_type::mask, blend_type::normal, inf, 0.5f, 0, 0.5f},
        {"what isn't a number shows", alpha_type::pm, blend_type::normal, nan, 1, 0, nan},
    };
    for (const auto& c : cases) {
        for (const int width : {1, 9}) {
            image_fp source = construct_image_fp(width, 1, true);
            image_fp target = construct_image_fp(width, 1, false);
            fill_image_fp(source, c.s, c.s, c.s, c.a);
            fill_image_fp(target, c.d, c.d, c.d, 0);
            blend_images(target, source, {width / 2, 0}, c.alpha, c.blend);
            for (const float value : target.planes[2])
                EXPECT_TRUE(value == c.expected || (std::isnan(value) && std::isnan(c.expected))) << c.what;
        }
    }
}

TEST(blend_images, draws_nothing_without_an_overlap_or_a_known_type)
{
    const image_fp source = random_image(8, 8, true, 1);
    const image_fp before = random_image(20, 20, true, 2);
    const math::rect<int> no_columns{10, 10, 10, 20};
    const math::rect<int> turned{15, 15, 5, 5};
    const int far = std::numeric_limits<int>::max();
    const struct {
        math::point2<int> position;
        int alpha, blend;
        const math::rect<int>* clip;
    } cases[] = {
        {{10, 10}, 1, 0, &no_columns}, {{10, 10}, 1, 0, &turned},  {{-4, 10}, 1, 0, nullptr},
        {{24, 10}, 1, 0, nullptr},     {{10, far}, 1, 0, nullptr}, {{-far - 1, 10}, 1, 0, nullptr},
        {{10, 10}, 1, 5, nullptr},     {{10, 10}, 4, 0, nullptr},  {{10, 10}, -1, 0, nullptr},
    };
    for (const auto& c : cases) {
        image_fp target = before;
        blend_images(target, source, c.position, static_cast<alpha_type>(c.alpha),
                     static_cast<blend_type>(c.blend), 1, c.clip);
        EXPECT_EQ(target.planes, before.planes) << c.position.x << ", " << c.position.y;
    }
}

} // namespace
} // namespace img
