/*
 * Checks that the focus belongs to one live field at most, and that a group prefers its last child
 * but still asks the others. The small types below only record: fields write into a shared log,
 * and controls count how often they are tested.
 */
#include "player/widgets/ui_object.h"

#include <gtest/gtest.h>

namespace {

struct field : ui_focus_handler {
    explicit field(std::string& log, char name) : log(log), name(name) {}
    // Gives entries such as "abegin ". Typed characters are added bare, so "xbcommit " in the log
    // is an x followed by the commit of b.
    void note(const char* what) { log += name, log += what, log += ' '; }
    void begin() override { note("begin"); }
    void type_char(char16_t c) override { log += static_cast<char>(c); }
    void commit() override { note("commit"); }
    void cancel() override { note("cancel"); }
    std::string& log;
    char name;
};

TEST(focus, belongs_to_one_live_field)
{
    std::string log;
    auto a = std::make_shared<field>(log, 'a');
    const auto b = std::make_shared<field>(log, 'b');
    ui::focus_type_char(u'x'); // nobody listens
    ui::set_focus(a);
    // Focusing the same field again starts it over: it's cancelled and then begun.
    ui::set_focus(a);
    ui::set_focus(b);
    ui::focus_type_char(u'x');
    ui::commit_focus();
    // The first commit gave up the focus, so this one reaches nobody and the log has a single
    // commit.
    ui::commit_focus();
    EXPECT_EQ(log, "abegin acancel abegin acancel bbegin xbcommit ");

    ui::set_focus(a);
    // This was the last owner: the focus must not keep a field alive.
    a.reset();
    EXPECT_FALSE(ui::has_focus());
}

struct control final : ui_object {
    ui::mouse_handler* hit_test(ui::point at, ui::point, ui::point) override
    {
        ++tests;
        // Covers everything left of `right`, whatever the height.
        return at.x < right ? &handler : nullptr;
    }
    void draw(img::image&, ui::point) override {}
    int right = 0;
    int tests = 0;
    ui::quiet_mouse_handler handler;
};

struct group final : ui_group {
    void draw(img::image& target, ui::point origin) override { draw_children(target, origin); }
};

TEST(ui_group, the_last_child_lies_on_top_and_all_are_laid_out)
{
    const auto lower = std::make_shared<control>();
    const auto upper = std::make_shared<control>();
    lower->right = 20;
    upper->right = 10;
    group both;
    both.add(lower);
    both.add(upper);
    EXPECT_EQ(both.hit_test({5, 0}, {}, {}), &upper->handler);
    // 15 lies beyond the upper one's 10 but within the lower one's 20.
    EXPECT_EQ(both.hit_test({15, 0}, {}, {}), &lower->handler);
    EXPECT_EQ(both.hit_test({25, 0}, {}, {}), nullptr);
    // One for each of the three questions above, even the one that the upper control answered.
    EXPECT_EQ(lower->tests, 3);
    EXPECT_EQ(upper->tests, 3);
}

} // namespace
