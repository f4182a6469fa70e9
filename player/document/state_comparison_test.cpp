#include "player/document/state.h"

#include <gtest/gtest.h>

namespace {

using jiv::state;

state with_layers(int count)
{
    state document;
    for (int i = 0; i < count; i++) {
        track_info layer;
        layer.width = 100 * (i + 1);
        layer.height = 1000 - 100 * i;
        document.tracks_.push_back(layer);
    }
    return document;
}

std::string letters(const state& document)
{
    std::string text;
    for (const track_info& layer : document.tracks_)
        text += document.comparison_letter(layer.id);
    return text;
}

TEST(comparison, layers_fill_free_slots_and_leave_them_again)
{
    state document = with_layers(5);
    const auto toggle = [&](int index) { document.assign_comparison_slot(document.layer_at(index).id, -1); };
    for (int i = 0; i < 5; i++)
        toggle(i);
    EXPECT_EQ(letters(document), "ABCD ");
    EXPECT_EQ(document.comparison_image_size(), (state::size{400, 1000}));
    document.layer_at(0).set_pixel_aspect(5);
    EXPECT_EQ(document.comparison_image_size(), (state::size{500, 1000})) << "as large as they are shown";

    toggle(1);
    EXPECT_EQ(letters(document), "A CD ");
    EXPECT_EQ(document.comparison_count(), 3);
    EXPECT_EQ(document.comparison_slot(1), 2);
    EXPECT_EQ(document.layer_at(1).comparison_letter, -1);
    toggle(4);
    EXPECT_EQ(letters(document), "A CDB");

    // A taken slot changes hands, and a layer stands in one slot only.
    document.assign_comparison_slot(document.layer_at(4).id, 0);
    EXPECT_EQ(letters(document), "  CDA");
    EXPECT_EQ(document.layer_at(0).comparison_letter, -1);
    EXPECT_EQ(document.comparison_count(), 3);
}

TEST(comparison, deleted_layers_free_their_slots)
{
    state document = with_layers(4);
    for (const track_info& layer : document.tracks_)
        document.assign_comparison_slot(layer.id, -1);
    document.tracks_.erase(document.tracks_.begin() + 1);
    document.rebuild_comparison_slots();
    EXPECT_EQ(letters(document), "ACD");
    document.clear_composition();
    EXPECT_EQ(document.comparison_count(), 0);
    document.tracks_ = with_layers(1).tracks_;
    document.assign_comparison_slot(document.layer_at(0).id, -1);
    EXPECT_EQ(letters(document), "A");
}

TEST(comparison, a_duplicate_leaves_the_slot_to_its_original)
{
    state document = with_layers(1);
    document.assign_comparison_slot(document.layer_at(0).id, 1);
    document.tracks_.insert(document.tracks_.begin(), document.layer_at(0));
    document.layer_at(0).renew_id();
    document.rebuild_comparison_slots();
    EXPECT_EQ(letters(document), " B");
}

TEST(comparison, letters_of_a_file_may_be_wrong)
{
    state document = with_layers(5);
    const int stored[] = {2, 2, 4, -7, 0};
    for (int i = 0; i < 5; i++)
        document.layer_at(i).comparison_letter = static_cast<std::int16_t>(stored[i]);
    document.rebuild_comparison_slots();
    document.rebuild_comparison_slots();
    EXPECT_EQ(letters(document), "C   A");
    EXPECT_EQ(document.comparison_count(), 2);
}

TEST(comparison, the_layout_decides_which_slots_count)
{
    state document = with_layers(2);
    document.assign_comparison_slot(document.layer_at(0).id, 2);
    document.assign_comparison_slot(document.layer_at(1).id, 3);
    document.set_comparison_state(jiv::img_comparison::state_t::ab_horizontal, false);
    EXPECT_FALSE(document.comparison_enabled());
    document.toggle_comparison();
    EXPECT_FALSE(document.comparison_shown());
    document.set_comparison_state(jiv::img_comparison::state_t::abcd, true);
    EXPECT_TRUE(document.comparison_shown());
    EXPECT_EQ(document.view_image_size(), (state::size{200, 1000}));

    document.horizontal_wipe_bar_rect_ = {100, 0, 102, 200};
    document.vertical_wipe_bar_rect_ = {0, 50, 200, 52};
    using enum state::bar_hit;
    EXPECT_EQ(document.comparison_bar_hit({76, 190}), horizontal_wipe);
    EXPECT_EQ(document.comparison_bar_hit({10, 76}), vertical_wipe);
    EXPECT_EQ(document.comparison_bar_hit({101, 51}), both);
    EXPECT_EQ(document.comparison_bar_hit({10, 190}), none);
    document.set_comparison_state(jiv::img_comparison::state_t::ab_vertical, true);
    EXPECT_EQ(document.comparison_bar_hit({101, 51}), vertical_wipe);
}

} // namespace
