#include "player/document/state.h"

#include <gtest/gtest.h>

#include <climits>

namespace {

using jiv::state;

track_info sequence_of(int frames, int rate = 0)
{
    track_info layer;
    layer.source_type = ti_source_type::sequence;
    layer.visible = true;
    layer.frames = frames;
    layer.fpcs2 = rate;
    layer.width = 100;
    layer.height = 50;
    return layer;
}

TEST(layers, the_first_one_sets_length_and_rate)
{
    state document;
    document.add_layer(sequence_of(100, 2400), true);
    EXPECT_EQ(document.timeline_length(), 100);
    EXPECT_EQ(document.work_area_end(), 100);
    EXPECT_EQ(document.fpcs(), 2400);
    document.add_layer(sequence_of(40, 3000), true);
    EXPECT_EQ(document.timeline_length(), 100);
    document.add_layer(sequence_of(120), true);
    EXPECT_EQ(document.timeline_length(), 120);
    EXPECT_EQ(document.work_area_end(), 100);
    EXPECT_EQ(document.fpcs(), 2400);
    for (int i = 0; i < 5; i++)
        document.add_layer(sequence_of(1), true);
    EXPECT_EQ(document.track_max_, 6);
    EXPECT_EQ(document.selected_layer_index(), 0);
    EXPECT_EQ(document.comparison_count(), 4);

    state fixed;
    fixed.set_timeline_length(200, false);
    fixed.add_layer(sequence_of(100), true);
    EXPECT_EQ(fixed.timeline_length(), 200);
    fixed.add_layer(sequence_of(300), true);
    EXPECT_EQ(fixed.timeline_length(), 300);
}

TEST(layers, known_sizes_bring_their_pixel_aspect)
{
    state document;
    document.set_default_aspect(100, 50, 2);
    document.add_layer(sequence_of(1), true);
    EXPECT_EQ(document.layer_at(0).aspect, 2);
    document.add_layer(sequence_of(1), false);
    EXPECT_EQ(document.layer_at(0).aspect, 1);
}

TEST(layers, sizes_and_lengths_have_limits)
{
    state document;
    for (const auto& [width, height, length] :
         {std::array{0, 10, 1}, std::array{100'000, 100'000, 1}, std::array{65536, 65536, 1},
          std::array{640, 360, 0}, std::array{640, 360, INT_MAX}}) {
        EXPECT_FALSE(document.add_adjustment_layer(width, height, length));
        EXPECT_FALSE(document.add_brush_layer(width, height, length));
        EXPECT_FALSE(document.add_brush_sequence_layer(width, height, length));
        EXPECT_FALSE(document.add_text_layer(width, height, length));
    }
    EXPECT_EQ(document.layer_count(), 0);
    EXPECT_TRUE(document.add_brush_sequence_layer(64, 36, 20));
    EXPECT_EQ(document.layer_at(0).frames, 20);
    EXPECT_TRUE(document.add_text_layer(64, 36, 30));
    EXPECT_EQ(document.layer_at(0).length(), 30);
    EXPECT_EQ(document.comparison_count(), 0);
}

TEST(layers, what_is_painted_covers_the_layer_below)
{
    state document;
    document.add_brush_layer();
    EXPECT_EQ(document.layer_at(0).width, 960); // the mask
    track_info half = sequence_of(10);
    half.scale_x = half.scale_y = 50;
    half.pos = {30, 40};
    document.add_layer(half, true);
    document.add_text_layer(u"title");
    const state::box covered = document.layer_at(1).bounds();
    for (const auto add :
         {+[](state& d) { return d.add_adjustment_layer(); }, +[](state& d) { return d.add_brush_layer(); },
          +[](state& d) { return d.add_brush_sequence_layer(); }}) {
        ASSERT_TRUE(add(document));
        EXPECT_EQ(document.layer_at(0).bounds(), covered);
    }
    document.set_selection({0, 1, document.layer_count() - 1});
    document.add_adjustment_layer();
    EXPECT_EQ(document.layer_at(0).width, 960) << "as the largest of several";
    EXPECT_EQ(document.new_layer_size(), (state::size{50, 25}));
    document.select_layer(document.layer_count() - 1);
    EXPECT_EQ(document.new_layer_size(), document.mask_size());

    track_info tall = sequence_of(10); // the next shot
    tall.width = 20;
    tall.height = 800;
    tall.pos = {500, 0};
    document.add_layer(tall, false);
    document.set_selection({0, document.layer_count() - 1});
    document.add_brush_layer();
    EXPECT_EQ(document.layer_at(0).bounds(), (state::box{-480, -400, 510, 400})) << "all of both";
}

TEST(layers, a_file_with_layers_comes_apart)
{
    state document;
    track_info file = sequence_of(10);
    file.layers = {{2, 0, "diffuse"}, {2, 1, "depth"}};
    document.add_layer(file, true);
    document.add_layer(sequence_of(10), true);
    document.select_layer(1);
    ASSERT_TRUE(document.can_split_image_layers());
    document.split_image_layers();
    ASSERT_EQ(document.layer_count(), 3);
    EXPECT_EQ(document.layer_at(1).layer.name, "diffuse");
    EXPECT_EQ(document.layer_at(2).layer.name, "depth");
    EXPECT_FALSE(document.can_split_image_layers());
    // The slot of the layer that is gone is free again.
    EXPECT_EQ(document.comparison_count(), 1);
    document.assign_comparison_slot(document.layer_at(1).id, -1);
    EXPECT_EQ(document.comparison_letter(document.layer_at(1).id), 'A');
}

TEST(layers, extents_cover_what_is_visible)
{
    state document;
    EXPECT_EQ(document.extents(), (state::box{-160, -120, 160, 120}));
    document.add_layer(sequence_of(10), true);
    document.add_layer(sequence_of(10), true);
    document.layer_at(0).pos = {100, 0};
    EXPECT_EQ(document.extents(), (state::box{-50, -25, 150, 25}));
    document.layer_at(0).visible = document.layer_at(1).visible = false;
    EXPECT_EQ(document.extents(), state::box());
}

TEST(layers, the_timeline_fits_again)
{
    state document;
    document.add_layer(sequence_of(100), true);
    document.layer_at(0).begin = 30;
    document.fit_timeline_to_layers();
    EXPECT_EQ(document.timeline_length(), 130);
    document.set_time(50);
    document.trim_leading_frames();
    EXPECT_EQ(document.timeline_length(), 100);
    EXPECT_EQ(document.layer_at(0).begin, 0);
    EXPECT_EQ(document.time(), 20);
}

} // namespace
