#include "player/document/state.h"

#include <gtest/gtest.h>

#include <climits>

namespace {

using jiv::state;
using indices = std::set<std::int32_t>;

state layers(int count, int length = 20)
{
    state document;
    for (int i = 0; i < count; i++)
        document.add_adjustment_layer(8, 8, length);
    return document;
}

TEST(selection, steps_through_the_stack)
{
    const struct {
        void (state::*step)();
        std::vector<std::int32_t> from;
        indices to;
    } cases[] = {
        {&state::layer_select_up, {1, 3}, {4}},
        {&state::layer_select_up, {2}, {1}},
        {&state::layer_select_up, {0}, {0}},
        {&state::layer_select_down, {1, 3}, {0}},
        {&state::layer_select_down, {2}, {3}},
        {&state::layer_select_down, {4}, {4}},
        {&state::layer_select_all, {1}, {0, 1, 2, 3, 4}},
    };
    for (const auto& c : cases) {
        state document = layers(5);
        document.set_selection(c.from);
        (document.*c.step)();
        EXPECT_EQ(document.selection(), c.to);
        state empty;
        (empty.*c.step)();
        EXPECT_FALSE(empty.has_selection());
    }
}

TEST(selection, groups_have_numbers_of_their_own)
{
    const struct {
        std::array<std::int32_t, 3> groups;
        std::int32_t assigned;
    } cases[] = {{{0, 150, 0}, 151}, {{0, 0, 0}, 100}, {{7, 5, 0}, 100}, {{0, INT_MAX, 0}, INT_MAX}};
    for (const auto& c : cases) {
        state document = layers(3);
        for (int i = 0; i < 3; i++)
            document.layer_at(i).group_id = c.groups[i];
        document.select_layer(0);
        document.layer_assign_group(); // one is no group
        EXPECT_EQ(document.layer_at(0).group_id, c.groups[0]);
        document.set_selection({0, 2});
        document.layer_assign_group();
        EXPECT_EQ(document.layer_at(0).group_id, c.assigned);
        EXPECT_EQ(document.layer_at(2).group_id, c.assigned);
        document.select_layer(2);
        document.layer_select_group();
        EXPECT_TRUE(document.is_selected(0));
    }
}

TEST(edits, deleting_selects_what_moved_up)
{
    state document = layers(5);
    document.set_selection({2, 4});
    document.layer_delete_selected();
    EXPECT_EQ(document.selection(), (indices{2}));
    document.layer_delete_selected();
    EXPECT_EQ(document.selection(), (indices{1}));
    EXPECT_EQ(document.comparison_count(), 1); // the four lowest had a slot
    document.layer_select_all();
    document.layer_delete_selected();
    EXPECT_FALSE(document.has_selection());
    document.undo();
    EXPECT_EQ(document.selection(), (indices{0, 1}));
    EXPECT_EQ(document.comparison_count(), 0);
}

TEST(edits, deleted_layers_leave_their_comparison_slots)
{
    state document = layers(4);
    document.layer_delete_all();
    EXPECT_EQ(document.comparison_count(), 0);
    document.add_adjustment_layer(8, 8, 1);
    EXPECT_EQ(document.comparison_count(), 1);
    document.layer_duplicate();
    EXPECT_EQ(document.comparison_count(), 2);
    document.add_text_layer(8, 8, 1);
    document.layer_duplicate();
    document.layer_at(0).source_type = ti_source_type::wave;
    document.layer_duplicate();
    EXPECT_EQ(document.comparison_count(), 2);
}

// The two parts show what the whole layer showed, frame by frame.
TEST(edits, split_layers_show_the_same_frames)
{
    for (const int time : {6, 15, 20, 29}) {
        state document;
        document.add_brush_sequence_layer(8, 8, 10);
        document.layer_at(0).begin = 5;
        document.layer_at(0).set_out_point(28); // repeats
        document.layer_at(0).fade_in = document.layer_at(0).fade_out = 2;
        const track_info whole = document.layer_at(0);
        document.set_timeline_length(40, true);
        document.set_time(time + 0.7);
        document.layer_duplicate_and_split();
        ASSERT_EQ(document.layer_count(), 2);
        EXPECT_EQ(document.layer_at(0).id, whole.id);
        EXPECT_NE(document.layer_at(1).id, whole.id);
        EXPECT_EQ(document.layer_at(1).fade_in, 2);
        EXPECT_EQ(document.layer_at(1).fade_out, 0); // nothing fades at the cut
        EXPECT_EQ(document.layer_at(0).fade_in, 0);
        EXPECT_EQ(document.layer_at(0).fade_out, 2);
        for (int frame = 0; frame < 40; frame++) {
            EXPECT_EQ(document.layer_at(frame >= time ? 0 : 1).source_frame_at(frame),
                      whole.source_frame_at(frame));
            EXPECT_EQ(document.layer_at(frame >= time ? 1 : 0).source_frame_at(frame), -1);
        }
    }
}

TEST(edits, split_needs_one_layer_under_the_play_head)
{
    state document = layers(2);
    document.clear_selection();
    document.set_time(10);
    EXPECT_FALSE(document.can_duplicate_and_split());
    document.layer_at(0).begin = 10;
    document.layer_duplicate_and_split();
    EXPECT_EQ(document.layer_count(), 3);
    EXPECT_EQ(document.selected_layer_index(), 1);
    document.set_time(0);
    document.layer_duplicate_and_split();
    EXPECT_EQ(document.layer_count(), 3);
}

TEST(edits, shots_are_placed_under_the_notes)
{
    state document;
    const auto still = std::make_shared<img::image>(img::construct_image("BGR", 8, 8, 8));
    document.add_image_layer(still); // 25 frames
    document.add_image_layer(still);
    document.add_adjustment_layer(8, 8, 20);
    document.add_brush_sequence_layer(8, 8, 20);
    document.add_text_layer(8, 8, document.timeline_length());
    document.add_text_layer(8, 8, 5);
    document.layer_select_all();
    document.layer_position_after();
    EXPECT_EQ(document.selected_layer_begins(), (std::vector<std::int32_t>{50, 0, 0, 0, 25, 0}));
    document.undo();
    EXPECT_EQ(document.selected_layer_begins(), std::vector<std::int32_t>(6, 0));
}

TEST(edits, a_painted_sequence_gets_empty_frames)
{
    state document;
    document.add_brush_sequence_layer(8, 8, 20);
    track_info& notes = document.layer_at(0);
    notes.begin = 10;
    notes.brush_image_at(15);
    notes.set_out_point(60); // three times
    document.set_timeline_length(50, true);
    document.resize_selected_layer(0, 50);
    EXPECT_EQ(notes.begin, 0);
    EXPECT_EQ(notes.frames, 50);
    EXPECT_EQ(notes.loop_count(), 1);
    for (int time = 0; time < 50; time++)
        EXPECT_EQ(notes.has_brush_image_at(time), time == 15) << time;

    document.resize_selected_layer(20, 30);
    EXPECT_EQ(notes.timeline_in_point(), 20);
    EXPECT_EQ(notes.timeline_out_point(), 30);
    document.resize_selected_layer(0, 50);
    EXPECT_TRUE(notes.has_brush_image_at(15));
}

TEST(edits, far_layers_stay_within_the_range)
{
    state document = layers(2);
    document.layer_at(0).begin = INT_MIN;
    document.layer_at(1).begin = INT_MAX;
    document.layer_at(0).pos = {INT_MIN, INT_MIN};
    document.layer_select_all();
    document.nudge_selected_layers({-1, INT_MIN});
    document.undo();
    document.layer_position_after();
    EXPECT_EQ(document.layer_at(0).begin, INT_MAX);
    document.undo();
    EXPECT_EQ(document.layer_at(0).begin, INT_MIN);
    document.align_selected_layers(state::layer_point::end);
    EXPECT_EQ(document.layer_at(0).begin, -20);
    document.select_layer(0);
    document.layer_at(0).pos = {INT_MAX, INT_MIN};
    document.move_selected_layer_by_half({1, -1});
    EXPECT_EQ(document.layer_at(0).pos, (state::point{INT_MAX, INT_MIN}));
    document.place_selected_layer({0, 0});
    document.undo();
    EXPECT_EQ(document.layer_at(0).pos, (state::point{INT_MAX, INT_MIN}));
}

} // namespace
