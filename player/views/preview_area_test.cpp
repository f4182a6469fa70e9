#include "player/views/preview_area.h"

#include "player/document/shell_services.h"
#include "player/views/composition_testing.h"

#include <gtest/gtest.h>

namespace views {
namespace {

class preview : public testing::Test
{
  protected:
    void SetUp() override
    {
        document.pp_visible_ = document.infobar_visible_ = false;
        jiv::document().pp_visible_ = false;
    }
    track_info& add(track_info layer)
    {
        document.tracks_.push_back(std::move(layer));
        return document.tracks_.back();
    }
    bgra drawn(int x, int y)
    {
        area.draw(window, {});
        return at(x, y);
    }
    bgra at(int x, int y) const
    {
        bgra found;
        for (int k = 0; k < 4; ++k)
            found[k] = window.planes[k][y * window.width + x];
        return found;
    }

    jiv::state document;
    preview_area area{document};
    img::image window = img::construct_image("BGRA", 8, 64, 48);
};

// Repaints take the last picture when nothing has changed. Whatever changes has to be seen at once.
TEST_F(preview, is_never_older_than_the_document)
{
    const auto pattern = [](int x, int y) {
        return bgra{std::uint8_t(5 * x), std::uint8_t(7 * y), std::uint8_t(x * y), 200};
    };
    add(picture_layer(30, 20, pattern, true));
    add(picture_layer(40, 30, pattern, true));
    track_info grade;
    grade.source_type = ti_source_type::adjustment;
    grade.frames = 1;
    grade.retime = 250;
    grade.width = grade.height = 20;
    grade.visible = true;
    document.tracks_.insert(document.tracks_.begin(), grade);

    using change = std::function<void(jiv::state&)>;
    const change changes[] = {
        [](auto& d) { d.set_zoom(1.5); },
        [](auto& d) {
            d.set_pan({3, 4});
        },
        [](auto& d) { d.set_aspect(1.3); },
        [](auto& d) { d.view_ = channel_view::g_hidden; },
        [](auto& d) {
            d.set_back_color_value({255, 1, 2, 3});
        },
        [](auto& d) {
            d.set_mask_size(16, 16);
            d.set_mask_type(jiv::state::mask_type_t::crop);
        },
        [](auto& d) { d.set_mask_type(jiv::state::mask_type_t::none); },
        [](auto& d) {
            d.layer_at(0).set_exposure_rgb({1, 1, 1});
        },
        [](auto& d) {
            d.layer_at(0).set_hue_rgb({90, 90, 90});
        },
        [](auto& d) { d.layer_at(0).invert_color = true; },
        [](auto& d) {
            d.layer_at(1).set_exposure_rgb({1, 1, 1});
        },
        [](auto& d) {
            d.layer_at(1).pos = {5, 5};
        },
        [](auto& d) { d.layer_at(1).alpha_type = img::alpha_type::normal; },
        [](auto& d) {
            d.layer_at(1).alpha_source_id = d.layer_at(2).id;
            d.layer_at(1).alpha_source_channel = alpha_source_channel::red;
        },
        [](auto& d) { d.layer_at(1).alpha_source_invert = true; },
        [](auto& d) {
            d.layer_at(1).fade_out = 200;
            d.set_time(100);
        },
        [](auto& d) {
            d.layer_at(1).target_view = target_view_type::left;
            d.target_view_ = target_view_type::both;
        },
        [](auto& d) { d.stereo_view_ = jiv::state::stereo_view_type::interlaced; },
        [](auto& d) { d.switch_views_ = true; },
        [](auto& d) { d.layer_at(2).visible = false; },
        [](auto& d) { d.tracks_.erase(d.tracks_.begin() + 1); },
    };
    for (const change& apply : changes) {
        for (int i = 0; i < 3; ++i)
            area.draw(window, {});
        const img::image before = window;
        apply(document);
        area.draw(window, {});
        img::image fresh = img::construct_image("BGRA", 8, 64, 48);
        preview_area(document).draw(fresh, {});
        EXPECT_TRUE(window.planes == fresh.planes) << "change " << &apply - changes;
        EXPECT_FALSE(window.planes == before.planes) << "change " << &apply - changes << " can't be seen";
    }
}

TEST_F(preview, tells_the_colour_of_a_pixel)
{
    add(plain_layer(20, 20, {0, 0, 188, 255}));
    area.draw(window, {});
    for (int i = 0; i < 2; ++i)
        EXPECT_NEAR(area.color_at({32, 24}).red, 0.503f, 1e-3);
    EXPECT_EQ(area.color_at({2, 2}), (img::color_fp{0, 0, 0, 0}));
    EXPECT_EQ(area.color_at({64, 2}), (img::color_fp{0, 0, 0, 0}));
}

TEST_F(preview, keeps_its_picture_when_memory_runs_out)
{
    add(plain_layer(20, 20, red)).safe_area = true;
    area.draw(window, {});
    const img::image before = window;
    document.set_mask_type(jiv::state::mask_type_t::transparent);
    document.layer_at(0).opacity = 50;
    const auto scale = jiv::shell.ui_scale; // threads that render the layer's marks ask for it
    jiv::shell.ui_scale = []() -> double { throw std::bad_alloc(); };
    for (int i = 0; i < 3; ++i)
        EXPECT_NO_THROW(area.draw(window, {}));
    EXPECT_TRUE(window.planes == before.planes);
    jiv::shell.ui_scale = scale;
    EXPECT_EQ(drawn(30, 20)[2], 188);
}

TEST_F(preview, darkens_what_the_mask_hides)
{
    add(plain_layer(64, 48, white));
    document.set_mask_size(20, 16);
    document.set_mask_type(jiv::state::mask_type_t::transparent);
    EXPECT_EQ(drawn(32, 24), white);
    EXPECT_EQ(at(21, 24), (bgra{37, 24, 4, 255})); // the frame
    EXPECT_EQ(at(20, 24), (bgra{76, 76, 76, 255}));
    document.set_mask_type(jiv::state::mask_type_t::crop);
    EXPECT_EQ(drawn(20, 24), (bgra{0, 0, 0, 0}));
    document.toggle_mask();
    EXPECT_EQ(drawn(20, 24), white);
}

TEST_F(preview, grid_lies_behind_the_layers_and_shows_while_panning)
{
    need_fonts();
    add(plain_layer(10, 10, red));
    EXPECT_EQ(drawn(32, 40)[0], 0);
    document.grid_ = true;
    EXPECT_EQ(drawn(32, 40)[0], 34); // a quarter of the grid's grey
    EXPECT_EQ(at(32, 24), red);
    document.grid_ = false;
    area.panning = true;
    EXPECT_EQ(drawn(32, 45)[0], 34);
}

// Shift shows where layers can be grabbed, but only in the window that has the keyboard.
TEST_F(preview, frames_the_selected_layers_while_they_are_edited)
{
    need_fonts();
    add(plain_layer(20, 20, {0, 0, 0, 255}));
    document.select_layer(0);
    const bgra line{185, 191, 108, 255};
    const bgra corner{88, 93, 18, 255};
    EXPECT_EQ(drawn(21, 18)[0], 0);
    area.layer_editing = true;
    EXPECT_EQ(drawn(21, 18), line);
    EXPECT_EQ(at(32, 24), line); // the middle
    EXPECT_EQ(at(21, 13), line);
    EXPECT_EQ(at(21, 17), corner);
    EXPECT_EQ(at(22, 24), line); // a handle

    // What the crop hides shows through.
    document.layer_at(0) = plain_layer(20, 20, white);
    document.layer_at(0).crop = true;
    document.layer_at(0).crop_wh = {8, 8};
    EXPECT_EQ(drawn(40, 30), (bgra{188, 188, 188, 128}));
    EXPECT_EQ(at(34, 26), white);
    EXPECT_EQ(at(28, 20), line); // dotted
    EXPECT_EQ(at(29, 20), white);
}

TEST_F(preview, wipe_bars_stand_where_the_mouse_finds_them)
{
    add(plain_layer(40, 40, red));
    add(plain_layer(40, 40, blue));
    document.assign_comparison_slot(document.layer_at(0).id, 0);
    document.assign_comparison_slot(document.layer_at(1).id, 1);
    document.comparison_split_ = {7, 7};
    document.set_comparison_state(jiv::img_comparison::state_t::ab_horizontal, true);
    EXPECT_EQ(drawn(32, 24), white);
    EXPECT_EQ(at(30, 24), red);
    EXPECT_EQ(at(33, 24), blue);
    EXPECT_EQ(document.horizontal_wipe_bar_rect_, (math::rect<int>{31, 4, 33, 44}));
    document.comparison_split_ = {-10, 0};
    EXPECT_EQ(drawn(32, 24), blue);
    document.set_comparison_state(jiv::img_comparison::state_t::ab_vertical, true);
    area.draw(window, {});
    EXPECT_EQ(document.vertical_wipe_bar_rect_, (math::rect<int>{12, 24, 52, 26}));
}

} // namespace
} // namespace views
