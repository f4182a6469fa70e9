#include "player/document/shell_services.h"
#include "player/document/state.h"

#include "player/base/text.h"

#include <gtest/gtest.h>

namespace {

using jiv::state;

popup_menu shown_menu;

// Answers in place of the shell for the time of one test.
struct view : testing::Test {
    ~view() override { jiv::shell = {}; }

    static void full_screen(bool on)
    {
        jiv::shell.full_screen = on ? +[] { return true; } : +[] { return false; };
    }
    static void keep_menus()
    {
        jiv::shell.show_menu = [](const popup_menu& menu) { shown_menu = menu; };
    }
    static const menu_entry& entry(const std::string& text)
    {
        for (const menu_entry& e : shown_menu)
            if (wide_to_utf8(e.text) == text) return e;
        throw std::runtime_error("no entry " + text);
    }

    state document;
};

TEST_F(view, zoom_steps_are_coarse_above_and_fine_below)
{
    const struct {
        int from, in, out;
    } cases[] = {{1, 2, 1},     {9, 10, 8},     {10, 20, 9},     {50, 100, 40},
                 {99, 100, 50}, {100, 200, 50}, {150, 200, 100}, {INT32_MAX, INT32_MAX, 2147483600}};
    for (const auto& c : cases) {
        document.zoom_factor2_ = c.from;
        document.zoom_in_step();
        EXPECT_EQ(document.zoom_factor2_, c.in);
        document.zoom_factor2_ = c.from;
        document.zoom_out_step();
        EXPECT_EQ(document.zoom_factor2_, c.out);
    }
    document.set_zoom(0.29);
    EXPECT_EQ(document.zoom_factor2_, 29);
    document.set_zoom(-1);
    EXPECT_EQ(document.zoom_factor2_, 1);
}

TEST_F(view, fitting_alternates_with_100_percent)
{
    document.fit_zoom(640, 760);
    EXPECT_EQ(document.zoom_factor2_, 200);
    document.fit_zoom(640, 760);
    EXPECT_EQ(document.zoom_factor2_, 100);

    document.set_zoom(3);
    document.set_pan({5, 0});
    full_screen(true);
    document.fit_zoom(640, 760);
    EXPECT_EQ(document.zoom_factor2_, 200);
    EXPECT_EQ(document.pan().x, 0);
    full_screen(false);
    document.fit_zoom(640, 760);
    EXPECT_EQ(document.zoom_factor2_, 300) << "the window has a view of its own";
    EXPECT_EQ(document.pan().x, 5);
    document.fit_zoom(640, 760);
    EXPECT_EQ(document.zoom_factor2_, 100);

    track_info layer;
    layer.width = 200;
    layer.height = 100;
    layer.pos = {-100, 0};
    layer.visible = true;
    document.tracks_ = {layer};
    document.set_aspect(2);
    document.fit_zoom(800, 800);
    EXPECT_EQ(document.zoom_factor2_, 100); // 400 pixels, each two wide
}

TEST_F(view, points_follow_zoom_pan_and_aspect)
{
    document.set_zoom(1.5);
    document.set_pan_position({0.5, 0});
    EXPECT_EQ(document.image_to_view({10, 10}), (state::point{17, 15}));
    document.set_aspect(2);
    EXPECT_EQ(document.screen_to_image_scale({30, 30}), (state::point{10, 20}));
    document.set_aspect(1);
    EXPECT_EQ(document.aspect(), 1);
    EXPECT_EQ(document.aspect_, 2);
}

TEST_F(view, mask_sizes_have_limits)
{
    EXPECT_TRUE(document.set_mask_size(16, 32768));
    for (const auto& [w, h] : {std::pair{15, 540}, {960, 32769}, {65537, 540}, {8, 8}})
        EXPECT_FALSE(document.set_mask_size(w, h));
    EXPECT_EQ(document.mask_size(), (state::size{16, 32768}));

    document.set_mask_size(1000, 500);
    document.set_zoom(2);
    document.mask_transforms_enabled_ = true;
    EXPECT_EQ(document.effective_mask_size(), (state::size{2000, 1000}));
    EXPECT_TRUE(document.set_mask_width(400));
    EXPECT_EQ(document.mask_size(), (state::size{200, 500}));
}

TEST_F(view, channels_step_through_grey_colour_and_hidden)
{
    using enum state::channel_type;
    for (const auto expected : {jiv::view_type::b_grayscale, jiv::view_type::b_color,
                                jiv::view_type::b_hidden, jiv::view_type::rgb}) {
        document.toggle_channel(blue);
        EXPECT_EQ(document.view(), expected);
    }
    document.select_channel(red);
    EXPECT_EQ(document.view(), jiv::view_type::r_grayscale);
    EXPECT_TRUE(document.channel_shown(red));
    EXPECT_FALSE(document.channel_shown(green));
    document.select_channel(red);
    EXPECT_EQ(document.view(), jiv::view_type::rgb);
    jiv::shell.key_held = [](jiv::modifier_key key) { return key == jiv::modifier_key::shift; };
    document.view_ = jiv::view_type::r_grayscale;
    document.select_channel(red);
    EXPECT_EQ(document.view(), jiv::view_type::r_color);
    document.view_ = jiv::view_type::g_color;
    EXPECT_TRUE(document.channel_shown(green));
}

TEST_F(view, full_screen_hides_panels_and_has_its_own_metadata_viewer)
{
    document.set_metadata_pos(0.5, 7);
    full_screen(true);
    EXPECT_FALSE(document.pp_visible());
    EXPECT_FALSE(document.toggle_pp_visible());
    EXPECT_EQ(document.metadata_pos(), (state::point_fp{0.1, 0.9}));
    document.set_metadata_width(5);
    document.toggle_metadata_visible();
    full_screen(false);
    EXPECT_TRUE(document.pp_visible());
    EXPECT_FALSE(document.metadata_visible());
    EXPECT_EQ(document.metadata_pos(), (state::point_fp{0.5, 1}));
    EXPECT_EQ(document.fs_metadata_.width, 128);
}

TEST_F(view, background_colours_are_presets_where_they_can_be)
{
    document.set_back_color_value({255, 50, 50, 50});
    EXPECT_EQ(document.background_type(), state::back_color_type::dark_grey);
    document.set_back_color_value({0, 51, 50, 50});
    EXPECT_EQ(document.background_type(), state::back_color_type::custom);
    EXPECT_EQ(document.back_color(), (lib::color{255, 51, 50, 50}));

    keep_menus();
    jiv::shell.choose_color = [](lib::color& color) {
        color = {255, 1, 2, 3};
        return true;
    };
    document.show_back_color_menu();
    EXPECT_TRUE(entry("back_color_custom...").checked.value());
    EXPECT_FALSE(entry("back_color_paste_color").enabled);
    entry("back_color_custom...").action();
    EXPECT_EQ(document.back_color(), (lib::color{255, 1, 2, 3}));
    entry("back_color_green").action();
    EXPECT_EQ(document.back_color(), (lib::color{255, 0, 255, 0}));
}

TEST_F(view, overlays_switch_on_with_something_to_see)
{
    document.safe_area_type_ = state::safe_area_type_t::none;
    document.mask_type_ = state::mask_type_t::none;
    document.toggle_mask();
    EXPECT_EQ(document.safe_area(), state::safe_area_type_t::blue);
    EXPECT_EQ(document.mask_type(), state::mask_type_t::transparent);

    keep_menus();
    document.show_mask_menu();
    entry("mask_none").action(); // the safe area stays
    EXPECT_TRUE(document.safe_area_active());
    EXPECT_EQ(document.mask_type_, state::mask_type_t::none);
    entry("safe_area_none").action();
    EXPECT_FALSE(document.safe_area_active());
    entry("mask_crop").action();
    EXPECT_EQ(document.mask_type(), state::mask_type_t::crop);
    EXPECT_EQ(document.safe_area(), state::safe_area_type_t::none);
}

TEST_F(view, the_mask_can_take_the_size_of_the_selected_layer)
{
    keep_menus();
    track_info layer;
    layer.width = 1920;
    layer.height = 1080;
    document.tracks_ = {layer};
    document.select_layer(0);
    document.set_mask_size(1920, 1080);
    document.show_mask_menu();
    std::vector<int> marked;
    for (int i = 0; i < int(shown_menu.size()); i++)
        if (shown_menu[i].group == 3 && shown_menu[i].checked.value()) marked.push_back(i);
    ASSERT_EQ(marked.size(), 1u);
    EXPECT_EQ(wide_to_utf8(shown_menu[marked[0]].text), "pv_mask_layer");
    shown_menu.back().action();
    EXPECT_EQ(document.mask_size(), (state::size{1920, 803}));
}

TEST_F(view, brush_opacity_is_the_alpha_of_its_colour)
{
    document.set_brush_color({255, 1, 2, 3});
    document.set_brush_opacity(50);
    EXPECT_EQ(document.brush_color(), (lib::color{127, 1, 2, 3}));
    EXPECT_EQ(document.brush_opacity(), 50);
    document.set_brush_opacity(INT32_MAX);
    EXPECT_EQ(document.brush_opacity(), 100);
}

} // namespace
