#include "player/media/track_info.h"

#include <gtest/gtest.h>

namespace {

using enum cache_resolution_type;

track_info sequence(int frames, double retime = 1, int begin = 0)
{
    track_info layer;
    layer.source_type = ti_source_type::sequence;
    layer.frames = frames;
    layer.retime = retime;
    layer.begin = begin;
    return layer;
}

TEST(track_info, a_looping_retimed_layer_finds_its_frames)
{
    track_info layer = sequence(10, 1.5, 100);
    EXPECT_EQ(layer.set_in_out_points(3, 30), 30);
    EXPECT_EQ(layer.length(), 15);
    EXPECT_EQ(layer.in_point(), 3);
    EXPECT_EQ(layer.out_point(), 30);
    EXPECT_EQ(layer.loop_count(), 2);
    EXPECT_EQ(layer.timeline_end(), 130);

    const struct {
        double time;
        int frame;
    } cases[] = {{102.9, -1}, {103, 2}, {114.9, 9}, {115, 0}, {120.5, 3}, {129.9, 9}, {130, -1}};
    for (const auto& c : cases)
        EXPECT_EQ(layer.source_frame_index_at(c.time), c.frame) << c.time;
}

TEST(track_info, points_follow_the_length_and_keep_one_frame)
{
    track_info layer = sequence(100);
    layer.set_in_out_points(10, 50);
    layer.set_retime_factor(2);
    EXPECT_EQ(layer.in_point(), 20);
    EXPECT_EQ(layer.out_point(), 100);

    layer = sequence(25);
    EXPECT_EQ(layer.set_in_point(1000), 25);
    EXPECT_EQ(layer.in_point(), 24);
    EXPECT_EQ(layer.set_out_point(3), 25);
    layer.set_retime_factor(0);
    EXPECT_DOUBLE_EQ(layer.retime, 0.04);
    EXPECT_EQ(sequence(0).length(), 1);
}

TEST(track_info, a_crop_moves_with_its_layer)
{
    track_info layer = sequence(1);
    layer.width = 200;
    layer.height = 100;
    layer.pos = {1000, 500};
    layer.crop = true;
    layer.crop_xy = {10, 0};
    layer.crop_wh = {40, 20};
    EXPECT_EQ(layer.bounds(), (track_info::box{990, 490, 1030, 510}));
    layer.crop_xy = {5000, 5000}; // nothing left, but never less than nothing
    const track_info::box empty = layer.bounds();
    EXPECT_EQ(empty.left, empty.right);
    EXPECT_EQ(empty.top, empty.bottom);
}

TEST(track_info, a_copy_is_the_same_layer_until_it_is_painted)
{
    track_info layer;
    layer.source_type = ti_source_type::brush;
    layer.brush_image = img::construct_image("BGRA", 8, 4, 4);
    track_info copy = layer;
    EXPECT_EQ(copy.id, layer.id);
    copy.brush_image.edit().planes[0][0] = 200;
    EXPECT_EQ(layer.brush_image->planes[0][0], 0);

    track_info::reserve_id(layer.id + 100);
    EXPECT_EQ(track_info().id, layer.id + 101);
}

} // namespace
