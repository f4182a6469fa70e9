#include "player/document/state.h"

#include <gtest/gtest.h>

#include <functional>

namespace {

using jiv::state;

TEST(composition_hash, changes_with_the_composition_and_back)
{
    state document;
    EXPECT_FALSE(document.composition_changed());
    document.tracks_.resize(2);
    document.layer_at(0).source_type = ti_source_type::brush;
    document.layer_at(0).brush_image = img::construct_image("BGRA", 8, 40, 40);
    document.remember_composition_hash();

    const std::function<void(state&)> edits[] = {
        [](state& d) { d.set_time(1); },
        [](state& d) { d.set_zoom(0.5); },
        [](state& d) { d.select_layer(1); },
        [](state& d) { d.vars_["shot"] = "A12"; },
        [](state& d) { d.fs_metadata_.height++; },
        [](state& d) { d.layer_at(1).comparison_letter = 2; },
        [](state& d) { d.layer_at(1).text_attr.italic = true; },
        [](state& d) { d.layer_at(1).tf.set_gain(2, 101); },
        [](state& d) { d.layer_at(0).brush_image.edit().planes[3][1599] = 1; },
        [](state& d) { std::swap(d.layer_at(0), d.layer_at(1)); },
    };
    for (const auto& edit : edits) {
        SCOPED_TRACE(&edit - edits);
        const state before = document;
        edit(document);
        EXPECT_TRUE(document.composition_changed());
        document = before;
        EXPECT_FALSE(document.composition_changed());
    }
}

TEST(composition_hash, leaves_out_settings_and_tables_that_no_layer_uses)
{
    state document;
    document.tracks_.resize(1);
    document.remember_composition_hash();
    document.set_volume(20);
    document.set_default_cfps(3000);
    document.parallel_preload_ = false;
    document.set_lookup_table("film", img::make_lookup_table_1d(std::vector<double>(3072, 0.5), true));
    EXPECT_FALSE(document.composition_changed());

    document.layer_at(0).tf.set_lookup_table("film", {});
    const std::uint64_t with_table = document.composition_hash();
    document.remove_lookup_table("film");
    EXPECT_NE(document.composition_hash(), with_table);
}

TEST(composition_hash, tells_work_from_looks)
{
    state document;
    document.tracks_.resize(1);
    document.layer_at(0).source_type = ti_source_type::sequence;
    document.add_text_layer(100, 100, 50);
    document.add_brush_layer(40, 40, 50);
    document.remember_composition_hash();
    const struct {
        bool is_work;
        std::function<void(state&)> edit;
    } edits[] = {
        {false, [](state& d) { d.set_time(1); }},
        {false, [](state& d) { d.set_zoom(0.5); }},
        {false, [](state& d) { d.select_layer(1); }},
        {false, [](state& d) { d.toggle_play_forward(); }},
        {false, [](state& d) { d.set_mask_type(state::mask_type_t::crop); }},
        {false, [](state& d) { d.layer_at(2).width = d.layer_at(2).crop_wh.x = 90; }}, // as its files have it
        {true, [](state& d) { d.layer_at(2).crop_wh.x = 20; }},
        {true, [](state& d) { d.layer_at(1).set_width(60); }},
        {true, [](state& d) { d.begin_brush_stroke(); }},
        {true, [](state& d) { d.layer_at(1).text = u"late"; }},
        {true, [](state& d) { d.layer_at(1).set_out_point(40); }},
        {true, [](state& d) { d.layer_at(0).opacity = 50; }},
        {true, [](state& d) { d.set_work_area_end(20); }},
        {true, [](state& d) { d.set_fpcs(2400); }},
        {true, [](state& d) { d.add_text_layer(9, 9, 50); }},
        {true, [](state& d) { d.swap_layers(0, 1); }},
    };
    for (const auto& [is_work, edit] : edits) {
        state edited = document;
        edit(edited);
        EXPECT_TRUE(edited.composition_changed() || is_work);
        EXPECT_EQ(edited.is_only_looked_at(), !is_work);
    }
}

} // namespace
