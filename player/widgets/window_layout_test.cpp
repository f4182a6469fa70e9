#include "player/widgets/window_layout.h"

#include "player/document/shell_services.h"
#include "player/document/state.h"

#include <gtest/gtest.h>

namespace {

class window_layout : public testing::Test
{
  protected:
    window_layout()
    {
        for (int i = 0; i < 30; ++i)
            document.insert_layer_at(0, track_info());
        document.track_max_ = 30;
    }
    ~window_layout() override
    {
        document = jiv::state();
        jiv::shell = {};
    }
    jiv::state& document = jiv::document();
};

TEST_F(window_layout, rows_of_layers_take_what_the_bars_leave)
{
    const auto rows = [](int window_height) {
        lay_out_window(1360, window_height);
        return visible_track_rows();
    };
    EXPECT_EQ(rows(920), 30);
    EXPECT_EQ(rows(374), 14);
    EXPECT_EQ(rows(20), 0);
    EXPECT_EQ(rows(375), 15);
    EXPECT_EQ(window_layout_point(), (ui::point{680, 0}));

    jiv::shell.ui_scale = [] { return 2.0; };
    EXPECT_EQ(rows(750), 15);
    EXPECT_EQ(window_layout_point(), (ui::point{680, 0})) << "as far apart as they are drawn";

    document.timeline_visible_ = false;
    EXPECT_EQ(rows(750), -1);
    EXPECT_EQ(window_layout_point(), (ui::point{680, 747}));
}

TEST_F(window_layout, every_pixel_on_screen_belongs_to_one_of_the_composition)
{
    document.timeline_visible_ = document.infobar_visible_ = document.pp_visible_ = false;
    document.set_zoom(2);
    document.set_pan({10, 0});
    lay_out_window(100, 100);
    const auto at = [](int x) { return window_point_to_composition({x, 50}).x; };
    EXPECT_EQ(at(48), -11);
    EXPECT_EQ(at(49), -11);
    EXPECT_EQ(at(50), -10);
    EXPECT_EQ(at(51), -10);

    document.pp_visible_ = true; // its 207 pixels leave 93, with 46 before the middle
    lay_out_window(300, 100);
    EXPECT_EQ(window_point_to_composition({46, 50}), (ui::point{-10, 0}));
}

TEST_F(window_layout, the_picture_fits_a_window_that_opens)
{
    document = jiv::state();
    document.timeline_visible_ = document.infobar_visible_ = document.pp_visible_ = false;
    lay_out_window(0, 0);
    reset_pan_and_zoom();
    EXPECT_EQ(document.zoom(), 1) << "there is no window yet";
    lay_out_window(640, 760);
    EXPECT_EQ(document.zoom(), 2);
    lay_out_window(960, 1140);
    EXPECT_EQ(document.zoom(), 3);
    document.set_zoom(4);
    lay_out_window(640, 760);
    EXPECT_EQ(document.zoom(), 4);
}

} // namespace
