#include "player/panel/property_panel.h"

#include "player/image/image.h"
#include "player/views/composition_testing.h"

#include <gtest/gtest.h>

namespace {

constexpr ui::point size{1000, 600}; // of the window above the timeline

class panel : public testing::Test
{
  protected:
    panel()
    {
        views::need_fonts();
        all.build_sections();
        all.hit_test({}, {}, size);
    }
    void expand(bool expanded)
    {
        std::map<std::string, bool> states;
        all.section_states(states);
        for (auto& state : states)
            state.second = expanded;
        all.apply_section_states(states);
    }
    void drag(ui::point from, ui::point to, bool escape = false)
    {
        const auto dragged = all.start_drag(ui::left_button, from);
        dragged->begin(from);
        dragged->move(to);
        escape ? dragged->cancel() : dragged->end(to);
    }

    jiv::state document;
    property_panel all{document};
};

TEST_F(panel, lies_at_the_right_edge)
{
    EXPECT_FALSE(all.hit_test({792, 300}, {}, size));
    EXPECT_EQ(all.hit_test({793, 300}, {}, size), &all);
    EXPECT_FALSE(all.hit_test({793, 600}, {}, size));
    EXPECT_EQ(all.cursor({981, 300}), ui::cursor::open_hand);
    EXPECT_EQ(all.cursor({982, 300}), ui::cursor::arrow) << "the scroll thumb";
}

TEST_F(panel, scrolls_as_far_as_there_is_something_to_see)
{
    const int end = all.content_height() - 588;
    ASSERT_GT(end, 100);
    drag({800, 300}, {800, 250});
    EXPECT_EQ(all.scroll(), 50);
    drag({800, 300}, {800, 200}, true);
    EXPECT_EQ(all.scroll(), 50);
    all.wheel({990, 300}, -120, ui::vertical_wheel);
    all.wheel({800, 300}, -120, ui::vertical_wheel);
    EXPECT_EQ(all.scroll(), 170);
    drag({990, 599}, {990, 599});
    EXPECT_EQ(all.scroll(), end);
    drag({990, 300}, {990, 0});
    EXPECT_EQ(all.scroll(), 0);

    all.set_scroll(end);
    expand(false);
    all.hit_test({}, {}, size);
    EXPECT_EQ(all.scroll(), 0);
}

TEST_F(panel, opens_and_closes_its_sections)
{
    const ui::point title{888, 19};
    const int height = all.content_height();
    ui::mouse_handler* const bar = all.hit_test(title, {}, size);
    bar->click(ui::right_button, title, true);
    bar->click(ui::left_button, title, false);
    EXPECT_EQ(all.content_height(), height);
    bar->click(ui::left_button, title, true);
    EXPECT_LT(all.content_height(), height);

    std::map<std::string, bool> states{{"unknown", false}, {"layer", true}, {"source", false}};
    all.apply_section_states(states);
    all.section_states(states);
    EXPECT_TRUE(states.at("layer"));
    EXPECT_FALSE(states.at("source"));
    EXPECT_FALSE(states.contains("unknown"));
}

} // namespace
