#include "player/document/copied_layers.h"

#include <gtest/gtest.h>

namespace {

using jiv::state;

TEST(copied_layers, take_their_alpha_from_the_copies)
{
    state document;
    for (int i = 0; i < 3; i++)
        document.add_adjustment_layer(8, 8, 20);
    document.layer_at(0).alpha_source_id = document.layer_at(2).id;
    // The index of the layer that lends the first one its alpha; -1: none.
    const auto source_of_copy = [](jiv::copied_layers copied, state into) {
        add_copied_layers(into, std::move(copied));
        const track_info& added = into.layer_at(0);
        return added.alpha_source_id == 0 ? -1 : into.alpha_source_of(added);
    };
    document.set_selection({0, 2});
    const jiv::copied_layers both = copy_selected_layers(document);
    document.select_layer(0);
    const jiv::copied_layers one = copy_selected_layers(document);
    EXPECT_EQ(source_of_copy(both, document), 1);
    EXPECT_EQ(source_of_copy(one, document), 3) << "as a duplicate does";

    const std::int32_t lender = document.layer_at(2).id;
    document.clear_composition();
    document.add_adjustment_layer(8, 8, 20);
    document.layer_at(0).id = lender;
    EXPECT_EQ(source_of_copy(both, document), 1);
    EXPECT_EQ(source_of_copy(one, document), -1) << "another layer of this number";
}

TEST(copied_layers, make_a_new_composition_as_long_as_their_film)
{
    state document;
    document.add_adjustment_layer(8, 8, 20);
    document.add_adjustment_layer(8, 8, 20);
    document.layer_at(0).begin = 20;
    document.set_selection({0, 1});
    const jiv::copied_layers film = copy_selected_layers(document);
    document.clear_composition();
    add_copied_layers(document, film);
    EXPECT_EQ(document.work_area_begin(), 0);
    EXPECT_EQ(document.work_area_end(), 40);
    document.set_work_area_end(10);
    add_copied_layers(document, film);
    EXPECT_EQ(document.work_area_end(), 10);
}

TEST(copied_layers, keep_what_is_painted)
{
    state document;
    document.add_brush_sequence_layer(8, 8, 4);
    track_info& original = document.layer_at(0);
    original.brush_image_at(2)->planes[0][0] = 77;
    const jiv::copied_layers copied = copy_selected_layers(document);
    original.brush_image_at(2)->planes[0][0] = 5; // later
    add_copied_layers(document, copied);
    EXPECT_EQ(document.layer_at(0).painting(2)->planes[0][0], 77);
    EXPECT_NE(document.layer_at(0).id, document.layer_at(1).id);
}

} // namespace
