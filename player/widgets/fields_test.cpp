#include "player/document/shell_services.h"
#include "player/widgets/chooser.h"
#include "player/widgets/color_field.h"
#include "player/widgets/color_wheel.h"
#include "player/widgets/edit_field.h"
#include "player/widgets/text_field.h"

#include <QGuiApplication>
#include <gtest/gtest.h>

namespace {

bool on()
{
    return true;
}

// Presses at 0,0 and moves there; without a point back at the end the value stays.
void drag(ui::mouse_handler& control, std::initializer_list<ui::point> path)
{
    const auto dragged = control.start_drag(ui::left_button, {});
    dragged->begin({});
    for (const ui::point at : path)
        dragged->move(at);
    dragged->end(std::data(path)[path.size() - 1]);
}

void type(const char* text)
{
    while (*text)
        ui::focus_type_char(static_cast<unsigned char>(*text++));
}

class fields : public testing::Test
{
  protected:
    static void SetUpTestSuite() // menus ask the clipboard
    {
        static int argc = 1;
        static char name[] = "test";
        static char* argv[] = {name, nullptr};
        static const auto* const application = new QGuiApplication(argc, argv); // until the end
        ASSERT_TRUE(application);
    }
    ~fields() override { jiv::shell = {}; }

    void double_click(ui::mouse_handler& control) { control.click(ui::left_button, {}, true); }

    double value = 0;
    int times_set = 0;
    std::shared_ptr<ui_edit_field> number = std::make_shared<ui_edit_field>(
        ui::point{}, on, [this] { return value; }, [this](double set) { value = set, ++times_set; });
};

TEST_F(fields, take_what_is_typed)
{
    const struct {
        const char* keys;
        double after;
    } cases[] = {
        {"12.5.3", 12.53}, {"1-2", 12}, {"+3", 3},   {"-.5", -.5},   {"", 0},
        {"-", 7},          {".", 7},    {"1e5", 15}, {"12\b\b3", 3}, {"12345678901234567", 1234567890123456},
        {"0,5", .5},
    };
    for (const auto& c : cases) {
        value = 7;
        double_click(*number);
        type(c.keys);
        ui::commit_focus();
        EXPECT_EQ(value, c.after) << c.keys;
    }
    double_click(*number);
    type("5");
    ui::cancel_focus();
    EXPECT_EQ(value, .5);
    number->set_format("%.0f px");
    double_click(*number);
    type("1,920");
    ui::commit_focus();
    EXPECT_EQ(value, 1920);
}

TEST_F(fields, change_by_drags)
{
    drag(*number, {{100, 0}});
    EXPECT_DOUBLE_EQ(value, 5);
    drag(*number, {{100, 0}, {100, 70}});
    EXPECT_DOUBLE_EQ(value, 5) << "far away it's as before the drag";
    times_set = 0;
    drag(*number, {{0, 0}, {10, 0}, {10, 0}, {10, 3}});
    EXPECT_EQ(times_set, 1) << "a resting pointer changes nothing";

    number->set_scale_mode(ui_edit_field::logarithmic);
    value = 3;
    drag(*number, {{20, 0}});
    EXPECT_DOUBLE_EQ(value, 30);

    value = 0.26;
    number->wheel({}, -120, ui::vertical_wheel);
    EXPECT_DOUBLE_EQ(value, 0.2);
}

TEST_F(fields, undo_their_reset)
{
    value = 4;
    popup_menu shown;
    const auto choose_reset = [&] {
        shown.clear();
        number->add_context_menu(shown);
        ASSERT_TRUE(shown.back().enabled);
        shown.back().action();
    };
    choose_reset();
    EXPECT_EQ(value, 0);
    choose_reset();
    EXPECT_EQ(value, 4);
    value = 5;
    number->reset(false);
    number->set_default(0);
    EXPECT_FALSE(number->can_reset());
}

TEST_F(fields, bring_back_all_that_they_set)
{
    double other = 2;
    number = std::make_shared<ui_edit_field>(
        ui::point{}, on, [&] { return value; }, [&](double set) { value = set, other *= 2; });
    number->set_parts({{[&] { return value; }, [&](double set) { value = set; }},
                       {[&] { return other; }, [&](double set) { other = set; }}});
    int owner = 1;
    number->set_owner_fn([&] { return owner; });
    value = 4;
    const auto dragged = number->start_drag(ui::left_button, {});
    dragged->begin({});
    dragged->move({100, 0});
    dragged->move({200, 0});
    EXPECT_EQ(other, 4) << "once from the start, however many moves";
    dragged->cancel();
    EXPECT_EQ(value, 4);
    EXPECT_EQ(other, 2);

    number->reset(false);
    EXPECT_EQ(other, 4);
    owner = 2;
    EXPECT_FALSE(number->can_reset()) << "that was another one's value";
    owner = 1;
    ASSERT_TRUE(number->can_reset());
    number->reset(true);
    EXPECT_EQ(value, 4);
    EXPECT_EQ(other, 2);
}

TEST_F(fields, for_several_values_reset_them_all)
{
    double others[] = {1, -1};
    const auto part = [](double& of) -> ui_edit_field::part {
        return {[&of] { return of; }, [&of](double set) { of = set; }};
    };
    number = std::make_shared<ui_edit_field>(
        ui::point{}, on, [&] { return value; }, [&](double set) { value = others[0] = others[1] = set; });
    number->set_joined({part(others[0]), part(value), part(others[1])});
    ASSERT_TRUE(number->is_modified()) << "though the one in the middle isn't";
    number->reset(false);
    EXPECT_EQ(others[0], 0);
    EXPECT_FALSE(number->is_modified());
    number->reset(true);
    EXPECT_EQ(others[1], -1);

    const auto choose = [&](std::size_t entry) {
        popup_menu menu;
        number->add_context_menu(menu);
        menu.at(entry).action();
    };
    choose(0); // copy
    number->reset(false);
    choose(1); // paste
    EXPECT_EQ(others[0], 1);
    EXPECT_EQ(value, 0);
    EXPECT_EQ(others[1], -1);
}

TEST_F(fields, of_text_take_no_control_characters)
{
    std::u16string name = u"old";
    const auto field = std::make_shared<ui_text_field>(
        ui::point{}, on, [&] { return name; }, [&](const std::u16string& set) { name = set; });
    double_click(*field);
    type("ab\x7f\x01 c");
    ui::focus_type_char(0xd83d);
    ui::focus_type_char(0xde00);
    ui::focus_type_char(8);
    ui::commit_focus();
    EXPECT_EQ(name, u"ab c");
}

TEST_F(fields, of_colors_move_lightness_and_take_three_numbers)
{
    lib::color color{9, 100, 100, 100};
    const auto field = std::make_shared<ui_color_field>(
        ui::point{}, on, [&] { return color; }, [&](const lib::color& set) { color = set; });
    drag(*field, {{20, 0}});
    EXPECT_EQ(color, (lib::color{9, 120, 120, 120}));
    drag(*field, {{200, 0}});
    EXPECT_EQ(color, (lib::color{9, 255, 255, 255}));
    color = {9, 255, 0, 0};
    drag(*field, {{-1, 0}});
    EXPECT_EQ(color, (lib::color{9, 253, 0, 0}));

    for (const char* keys : {"256 0 0", "1 2", "99999999999 0 0"}) {
        double_click(*field);
        type(keys);
        ui::commit_focus();
        EXPECT_EQ(color.red, 253) << keys;
    }
    double_click(*field);
    type("1  2 3");
    ui::commit_focus();
    EXPECT_EQ(color, (lib::color{9, 1, 2, 3}));
}

TEST_F(fields, wheel_and_scale_move_tint_and_strength)
{
    img::color_fp color{1, .25f, .25f, .25f};
    const auto get = [&] { return color; };
    const auto set = [&](const img::color_fp& to) { color = to; };
    ui_color_wheel wheel({50, 50}, on, get, set);
    ASSERT_TRUE(wheel.hit_test({50, 5}, {}, {}));
    wheel.click(ui::left_button, {50, 5}, true);
    EXPECT_EQ(color, (img::color_fp{1, 1.25f, -.25f, -.25f}));

    ui_color_scale scale({}, on, get, set);
    color = {1, .26f, .26f, .26f};
    scale.wheel({}, 120, ui::vertical_wheel);
    EXPECT_FLOAT_EQ(color.green, .4f);
    drag(scale, {{0, -200}});
    EXPECT_FLOAT_EQ(color.green, 1.4f);
}

TEST_F(fields, choosers_go_around)
{
    int chosen = 7;
    ui_chooser chooser(
        0, 0, 140, 21, on, [&] { return chosen; }, [&](int set) { chosen = set; });
    for (const int item : {0, 1, 2, 3, 7})
        chooser.set_item(item, "item");
    chooser.select_next();
    EXPECT_EQ(chosen, 0);
    chooser.wheel({}, 240, ui::vertical_wheel);
    EXPECT_EQ(chosen, 3);
    EXPECT_EQ(chooser.next(5), 0) << "no item";
    EXPECT_EQ(chooser.previous(5), 7);
    EXPECT_EQ(chooser.text(5), u"(5)");

    static popup_menu shown;
    jiv::shell.show_menu = [](const popup_menu& menu) { shown = menu; };
    chooser.click(ui::right_button, {}, false);
    ASSERT_EQ(shown.size(), 5u);
    EXPECT_TRUE(shown[3].checked.value());
    shown[4].action();
    EXPECT_EQ(chosen, 7);
    ASSERT_NE(chooser.hit_test({61, 0}, {}, {}), &chooser) << "an arrow";
}

} // namespace
