#include "player/widgets/toggles.h"

#include <gtest/gtest.h>

namespace {

struct counted {
    int clicks = 0;
    bool enabled = true;
    ui_button made{100, 50, 24, 24, "add_layer", "add", [this] { return enabled; }, [this] { ++clicks; }};
};

// A press at a point of the window, then moves; the last one is where it's released.
void press(button& on, std::vector<ui::point> path)
{
    ASSERT_TRUE(on.hit_test(path[0], {}, {}));
    ASSERT_EQ(on.press_kind(ui::left_button, path[0], false), ui::press::drag);
    const auto drag = on.start_drag(ui::left_button, path[0]);
    drag->begin(path[0]);
    for (const ui::point at : path)
        drag->move(at);
    drag->end(path.back());
}

TEST(button, is_activated_by_a_release_inside)
{
    counted button;
    press(button.made, {{100, 50}});
    EXPECT_EQ(button.clicks, 1);
    press(button.made, {{100, 50}, {200, 50}});
    EXPECT_EQ(button.clicks, 1);
    press(button.made, {{100, 50}, {200, 50}, {111, 61}});
    EXPECT_EQ(button.clicks, 2);
    EXPECT_FALSE(button.made.hit_test({112, 50}, {}, {}));
    EXPECT_TRUE(button.made.hit_test({88, 38}, {}, {}));

    button.enabled = false;
    EXPECT_EQ(button.made.press_kind(ui::left_button, {100, 50}, false), ui::press::click);
    button.made.click(ui::left_button, {100, 50}, false);
    EXPECT_EQ(button.clicks, 2);
}

TEST(button, may_remove_itself)
{
    std::shared_ptr<ui_button> held;
    std::string name = "bar";
    held = std::make_shared<ui_button>(
        0, 0, 24, 24, "", "", [] { return true; },
        [&held, name] {
            held.reset();
            EXPECT_EQ(name, "bar"); // what the action holds is still there
        });
    press(*held, {{0, 0}});
    EXPECT_FALSE(held);
}

TEST(ui_check_box, sets_the_other_value)
{
    bool on = false;
    ui_check_box box(
        20, 20, 11, 11, "checkbox", [] { return true; }, [&] { return on; }, [&](bool value) { on = value; });
    press(box, {{15, 15}});
    EXPECT_TRUE(on);
    press(box, {{25, 25}});
    EXPECT_FALSE(on);
}

} // namespace
