#include "player/panel/tabs.h"

#include "player/base/text.h"
#include "player/document/shell_services.h"
#include "player/fields/layer_fields.h"
#include "player/fields/state_fields.h"
#include "player/views/composition_testing.h"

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

} // namespace
