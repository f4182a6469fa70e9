#include "player/document/undo_records.h"

#include <gtest/gtest.h>

#include <climits>

namespace {

using jiv::state;

// Layer i begins at frame 10 i.
state five_layers()
{
    state document;
    for (int i = 4; i >= 0; i--) {
        document.add_text_layer(8, 8, 20);
        document.layer_at(0).begin = 10 * i;
    }
    return document;
}

template <class Record, class... Arguments>
void remember(state& document, Arguments&&... arguments)
{
    document.set_undo_action(std::make_shared<Record>(std::forward<Arguments>(arguments)...));
}

TEST(undo, goes_back_and_forth)
{
    const struct {
        const char* name;
        std::vector<std::int32_t> selection;
        void (*edit)(state& document);
    } cases[] = {
        {"align",
         {1, 3},
         [](state& d) {
             const auto begins = d.selected_layer_begins();
             d.set_selected_begins({30, 30});
             remember<undo_align_at_current>(d, d, begins);
         }},
        {"move",
         {0, 2},
         [](state& d) {
             d.move_selected_layers({5, -7});
             remember<undo_layer_move>(d, d.selected_layer_ids(), state::point{-5, 7});
         }},
        {"crop",
         {2},
         [](state& d) {
             track_info& layer = *d.selected_layer();
             layer.crop = true;
             const auto xy = layer.crop_xy, wh = layer.crop_wh;
             layer.crop_xy = {1, 2};
             layer.crop_wh = {3, 4};
             remember<undo_layer_move_crop>(d, layer, xy, wh);
         }},
        {"move in time and stack",
         {1},
         [](state& d) {
             d.shift_layer(1, 4);
             d.move_layer_in_stack(1, 3);
             remember<undo_move_in_timeline>(d, d.layer_at(4).id, -4, -3);
         }},
        {"move several in time",
         {1, 2},
         [](state& d) {
             d.shift_selected_layers(-3);
             remember<undo_multiple_move_in_timeline>(d, d, 3);
         }},
        {"place end to end",
         {0, 1},
         [](state& d) {
             const auto begins = d.selected_layer_begins();
             const int length = d.timeline_length(), end = d.work_area_end();
             d.set_selected_begins({500, 100});
             d.set_timeline_length(520, true);
             d.set_work_area_end(520);
             remember<undo_position_after>(d, d, begins, length, end);
         }},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        state document = five_layers();
        document.set_selection(c.selection);
        if (document.selected_layer()) document.selected_layer()->crop = true;
        const auto before = document.composition_hash();
        c.edit(document);
        const auto after = document.composition_hash();
        EXPECT_NE(before, after);
        for (int i = 0; i < 2; i++) {
            EXPECT_EQ(document.undo_text().substr(0, 5), u"undo_");
            EXPECT_TRUE(document.can_undo());
            document.undo();
            EXPECT_EQ(document.composition_hash(), before);
            EXPECT_EQ(document.undo_text().substr(0, 5), u"redo_");
            document.undo();
            EXPECT_EQ(document.composition_hash(), after);
        }

        const std::set<std::int32_t> selection = document.selection();
        document.select_layer(3);
        EXPECT_FALSE(document.can_undo());
        document.undo();
        document.set_selection({selection.begin(), selection.end()});
        EXPECT_TRUE(document.can_undo());
        EXPECT_EQ(document.composition_hash(), after);

        // Other layers in the same places
        for (track_info& layer : document.tracks_)
            layer.renew_id();
        EXPECT_FALSE(document.can_undo());
    }
}

TEST(undo, modes_come_back_where_they_still_are_as_they_were_set)
{
    state document = five_layers();
    const auto modes = [&] {
        return std::array{document.layer_at(0).blend_type, document.layer_at(1).blend_type,
                          document.layer_at(2).blend_type};
    };
    using enum img::blend_type;
    document.layer_at(1).blend_type = add;
    document.set_selection({0, 1, 2});
    document.set_selected_blend_type(multiply);
    document.clear_selection(); // doesn't matter
    EXPECT_TRUE(document.can_undo());
    document.layer_at(2).blend_type = difference;
    document.undo();
    EXPECT_EQ(modes(), (std::array{normal, add, difference}));
    document.undo();
    EXPECT_EQ(modes(), (std::array{multiply, multiply, difference}));

    document.set_selected_alpha_type(img::alpha_type::ignore); // of no layer
    EXPECT_FALSE(document.can_undo());
}

TEST(undo, brings_deleted_layers_back_once)
{
    state document = five_layers();
    document.set_selection({1, 3});
    const auto before = document.composition_hash();
    std::vector<track_info> deleted{document.layer_at(1), document.layer_at(3)};
    document.tracks_.erase(document.tracks_.begin() + 3);
    document.tracks_.erase(document.tracks_.begin() + 1);
    document.clear_selection();
    remember<undo_delete_layer>(document, document, std::vector{1, 3}, deleted);

    document.add_text_layer(8, 8, 1);
    document.undo();
    EXPECT_FALSE(document.can_undo());
    EXPECT_EQ(document.layer_count(), 4);
    document.tracks_.erase(document.tracks_.begin());
    document.undo();
    EXPECT_EQ(document.composition_hash(), before);
    EXPECT_EQ(document.undo_text(), u"undo"); // the slot is empty
}

TEST(undo, brings_a_layer_back_to_its_shot_after_a_trim)
{
    state document;
    for (int i = 0; i < 2; i++)
        document.add_adjustment_layer(8, 8, 20);
    document.layer_at(0).begin = document.layer_at(1).begin = 10;
    document.set_timeline_length(30, true);
    document.set_work_area_end(30);
    document.set_work_area_begin(10);
    document.select_layer(0);
    document.layer_delete_selected();
    document.shift_frames(10); // as trimming the timeline does
    ASSERT_EQ(document.layer_at(0).begin, 0);
    document.undo();
    ASSERT_EQ(document.layer_count(), 2);
    EXPECT_EQ(document.layer_at(0).begin, 0);
}

TEST(undo, knows_whether_something_else_was_changed_last)
{
    void (*const edits[])(state & document) = {
        [](state& d) {
            d.nudge_selected_layers({1, 0});
        },
        [](state& d) { d.shift_selected_layer(1); },
        [](state& d) { d.set_selected_blend_type(img::blend_type::add); },
        [](state& d) {
            d.begin_brush_stroke();
            d.paint_brush_at(1, 1, false);
        },
        [](state& d) { d.clear_brush_frame(); },
        [](state& d) { d.layer_delete_selected(); },
    };
    for (const auto& edit : edits) {
        SCOPED_TRACE(&edit - edits);
        state document = five_layers();
        document.add_brush_sequence_layer(8, 8, 20);
        document.set_time(3);
        document.paint_brush_at(0, 0, false);
        edit(document);
        document.set_time(2);
        EXPECT_FALSE(document.changed_since_undoable_edit());
        document.undo();
        EXPECT_FALSE(document.changed_since_undoable_edit());
        document.layer_at(1).set_out_point(10);
        EXPECT_TRUE(document.changed_since_undoable_edit());
    }
}

TEST(undo, shows_the_stroke_that_it_takes_back)
{
    for (const bool sequence : {true, false}) {
        state document = five_layers();
        sequence ? document.add_brush_sequence_layer(8, 8, 20) : document.add_brush_layer(8, 8, 20);
        document.set_time(3);
        document.begin_brush_stroke();
        document.paint_brush_at(1, 1, false);
        for (int i = 0; i < 2; i++) {
            document.layer_at(0).begin++;
            document.select_layer(2);
            document.set_time(12);
            document.undo();
            EXPECT_EQ(document.selected_layer_index(), 0);
            EXPECT_EQ(document.time(), sequence ? 4 + i : 12);
        }
    }
}

TEST(undo, survives_the_end_of_the_range)
{
    state document = five_layers();
    document.select_layer(0);
    document.layer_at(0).begin = INT_MAX;
    document.layer_at(0).pos = {INT_MIN, INT_MAX};
    remember<undo_move_in_timeline>(document, document.layer_at(0).id, INT_MIN, INT_MIN);
    document.undo();
    remember<undo_layer_move>(document, document.selected_layer_ids(), state::point{INT_MIN, INT_MAX});
    document.undo();
    document.undo();
    EXPECT_EQ(document.layer_at(0).pos, (state::point{-1, 0}));
    document.shift_layer(0, 1);
    EXPECT_EQ(document.layer_at(0).begin, INT_MAX);
    document.move_layer_in_stack(0, INT_MAX);
    document.move_layer_in_stack(0, -1);
    document.move_layer({5}, {1, 1});
    EXPECT_EQ(document.selected_layer_index(), 0);
}

} // namespace

TEST(undo, ends_with_its_composition)
{
    state document = five_layers();
    document.select_layer(0);
    document.layer_delete_selected();
    EXPECT_TRUE(document.can_undo());
    document.clear_composition();
    document.tracks_ = five_layers().tracks_;
    document.tracks_.pop_back();
    EXPECT_FALSE(document.can_undo());
}
