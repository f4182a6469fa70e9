#include "player/panel/tabs.h"

#include "player/base/text.h"
#include "player/document/shell_services.h"
#include "player/fields/layer_fields.h"
#include "player/views/composition_testing.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

// What users do at a point of a tab: "click", "wheel" for a step down, or else the text that they type there.
struct edit {
    int x, y; // 0, 0 is the middle of the tab's upper edge
    std::string what;
    const char* field; // of the layer
    const char* after;
};

class tabs : public testing::Test
{
  protected:
    tabs()
    {
        views::need_fonts();
        document.add_adjustment_layer(200, 100, 50);
    }
    ~tabs() override { jiv::shell = {}; }

    static void work(pp_group& tab, ui::point at, const std::string& what)
    {
        ui::mouse_handler* const control = tab.hit_test(at, {}, {});
        ASSERT_TRUE(control);
        if (what == "wheel") return control->wheel(at, -120, ui::vertical_wheel);
        if (what == "click") {
            const auto press = control->start_drag(ui::left_button, at);
            ASSERT_TRUE(press);
            press->begin(at);
            return press->end(at);
        }
        control->click(ui::left_button, at, true);
        ASSERT_TRUE(ui::has_focus());
        for (const char16_t c : utf8_to_wide(what))
            ui::focus_type_char(c);
        ui::commit_focus();
    }

    template <class Tab>
    void expect(std::initializer_list<edit> edits)
    {
        Tab tab(document);
        for (const edit& e : edits) {
            work(tab, {e.x, e.y}, e.what);
            EXPECT_EQ(read(e.field), e.after) << e.what << " at " << e.x << ", " << e.y;
        }
    }
    std::string read(const std::string& field)
    {
        std::string text = "no such field";
        get_layer_field_text(document, document.layer_at(0), field, text);
        return text;
    }

    jiv::state document;
};

TEST_F(tabs, layer)
{
    expect<pp_tab_layer>({
        {0, 32, "Grün", "name", "Grün"},
        {0, 76, "-2", "group_id", "-2"},
        {0, 76, "3 4", "group_id", "-2"},
        {0, 76, "99999999999", "group_id", "2147483647"},
        {0, 76, "", "group_id", "0"},
        {-62, 100, "click", "border_color", "59,169,161"},
        {-62, 120, "click", "layer_safe_area", "1"},
        {-10, 144, "1 2 3", "border_color", "1,2,3"},
    });
}

TEST_F(tabs, layer_group_is_that_of_all_selected)
{
    document.add_adjustment_layer(200, 100, 50);
    document.layer_select_all();
    pp_tab_layer tab(document);
    EXPECT_FALSE(tab.hit_test({0, 32}, {}, {})) << "a name is for one layer";
    work(tab, {0, 76}, "7");
    EXPECT_EQ(document.layer_at(0).group_id, 7);
    EXPECT_EQ(document.layer_at(1).group_id, 7);
}

TEST_F(tabs, blending)
{
    expect<pp_tab_blending>({
        {0, 32, "wheel", "blend", "add"},
        {-62, 52, "click", "invert_color", "1"},
        {0, 96, "wheel", "alpha", "ignore"},
        {-62, 116, "click", "invert_alpha", "1"},
        {0, 160, "0", "opacity", "0"},
        {0, 160, "50", "opacity", "50"},
        {0, 160, "100.6", "opacity", "100"},
        {-36, 184, "0.5", "fade_in", "1"},
        {35, 184, "-3", "fade_out", "0"},
        {35, 184, "300", "fade_out", "300"},
    });
}

TEST_F(tabs, a_reset_is_taken_back_in_its_own_composition_alone)
{
    pp_tab_color tab(document);
    const ui::point exposure{-9, 32}, arrow{59, 32};
    work(tab, exposure, "0.5");
    for (const char* const after : {"0", "0.5", "0"}) {
        work(tab, arrow, "click");
        EXPECT_EQ(read("exposure"), after);
    }
    const int id = document.layer_at(0).id;
    document.clear_composition();
    document.add_adjustment_layer(200, 100, 50);
    document.layer_at(0).id = id; // compositions from files bring their own
    document.select_layer(0);
    work(tab, arrow, "click");
    EXPECT_EQ(read("exposure"), "0");
}

TEST_F(tabs, alpha_replacement)
{
    document.add_adjustment_layer(200, 100, 50);
    const std::string other = std::to_string(document.layer_at(1).id);
    pp_tab_alpha_replacement tab(document);
    EXPECT_TRUE(tab.hit_test({0, 32}, {}, {}));
    work(tab, {0, 32}, "wheel");
    EXPECT_EQ(document.layer_at(0).alpha_source_id, document.layer_at(0).id);
    work(tab, {0, 32}, "wheel");
    EXPECT_EQ(document.layer_at(0).alpha_source_id, document.layer_at(1).id);
    expect<pp_tab_alpha_replacement>({
        {0, 56, "wheel", "alpha_source_channel", "luma"},
        {0, 80, "wheel", "alpha_source_range", "shadows"},
        {-62, 100, "click", "alpha_source_invert", "1"},
        {-62, 115, "click", "alpha_source_stretch", "1"},
        {0, 139, "wheel", "alpha_source_mode", "combine"},
        {0, 163, "wheel", "alpha_source_channel2", "luma"},
    });
    work(tab, {0, 32}, "wheel");
    EXPECT_EQ(document.layer_at(0).alpha_source_id, 0);

    document.layer_at(0) = views::plain_layer(8, 8, views::green);
    work(tab, {0, 32}, "wheel");
    EXPECT_EQ(read("alpha"), "normal") << "or what the matte hides would be added to what is below";
}

TEST_F(tabs, source)
{
    track_info& layer = document.layer_at(0);
    layer.layers = {{2, 0, "beauty"}, {2, 1, "R&D"}};
    pp_tab_source tab(document);
    for (const char* name : {"beauty", "R&D", ""}) {
        work(tab, {0, 32}, "wheel");
        EXPECT_EQ(layer.layer.name, name);
    }
    expect<pp_tab_source>(
        {{0, 76, "wheel", "image_channels", "alpha"}, {0, 164, "wheel", "target_view", "side_by_side_full"}});

    static popup_menu shown;
    jiv::shell.show_menu = [](const popup_menu& menu) { shown = menu; };
    const ui::point versions{0, 120};
    tab.hit_test(versions, {}, {})->click(ui::right_button, versions, false);
    EXPECT_EQ(shown.size(), 1u) << "the search for some";
}

TEST_F(tabs, color)
{
    expect<pp_tab_color>({
        {-9, 32, "0.5", "exposure", "0.5"},
        {-9, 56, "-1", "soft_clip", "0"},
        {-9, 100, "99999", "temperature", "40000"},
        {-9, 298, "1.5", "gain", "1,1.5,1"},
        {-30, 128, "click", "gain", "1,1.5,1"},
        {-9, 274, "2", "gamma", "1,2,1"},
        {59, 274, "click", "gamma", "1"},
        {59, 274, "click", "gamma", "1,2,1"},
        {59, 298, "click", "gain", "1"},
        {-9, 414, "190", "hue", "-170"},
        {-9, 438, "-150", "saturation", "-100"},
        {75, 32, "click", "exposure", "0.5"},
        {-50, 32, "2", "exposure", "2,0.5,0.5"},
        {-62, 462, "click", "disable_cc", "1"},
    });
    pp_tab_color tab(document);
    EXPECT_FALSE(tab.hit_test({-9, 100}, {}, {})) << "bypassed";
}

TEST_F(tabs, color_is_set_by_what_should_come_out)
{
    track_info& layer = document.layer_at(0);
    static popup_menu shown;
    static lib::color chosen, offered;
    jiv::shell.show_menu = [](const popup_menu& menu) { shown = menu; };
    jiv::shell.choose_color = [](lib::color& color) {
        offered = std::exchange(color, chosen);
        return true;
    };
    pp_tab_color tab(document);
    const auto choose = [&](ui::point field, std::size_t entry, std::uint8_t grey) {
        chosen = {255, grey, grey, grey};
        ui::mouse_handler* const control = tab.hit_test(field, {}, {});
        control->click(ui::right_button, field, false);
        shown[entry].action();
    };
    constexpr ui::point lift{-9, 250}, gamma{-9, 274}, gain{-9, 298};
    choose(lift, 9, 188); // the black point, half of white in linear light
    EXPECT_EQ(offered, (lib::color{255, 0, 0, 0}));
    EXPECT_NEAR(layer.tf.lift(0), -1000, 20);
    EXPECT_EQ(layer.tf.gain(0), 100);
    choose(lift, 9, 0);
    choose(gain, 9, 188); // the white point
    EXPECT_EQ(layer.tf.lift(0), 0);
    EXPECT_NEAR(layer.tf.gain(0), 200, 1);
    choose(gain, 9, 0);
    EXPECT_EQ(layer.tf.gain(0), 100) << "no distance is left";

    choose(gamma, 6, 128);
    EXPECT_EQ(offered, (lib::color{255, 128, 128, 128}));
    EXPECT_EQ(layer.tf.gamma(0), 100);
    choose(gamma, 6, 255);
    EXPECT_EQ(layer.tf.gamma(0), 1);
    choose(gamma, 6, 0);
    EXPECT_EQ(layer.tf.gamma(0), 10000);
}

TEST_F(tabs, placement)
{
    expect<pp_tab_placement>({
        {-44, 32, "-2.5", "position", "-3,0"},
        {59, 32, "click", "position", "0,0"},
        {59, 32, "click", "position", "-3,0"},
        {-44, 76, "400", "dimensions", "400,100"},
        {-9, 120, "0", "scale", "1,1"},
        {75, 120, "click", "scale", "1,1"},
        {25, 120, "50", "scale_y", "50"},
        {-62, 140, "click", "flip_x", "1"},
        {-62, 155, "click", "flip_y", "1"},
        {-9, 199, "2", "pixel_aspect", "2"},
        {-62, 223, "click", "crop", "0,0,400,100"},
        {-9, 311, "2", "retime", "2"},
        {-9, 335, "5", "retime", "5"},
        {59, 335, "click", "retime", "1"},
    });

    document.layer_at(0).crop_xy = {10, 5};
    pp_tab_placement tab(document);
    const auto drag = tab.hit_test({-44, 76}, {}, {})->start_drag(ui::left_button, {});
    drag->begin({});
    drag->move({-400, 0});
    drag->cancel();
    EXPECT_EQ(read("crop"), "10,5,400,100") << "of the size that the layer has again";
}

TEST_F(tabs, color_key)
{
    pp_tab_color_key tab(document);
    EXPECT_FALSE(tab.hit_test({0, 56}, {}, {})) << "there is no picture to key";
    document.layer_at(0) = views::plain_layer(8, 8, views::green);
    expect<pp_tab_color_key>({
        {-62, 12, "click", "secondary_color_key", "none"},
        {-10, 32, "0 255 0", "secondary_color_key", "none"},
        {0, 56, "30", "secondary_color_key", "none"},
        {0, 80, "800", "secondary_color_key", "none"},
    });
    EXPECT_EQ(document.layer_at(0).ck_primary, (color_key{true, {255, 0, 255, 0}, 42, 765}));
    EXPECT_EQ(read("alpha"), "normal") << "or the green would be added to what is below";
    document.layer_at(0) = views::plain_layer(8, 8, {0, 255, 0, 128});
    work(tab, {-62, 12}, "click");
    EXPECT_EQ(read("alpha"), "pm");
}

TEST_F(tabs, brush)
{
    document.add_brush_layer(100, 100, 50);
    pp_tab_brush tab(document);
    work(tab, {0, 32}, "500");
    work(tab, {0, 76}, "40");
    work(tab, {0, 120}, "2");
    work(tab, {-10, 259}, "9 8 7");
    work(tab, {0, 164}, "50");
    EXPECT_EQ(document.brush_size(), 400);
    ui::mouse_handler* const preview = tab.hit_test({0, 219}, {}, {});
    const auto dragged = preview->start_drag(ui::left_button, {});
    dragged->begin({});
    dragged->move({-100, -10});
    EXPECT_EQ(document.brush_size(), 300);
    EXPECT_EQ(document.brush_softness(), 30);
    dragged->cancel();
    EXPECT_EQ(document.brush_softness(), 40);
    EXPECT_EQ(document.brush_spacing(), 5);
    EXPECT_EQ(document.brush_color(), (lib::color{127, 9, 8, 7}));
}

TEST_F(tabs, text)
{
    document.add_text_layer(u"title");
    jiv::shell.edit_text = [](std::u16string& text) {
        text += u" 2";
        return true;
    };
    jiv::shell.choose_font = [](text_style& style) {
        style.font = "DejaVu Sans";
        return true;
    };
    pp_tab_text tab(document);
    for (const ui::point field : {ui::point{0, 32}, ui::point{0, 144}})
        tab.hit_test(field, {}, {})->click(ui::left_button, field, true);
    EXPECT_EQ(document.layer_at(0).text, u"title 2");
    EXPECT_EQ(read("text_font"), "DejaVu Sans");
    expect<pp_tab_text>({
        {0, 76, "wheel", "text_align_x", "right"},
        {0, 100, "wheel", "text_align_y", "bottom"},
        {0, 168, "12.5", "text_size", "13"},
        {-62, 188, "click", "text_bold", "1"},
        {0, 188, "click", "text_italic", "1"},
        {-10, 212, "1 2 3", "text_color", "1,2,3"},
        {-10, 260, "1 2 3", "text_outline_color", "1,2,3"},
        {-62, 288, "click", "text_shadow_color", "0,0,0"},
        {-62, 336, "click", "text_back_color", "128,0,0,0"},
        {0, 380, "20", "text_back_color", "51,0,0,0"},
        {-62, 404, "click", "text_back_cover_layer", "1"},
    });
    const text_style& style = document.layer_at(0).text_attr;
    EXPECT_EQ(style.outline_color.alpha, 255);
    EXPECT_EQ(style.shadow_color.alpha, 128);
}

TEST_F(tabs, color_mapping)
{
    track_info& layer = document.layer_at(0);
    const img::lookup_table curves =
        img::make_lookup_table_1d(std::vector<double>(img::lookup_table::size_1d), true);
    document.set_lookup_table("/a/R&D.cube", curves);
    document.set_lookup_table("/b/film.lut", curves);
    pp_tab_color_mapping tab(document);
    const ui::point chooser{0, 32};
    for (const char* name : {"/a/R&D.cube", "/b/film.lut", ""}) {
        work(tab, chooser, "wheel");
        EXPECT_EQ(layer.tf.lookup_table_name(), name);
    }
    tab.hit_test(chooser, {}, {})->wheel(chooser, 120, ui::vertical_wheel);
    EXPECT_EQ(layer.tf.lookup_table_name(), "/b/film.lut");
    EXPECT_THAT(wide_to_utf8(tab.hit_test(chooser, {}, {})->hint(chooser)), testing::HasSubstr("pp_lookup"));

    static popup_menu shown;
    jiv::shell.show_menu = [](const popup_menu& menu) { shown = menu; };
    tab.hit_test(chooser, {}, {})->click(ui::right_button, chooser, false);
    const std::size_t remove = shown.size() - 2;
    shown[remove].action();
    EXPECT_EQ(layer.tf.lookup_table_name(), "");
    EXPECT_EQ(document.lookup_tables().size(), 1u);
    expect<pp_tab_color_mapping>({{0, 76, "wheel", "color_space", "linear"}});
}

} // namespace
