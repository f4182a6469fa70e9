/*
 * Draws marks, tiles, colours and grids into small pictures and reads back single values, mostly
 * from the first plane alone, since the marks are white and show in every plane. Most tests call
 * the drawing functions directly. One uses marks drawn on an 8-bit canvas as the expectation for
 * those that render_frame puts into a float picture.
 */
#include "player/views/rectangles.h"

#include "player/views/composition_testing.h"
#include "player/views/render_frame.h"

#include <gtest/gtest.h>

namespace views {
namespace {

constexpr lib::color opaque_white{255, 255, 255, 255};

img::image canvas_of(int width, int height)
{
    return img::construct_image("BGRA", 8, width, height);
}

TEST(rectangles, safe_areas_are_marked_inside_the_picture)
{
    img::image target = canvas_of(220, 120);
    const rect all{0, 0, 220, 120};
    // The outlines lie one pixel outside their areas: 80 percent of 200 is 160, so the left line
    // for titles is at 110 - 80 - 1 = 29. Row 40 misses the ticks, and row 60 runs along them.
    draw_safe_area_marks(target, {110, 60}, 200, 100, 1, opaque_white, true, all);
    const auto lit = [&](int x, int y) { return target.planes[0][y * 220 + x] == 255; };
    EXPECT_TRUE(lit(110, 60));
    EXPECT_TRUE(lit(110 - 11, 60)); // a cross of 23
    EXPECT_FALSE(lit(110 - 12, 60));
    EXPECT_TRUE(lit(110 - 81, 40));     // titles: 80 percent and two pixels
    EXPECT_TRUE(lit(110 - 91, 40));     // action: 90 percent
    EXPECT_TRUE(lit(110 - 81 + 6, 60)); // ticks reach into the inner rectangle
    EXPECT_FALSE(lit(110 - 81 + 7, 60));
    EXPECT_TRUE(lit(110 - 101, 9)); // corners of the whole
    EXPECT_TRUE(lit(110 - 101 + 10, 9));
    EXPECT_FALSE(lit(110 - 101 + 11, 9));
}

// Layers' marks are drawn a few rows at a time.
TEST(rectangles, marks_of_layers_are_whole)
{
    jiv::state document;
    track_info layer = plain_layer(100, 60, {0, 0, 0, 255});
    layer.border_color = opaque_white;
    layer.pos = {3, -2};
    document.tracks_ = {layer};
    img::image expected = canvas_of(130, 90);
    const rect all{0, 0, 130, 90};
    // The middle of the picture is 65, 45, and the layer's position moves that by 3, -2. Half of
    // 100 x 60 to each side gives the outline used below.
    const point centre{68, 43};

    const auto same_as_expected = [&] {
        img::image_fp out = img::construct_image_fp(130, 90, true);
        render_frame(document, out, 0, false);
        // Only lit or unlit is compared, because one picture holds floats and the other bytes. The
        // layer is black, so just its marks count as lit.
        for (int i = 0; i < 130 * 90; ++i)
            if ((out.planes[0][i] > 0) != (expected.planes[0][i] > 0)) return false;
        return true;
    };
    document.layer_at(0).safe_area = true;
    draw_safe_area_marks(expected, centre, 100, 60, 1, opaque_white, true, all);
    EXPECT_TRUE(same_as_expected());
    document.layer_at(0).border = true; // in place of the corners
    expected = canvas_of(130, 90);
    draw_safe_area_marks(expected, centre, 100, 60, 1, opaque_white, false, all);
    draw_clipped_outline(expected, {18, 13, 118, 73}, all, opaque_white);
    EXPECT_TRUE(same_as_expected());
}

TEST(rectangles, tiles_and_colours_lie_behind_what_is_there)
{
    img::image_fp picture = img::construct_image_fp(4, 1, true);
    picture.planes[0][1] = picture.planes[3][1] = 0.5f;
    picture.planes[3][2] = 1;
    img::image_fp tile = img::construct_image_fp(2, 1, false);
    tile.origin_x = 0;
    tile.planes[0][0] = 1;
    img::image_fp tiled = picture;
    const rect clip{0, 0, 3, 1};
    // The tile's 1 falls on columns -1, 1 and 3. Column 1 is half covered and gets 0.5 + 0.5 * 1 =
    // 1, column 2 is opaque, and column 3 is cut off by the clip.
    tile_under_image(tiled, tile, {-1, 0}, &clip);
    EXPECT_EQ(std::vector(tiled.planes[0].begin(), tiled.planes[0].end()), (std::vector<float>{0, 1, 0, 0}));

    paint_behind_rect_fp(picture, {0, 0, 9, 9}, opaque_white);
    EXPECT_EQ(std::vector(picture.planes[0].begin(), picture.planes[0].end()),
              (std::vector<float>{1, 0.75f, 0, 1}));
}

// At 5 percent, lines are four pixels apart; any closer they would cover everything.
TEST(rectangles, grid_has_lines_from_five_percent_on)
{
    for (const double zoom : {0.04, 0.05}) {
        img::image target = canvas_of(9, 9);
        draw_grid(target, 9, {1, 1}, zoom, zoom, {0, 0, 9, 9});
        // Lines run through 1 and 5, so column 5 of row 2 is on one, while column 4 lies between
        // them.
        EXPECT_EQ(target.planes[0][2 * 9 + 5] > 0, zoom == 0.05);
        EXPECT_EQ(target.planes[0][2 * 9 + 4], 0);
    }
}

} // namespace
} // namespace views
