#include "player/document/brush_tip.h"
#include "player/document/state.h"

#include <gtest/gtest.h>

namespace {

using jiv::state;

std::vector<std::uint8_t> bytes(const lib::shared_value<img::image>& canvas)
{
    std::vector<std::uint8_t> all;
    for (int plane = 0; plane < 4; plane++)
        all.insert(all.end(), canvas->planes[plane].data(),
                   canvas->planes[plane].data() + canvas->planes[plane].size());
    return all;
}

// The columns that are painted in a row of the first layer's canvas.
std::vector<int> painted_columns(state& document, int row)
{
    std::vector<int> columns;
    const auto canvas = document.layer_at(0).painting(0);
    for (int x = 0; x < canvas->width; x++)
        if (canvas->planes[3][row * canvas->width + x] != 0) columns.push_back(x);
    return columns;
}

TEST(brush, tips_have_a_smooth_edge)
{
    const struct {
        int size, softness, phase_x, side, origin;
        std::vector<int> row_1;
    } cases[] = {
        {2, 0, 0, 5, 2, {0, 242, 242, 0, 0}}, {2, 0, 2, 5, 2, {0, 153, 255, 153, 0}},
        {1, 0, 0, 4, 1, {125, 125, 0, 0}},    {2, 50, 0, 5, 2, {0, 193, 193, 0, 0}},
        {2, 100, 0, 5, 2, {0, 63, 63, 0, 0}},
    };
    for (const auto& c : cases) {
        img::image tip;
        jiv::build_brush_tip(tip, c.size, c.softness, c.phase_x, 0);
        EXPECT_EQ(tip.width, c.side);
        EXPECT_EQ(tip.attributes[0], c.origin);
        const std::uint8_t* const row = tip.planes[0].data() + c.side;
        EXPECT_EQ(std::vector<int>(row, row + c.side), c.row_1) << c.size << ", " << c.softness;
    }
}

TEST(brush, new_settings_make_new_tips)
{
    state document;
    const auto middle = [&] { return int{document.brush_stamp().planes[0][2 * 5 + 2]}; };
    const int hard = middle();
    document.set_brush_softness(60);
    EXPECT_LT(middle(), hard);
    document.set_brush_softness(0);
    EXPECT_EQ(middle(), hard);
    document.set_brush_size(10);
    EXPECT_EQ(document.brush_stamp().width, 13);
}

TEST(brush, points_are_hit_to_a_quarter_of_a_pixel)
{
    const std::pair<double, std::vector<int>> cases[] = {{2, {5, 6}}, {1.75, {4, 5, 6}}, {1.24, {4, 5}},
                                                         {-4, {0}},   {1e12, {}},        {-1e300, {}}};
    for (const auto& [x, columns] : cases) {
        state document;
        document.add_brush_layer(8, 8, 10);
        document.paint_brush_at(x, 0, false);
        EXPECT_EQ(painted_columns(document, 4), columns) << x;
    }
}

TEST(brush, view_points_follow_zoom_and_pan)
{
    state document;
    document.add_brush_layer(8, 8, 10);
    document.set_zoom(4);
    document.set_pan({1, 0});
    document.paint_brush_at_view_point(12, 0, false);
    EXPECT_EQ(painted_columns(document, 4), (std::vector{5, 6}));
}

TEST(brush, erases_colour_and_alpha)
{
    state document;
    document.add_brush_layer(8, 8, 10);
    document.set_brush_size(7);
    document.paint_brush_at(0, 0, false);
    document.set_brush_size(3);
    document.paint_brush_at(0, 0, true);
    const auto canvas = document.layer_at(0).painting(0);
    for (int plane = 0; plane < 4; plane++) {
        EXPECT_EQ(canvas->planes[plane][4 * 8 + 4], 0);
        EXPECT_EQ(canvas->planes[plane][4 * 8 + 1], 255);
    }
}

TEST(brush, paints_only_what_shows)
{
    state document;
    document.add_brush_layer(8, 8, 20);
    EXPECT_TRUE(document.can_paint_selected_layer());
    document.set_time(20); // the last frame still
    EXPECT_TRUE(document.can_paint_selected_layer());
    document.layer_at(0).begin = -5;
    EXPECT_FALSE(document.can_paint_selected_layer());
    document.set_time(0);
    document.layer_at(0).visible = false;
    EXPECT_FALSE(document.can_paint_selected_layer());
    document.add_adjustment_layer(8, 8, 20);
    EXPECT_FALSE(document.can_paint_selected_layer());
    document.begin_brush_stroke();
    document.paint_brush_at(0, 0, false);
    document.clear_brush_frame();
    EXPECT_EQ(document.undo_text(), u"undo");
    document.select_layer(1);
    document.layer_at(1).visible = true;
    EXPECT_TRUE(document.can_paint_selected_layer());
    document.toggle_comparison();
    EXPECT_FALSE(document.can_paint_selected_layer());
}

TEST(brush, strokes_and_clearing_are_undone_on_their_own_frame)
{
    for (const bool clear : {false, true}) {
        state document;
        document.add_brush_sequence_layer(8, 8, 20);
        track_info& layer = document.layer_at(0);
        document.set_time(6);
        document.paint_brush_at(0, 0, false);
        document.set_time(5);
        if (clear) {
            document.paint_brush_at(1, 1, false);
            document.clear_brush_frame();
        } else {
            document.begin_brush_stroke();
            document.paint_brush_at(2, 0, false);
            document.paint_brush_at(3, 0, false);
        }
        const auto frames = layer.brush_frames;
        layer.begin = 5; // frame 0 is now under the play head
        document.undo();
        EXPECT_EQ(layer.brush_frames.contains(5), clear);
        EXPECT_EQ(layer.brush_frames.size(), clear ? 2u : 1u);
        EXPECT_EQ(layer.frame_state(5, cache_resolution_type::full),
                  clear ? frame_state_type::available : frame_state_type::absent);
        document.undo();
        ASSERT_EQ(layer.brush_frames.size(), frames.size());
        for (const auto& [frame, canvas] : frames)
            EXPECT_EQ(bytes(layer.painting(frame)), bytes(canvas)) << frame;
    }
}

TEST(brush, a_cleared_canvas_comes_back)
{
    state document;
    document.add_brush_layer(8, 8, 20);
    document.begin_brush_stroke();
    document.paint_brush_at(0, 0, false);
    EXPECT_EQ(painted_columns(document, 4).size(), 2u);
    document.undo();
    EXPECT_EQ(painted_columns(document, 4).size(), 0u);
    document.undo();
    document.clear_brush_frame();
    EXPECT_EQ(painted_columns(document, 4).size(), 0u);
    document.undo();
    EXPECT_EQ(painted_columns(document, 4).size(), 2u);
}

} // namespace
