#include "player/views/render_frame.h"

#include "player/views/composition_testing.h"

#include <gtest/gtest.h>

namespace views {
namespace {

class render : public testing::Test
{
  protected:
    // Layers are given from the top to the bottom.
    img::image_fp rendered(int width, int height, bool with_alpha = true, double time = 0)
    {
        img::image_fp out = img::construct_image_fp(width, height, with_alpha);
        render_frame(document, out, time, false);
        return out;
    }
    track_info& add(track_info layer)
    {
        document.tracks_.push_back(std::move(layer));
        return document.tracks_.back();
    }

    jiv::state document;
};

TEST_F(render, half_of_one_colour_over_another)
{
    add(plain_layer(64, 64, blue)).opacity = 50;
    add(plain_layer(64, 64, red));
    const img::image_fp out = rendered(64, 64);
    for (const int at : {0, 31, 63})
        EXPECT_EQ(pixel_at(out, at, at), (bgra{188, 0, 188, 255}));
}

TEST_F(render, views_of_two_eyes_for_coloured_glasses)
{
    add(plain_layer(16, 16, green)).target_view = target_view_type::left;
    add(plain_layer(16, 16, blue)).target_view = target_view_type::right;
    document.target_view_ = target_view_type::both;
    EXPECT_EQ(pixel_at(rendered(16, 16), 8, 8), (bgra{255, 0, 218, 255}));
    document.switch_views_ = true;
    EXPECT_EQ(pixel_at(rendered(16, 16), 8, 8), (bgra{0, 255, 149, 255}));
}

} // namespace
} // namespace views
