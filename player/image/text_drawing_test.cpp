/*
 * Draws text into a small BGRA image and checks which pixels come out inked, so the expectations
 * rest on measured sizes and bounding boxes, not on stored pictures. Each test gets its own target
 * from the fixture; within a test the target has to be cleared between drawings, or the ink of the
 * previous one would count. Fonts come either straight from make_font or by a registered name, and
 * both ways must give the same pixels.
 */
#include "player/image/text_drawing.h"

#include <QFont>
#include <QGuiApplication>
#include <gtest/gtest.h>

#include <algorithm>

namespace img {
namespace {

constexpr lib::color white{255, 255, 255, 255};
constexpr lib::color red{255, 255, 0, 0};

class text : public testing::Test
{
  protected:
    static void SetUpTestSuite()
    {
        // Qt keeps references to argc and argv for as long as the application lives, so they have
        // to be static as well.
        static int argc = 1;
        static char name[] = "test";
        static char* argv[] = {name, nullptr};
        static const auto* const application = new QGuiApplication(argc, argv); // until the end
        ASSERT_TRUE(application);
    }

    // The smallest rectangle around all pixels of which a plane holds something.
    static math::rect<int> inked(const image& image, int plane = 3)
    {
        // Starts inside out, so that the first inked pixel sets all four sides. Without ink it
        // stays {300, 200, 0, 0} for this target, which counts as empty.
        math::rect<int> area{image.width, image.height, 0, 0};
        for (int y = 0; y < image.height; ++y) {
            for (int x = 0; x < image.width; ++x) {
                if (image.planes[plane][y * image.width + x] == 0) continue;
                area = {std::min(area.left, x), std::min(area.top, y), std::max(area.right, x + 1),
                        std::max(area.bottom, y + 1)};
            }
        }
        return area;
    }

    const font sans = make_font("Arial", 20, false, false);
    image target = construct_image("BGRA", 8, 300, 200);
};

TEST_F(text, lies_where_its_alignment_says)
{
    const std::u16string word = u"HHHH";
    const auto size = measure_text_in_font(word, 0, sans);
    EXPECT_GT(size.x, 40);
    EXPECT_GT(size.y, 15);
    for (const int wrap : {0, 250}) {
        for (const int align : {0, 1, 2}) {
            fill_image(target, 0, 0, 0, 0);
            draw_text_in_font(word, wrap, sans, target, {150, 100}, white, align, align);
            const auto found = inked(target);
            // Half the box per alignment step: at a width of 61 the left side is at 150, 120 or
            // 89. The size measured without wrapping holds for the wrap width of 250 too, since a
            // box is as wide as its lines and not as the wrap width.
            const int left = 150 - align * size.x / 2;
            const int top = 100 - align * size.y / 2;
            EXPECT_GE(found.left, left) << align;
            // Letters keep a little space at their sides, hence the tolerance of 4 pixels inwards;
            // none is allowed outwards.
            EXPECT_LE(found.left, left + 4) << align;
            EXPECT_GE(found.right, left + size.x - 4) << align;
            EXPECT_LE(found.right, left + size.x) << align;
            EXPECT_GE(found.top, top) << align;
            EXPECT_LE(found.bottom, top + size.y) << align;
        }
    }
}

TEST_F(text, outline_and_shadow_are_shifted_copies)
{
    const auto drawn = [&](lib::color outline, lib::color shadow) {
        fill_image(target, 0, 0, 0, 0);
        draw_text_in_font(u"H", 0, sans, target, {100, 100}, white, 0, 0, outline, shadow);
        return inked(target);
    };
    const auto bare = drawn(no_color, no_color);
    const auto around = [&](int before, int after) {
        return math::rect<int>{bare.left - before, bare.top - before, bare.right + after,
                               bare.bottom + after};
    };
    // The shadow lies one pixel to the right and below, the outline one pixel all around. With
    // both, the outline casts the shadow too, so the ink grows by 1 before and 2 after.
    EXPECT_EQ(drawn(no_color, red), around(0, 1));
    EXPECT_EQ(drawn(red, no_color), around(1, 1));
    EXPECT_EQ(drawn(red, red), around(1, 2));
}

TEST_F(text, of_any_size_shows_the_part_that_is_on_the_image)
{
    const std::u16string endless(5000, u'H');
    const auto size = measure_text_in_font(endless, 0, sans);
    EXPECT_GT(size.x, 50000);
    draw_text_in_font(endless, 0, sans, target, {290, 50}, white, 2, 0); // its end
    EXPECT_LT(inked(target).left, 16);
    EXPECT_GT(inked(target).right, 280);

    fill_image(target, 0, 0, 0, 0);
    // At this size the glyph is far larger than the image, and a single pixel in the centre is
    // enough to show that the visible part was drawn.
    draw_text_in_font(u"I", 0, make_font("Arial", 5000, false, false), target, {150, 100}, white, 1, 1);
    EXPECT_EQ(target.planes[0][100 * 300 + 150], 255); // the middle of the letter's stem

    fill_image(target, 0, 0, 0, 0);
    // With these alignments the box starts left of and above the position, so its top would be
    // below the smallest int. The sum must not wrap around and bring the text onto the image.
    draw_text_in_font(u"H", 0, sans, target, {2147483647, -2147483647 - 1}, white, 2, 2);
    draw_text_in_font(u"", 0, sans, target, {50, 50}, white, 0, 0);
    EXPECT_TRUE(inked(target).empty());
}

TEST_F(text, wraps_between_words_and_never_within)
{
    const auto line = measure_text_in_font(u"wide words", 0, sans);
    // Five pixels too few for the whole line, so it has to break at the space.
    const auto wrapped = measure_text_in_font(u"wide words", line.x - 5, sans);
    EXPECT_GE(wrapped.y, 2 * line.y - 4);
    // A single word can't be broken, so a wrap width of 3 leaves its box as wide as without
    // wrapping.
    EXPECT_EQ(measure_text_in_font(u"words", 3, sans).x, measure_text_in_font(u"words", 0, sans).x);
}

TEST_F(text, is_shortened_in_its_middle)
{
    register_font("test", sans);
    register_font("test", make_font("Arial", 200, false, false)); // the first one stays
    // Limits are measured with the same font that fit_text uses, so the expected texts don't
    // depend on the real widths of its glyphs.
    const auto width = [](std::u16string_view t) { return measure_text(t, 0, "test").x; };
    // A text exactly as wide as the limit still fits and stays whole.
    EXPECT_EQ(fit_text(u"0123456789", "test", width(u"0123456789")), u"0123456789");
    EXPECT_EQ(fit_text(u"0123456789", "test", width(u"012..6789")), u"012..6789");
    // The camera is one character of two UTF-16 units. It has to go as a whole: the front part
    // ends before it, not between its halves.
    EXPECT_EQ(fit_text(u"ab\U0001F3A5cdefgh", "test", width(u"ab..efgh")), u"ab..efgh");
    EXPECT_EQ(fit_text(std::u16string(40, u'H'), "test", width(u"HH")), u"HH");
    // Nothing fits into one pixel, and half of a pair must not be left over either.
    EXPECT_EQ(fit_text(u"\U0001F3A5", "test", 1), u"");
}

// Texts of the interface are kept from one repaint to the next.
TEST_F(text, with_a_named_font_looks_the_same_every_time)
{
    register_font("kept", sans);
    const std::u16string words = u"some words, in two lines";
    for (const int align : {0, 1, 2}) {
        // The last two positions push parts of the text over the edges. Later positions reuse what
        // was kept, so clipping at one must not show at another.
        for (const math::point2<int> at : {math::point2<int>{150, 100}, {3, 190}, {299, -4}}) {
            fill_image(target, 0, 0, 0, 0);
            draw_text_in_font(words, 120, sans, target, at, white, align, align, red);
            // The first pass may have to prepare the text, the second finds it kept; both must
            // equal the direct drawing.
            for (int i = 0; i < 2; ++i) {
                image again = construct_image("BGRA", 8, 300, 200);
                draw_text(words, 120, "kept", again, at, white, align, align, red);
                EXPECT_TRUE(again.planes == target.planes) << align;
            }
        }
    }
}

TEST_F(text, fonts_have_names_in_any_language)
{
    EXPECT_EQ(make_font("ヒラギノ", 12, true, true)->family(), QString::fromUtf8("ヒラギノ"));
    // Sizes below one pixel are raised to 1.
    EXPECT_EQ(make_font("Arial", -5, false, false)->pixelSize(), 1);
}

} // namespace
} // namespace img
