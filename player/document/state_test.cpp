#include "player/document/state.h"

#include <gtest/gtest.h>

namespace {

using jiv::state;
using indices = std::set<std::int32_t>;

TEST(selection, holds_layers_that_exist)
{
    state document;
    document.tracks_.resize(8);
    document.take_selection_changed();
    document.set_selection({7, 5, -1, 8});
    EXPECT_EQ(document.selection(), (indices{5, 7}));
    EXPECT_TRUE(document.take_selection_changed());
    EXPECT_FALSE(document.take_selection_changed());
    EXPECT_EQ(document.selected_layer_index(), 8); // two are none
    EXPECT_EQ(document.selected_layer(), nullptr);

    document.extend_selection_to(2);
    EXPECT_EQ(document.selection(), (indices{2, 3, 4, 5, 6, 7}));
    document.set_selection({1, 7});
    document.extend_selection_to(2);
    EXPECT_EQ(document.selection(), (indices{1, 2}));
    document.select_layer(8);
    EXPECT_FALSE(document.has_selection());
    EXPECT_TRUE(document.take_selection_changed());
}

TEST(layer_stack, opens_with_as_many_rows_as_before)
{
    state document;
    document.tracks_.resize(8);
    document.set_track_max(5);
    document.toggle_layer_stack();
    EXPECT_EQ(document.track_max(), 0);
    document.toggle_layer_stack();
    EXPECT_EQ(document.track_max(), 5);
    document.set_track_max(0, 12);
    document.toggle_layer_stack();
    EXPECT_EQ(document.track_max(), 8);
}

TEST(document, a_new_composition_starts_from_the_defaults)
{
    state document;
    document.tracks_.resize(3);
    document.set_timeline_length(300, true);
    document.set_work_area_begin(100);
    document.set_time(150);
    document.set_default_cfps(2400);
    document.set_default_back_color(state::back_color_type::custom, {0, 9, 8, 7});
    document.grid_ = true;
    document.clear_composition();
    EXPECT_EQ(document.layer_count(), 0);
    EXPECT_EQ(document.timeline_length(), 300);
    EXPECT_EQ(document.work_area_begin(), 0);
    EXPECT_EQ(document.work_area_end(), 300);
    EXPECT_EQ(document.time(), 0);
    EXPECT_EQ(document.fpcs(), 2400);
    EXPECT_EQ(document.back_color(), (lib::color{255, 9, 8, 7}));
    EXPECT_TRUE(document.grid()); // how the user works isn't part of it
}

TEST(document, remembers_pixel_aspects_by_size)
{
    state document;
    document.set_default_aspect(720, 576, 1.09);
    document.set_default_aspect(0, 1080, 2);
    document.set_default_aspect(1920, 1080, 2);
    document.set_default_aspect(1920, 1080, 1);
    EXPECT_EQ(document.default_aspect_.size(), 1u);
    document.default_aspect_ = {{{720, 576}, 1.09}, {{-1, 5}, 2}, {{640, 480}, 1.0005}, {{9, 9}, 0}};
    document.prune_default_aspect();
    EXPECT_EQ(document.default_aspect_.size(), 1u);
}

} // namespace
