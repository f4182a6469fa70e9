#include "player/shell/input_dispatch.h"

#include <gtest/gtest.h>

#include <Qt>
#include <string>

namespace {

std::string text(ui::point at)
{
    return " " + std::to_string(at.x) + "," + std::to_string(at.y);
}

// Writes down what happens to it.
class listener : public ui::quiet_mouse_handler, public std::enable_shared_from_this<listener>
{
  public:
    listener(std::string name, std::string& events) : name_(std::move(name)), log_(events) {}

    ui::press press_kind(int, ui::point, bool) override { return kind; }
    std::shared_ptr<ui::drag_handler> start_drag(int, ui::point at) override;
    void click(int button, ui::point at, bool) override { log("click" + std::to_string(button) + text(at)); }
    void wheel(ui::point, int delta, int) override { log("wheel " + std::to_string(delta)); }
    std::u16string hint(ui::point) override { return u"hint"; }
    void log(const std::string& event) { log_ += name_ + " " + event + "; "; }

    ui::press kind = ui::press::click;
    bool draws = false, is_field = false;

  private:
    std::string name_;
    std::string& log_;
};

class logged_drag : public ui::drag_handler
{
  public:
    explicit logged_drag(listener& l) : to(l) {}
    void begin(ui::point at) override { to.log("begin" + text(at)); }
    void move(ui::point at) override { to.log("move" + text(at)); }
    void end(ui::point at) override { to.log("end" + text(at)); }
    bool needs_every_move() const override { return to.draws; }
    bool may_be_click() const override { return to.is_field; }
    void cancel() override { to.log("cancel"); }
    ui::cursor cursor(ui::point) override { return ui::cursor::closed_hand; }
    void draw(ui::point, img::image&) override {}

  private:
    listener& to;
};

std::shared_ptr<ui::drag_handler> listener::start_drag(int, ui::point)
{
    return std::make_shared<logged_drag>(*this);
}

// `left` answers for x below 100, `right` for the rest.
class input : public testing::Test
{
  protected:
    // What has happened since the last call.
    std::string happened()
    {
        if (!log.empty()) log.resize(log.size() - 2);
        return std::exchange(log, "");
    }

    std::string log;
    Qt::CursorShape shown{};
    listener left{"left", log}, right{"right", log};
    input_dispatch dispatch{{[this](ui::point at) -> ui::mouse_handler& { return at.x < 100 ? left : right; },
                             [this](Qt::CursorShape shape) { shown = shape; },
                             [this](int key) { log += "key " + std::to_string(key) + "; "; }}};
};

TEST_F(input, a_press_that_may_be_either_is_a_click_until_the_pointer_has_moved_away)
{
    left.kind = right.kind = ui::press::undecided;
    dispatch.mouse_press(0, {50, 50}, false);
    dispatch.mouse_move({54, 54});
    dispatch.mouse_release(0, {54, 54});
    EXPECT_EQ(happened(), "left click0 50,50");

    dispatch.mouse_press(0, {50, 50}, false);
    dispatch.mouse_move({55, 50});
    dispatch.mouse_release(1, {60, 50}); // another button
    dispatch.mouse_release(0, {60, 50});
    EXPECT_EQ(happened(), "left begin 50,50; left move 60,50; left end 60,50");

    dispatch.mouse_press(0, {50, 50}, true);
    EXPECT_EQ(happened(), "left click0 50,50") << "a double click doesn't wait";
    dispatch.mouse_release(0, {50, 50});
    EXPECT_EQ(happened(), "");
}

// The window is painted while moves and the release still wait for it, so the pointer is somewhere else.
TEST_F(input, a_drag_goes_where_the_events_were)
{
    left.kind = ui::press::drag;
    for (const bool draws : {false, true}) {
        left.draws = draws;
        dispatch.mouse_press(0, {50, 50}, false);
        dispatch.mouse_move({60, 50});
        dispatch.mouse_move({70, 50});
        dispatch.follow_pointer({90, 90});
        EXPECT_EQ(happened(), draws ? "left begin 50,50; left move 60,50; left move 70,50; left move 70,50"
                                    : "left begin 50,50; left move 70,50");
        dispatch.mouse_move({80, 50});
        dispatch.mouse_release(0, {80, 60});
        EXPECT_EQ(happened(), draws ? "left move 80,50; left move 80,60; left end 80,60"
                                    : "left move 80,60; left end 80,60");
    }
}

TEST_F(input, a_click_of_a_trembling_hand_changes_no_field)
{
    left.kind = ui::press::drag;
    left.is_field = true;
    dispatch.mouse_press(0, {50, 50}, false);
    dispatch.mouse_move({54, 47});
    dispatch.follow_pointer({54, 47});
    dispatch.mouse_release(0, {48, 51});
    EXPECT_EQ(happened(), "left begin 50,50; left move 50,50; left move 50,50; left end 50,50");

    dispatch.mouse_press(0, {50, 50}, false);
    dispatch.mouse_move({55, 50});
    dispatch.mouse_release(0, {51, 50});
    EXPECT_EQ(happened(), "left begin 50,50; left move 51,50; left end 51,50")
        << "it was meant, so it's exact";
}

TEST_F(input, escape_cancels_a_drag)
{
    left.kind = ui::press::drag;
    dispatch.mouse_press(0, {50, 50}, false);
    EXPECT_EQ(shown, Qt::ClosedHandCursor);
    dispatch.key_press(Qt::Key_A, 0, u"a", {50, 50});
    dispatch.key_press(Qt::Key_Escape, 0, u"", {50, 50});
    EXPECT_EQ(shown, Qt::ArrowCursor);
    dispatch.mouse_release(0, {60, 50});
    EXPECT_EQ(happened(), "left begin 50,50; left cancel");
    dispatch.key_press(Qt::Key_A, Qt::ControlModifier, u"", {50, 50});
    EXPECT_EQ(happened(), "key " + std::to_string(int{Qt::Key_A} + Qt::ControlModifier));
}

TEST_F(input, the_wheel_is_handed_on_in_whole_steps)
{
    for (const int delta : {60, 60, -180, -60})
        dispatch.wheel({50, 50}, delta, ui::vertical_wheel);
    EXPECT_EQ(happened(), "left wheel 120; left wheel -120; left wheel -120");
    dispatch.wheel({50, 50}, 100, ui::vertical_wheel);
    dispatch.wheel({150, 50}, 100, ui::vertical_wheel);
    EXPECT_EQ(happened(), "") << "each object counts for itself";
}

TEST(hover_hint, shows_where_the_pointer_rests)
{
    std::string log;
    listener one("one", log), other("other", log);
    hover_hint hint;
    hint.track(&one, {10, 10});
    EXPECT_FALSE(hint.advance(2000)); // it takes longer after the start
    EXPECT_TRUE(hint.advance(500));
    EXPECT_FALSE(hint.advance(500)) << "it shows already";

    hint.track(&one, {17, 10});
    EXPECT_TRUE(hint.is_shown());
    EXPECT_EQ(hint.position(), (ui::point{10, 10})) << "a hand isn't quite still";
    hint.track(&one, {27, 10});
    EXPECT_FALSE(hint.is_shown());
    EXPECT_FALSE(hint.advance(1100));
    EXPECT_TRUE(hint.advance(200));
    EXPECT_EQ(hint.position(), (ui::point{27, 10}));

    hint.track(&other, {28, 10});
    EXPECT_FALSE(hint.is_shown());
    EXPECT_TRUE(hint.advance(601));
}

} // namespace
