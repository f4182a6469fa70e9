#pragma once

#include "player/base/geometry.h"
#include "player/image/image.h"

#include <memory>
#include <string>

// What the program draws itself answers the mouse and the keyboard through these interfaces. Points are
// window pixels, y downwards. All of it runs on the interface thread.
namespace ui {

using point = math::point2<int>;

enum mouse_button : int {
    left_button,
    right_button,
    middle_button,
    back_button,
    forward_button,
    other_button = 255
};
enum wheel_orientation : int { horizontal_wheel, vertical_wheel };

// What a press begins.
enum class press { click, drag, undecided }; // undecided: a click, unless the pointer moves away first

enum class cursor {
    unchanged = -1,
    arrow,
    cross,
    size_all,
    size_horizontal,
    size_vertical,
    size_forward_diagonal,  // from the upper left to the lower right
    size_backward_diagonal, // from the upper right to the lower left
    pointing_hand,
    split_vertical,
    split_horizontal,
    open_hand,
    closed_hand,
    forbidden
};

// One drag, from the press to the release.
class drag_handler
{
  public:
    virtual ~drag_handler() = default;
    virtual void begin(point at) = 0;
    // Comes before every repaint, so often with the same point, and before the end.
    virtual void move(point at) = 0;
    // Whether the pointer's way counts, and not only where it is: then each of its moves comes. A busy window
    // gets many at once, so they have to be cheap.
    virtual bool needs_every_move() const { return false; }
    // Whether its press may have been a mere click. Then nothing moves before the pointer is clearly away.
    virtual bool may_be_click() const { return false; }
    virtual void end(point at) = 0;
    virtual void cancel() = 0; // no end() follows
    virtual ui::cursor cursor(point at) = 0;
    // Feedback on top of the repainted window.
    virtual void draw(point at, img::image& target) = 0;
};

class mouse_handler
{
  public:
    virtual ~mouse_handler() = default;
    virtual press press_kind(int button, point at, bool double_click) = 0;
    virtual std::shared_ptr<drag_handler> start_drag(int button, point at) = 0; // empty: no drag
    virtual void click(int button, point at, bool double_click) = 0;
    // The wheel's movement that makes one step; a notch of a usual wheel is 120.
    virtual int wheel_step(int /*orientation*/) { return 120; }
    virtual void wheel(point at, int delta, int orientation) = 0; // whole steps only
    virtual ui::cursor cursor(point at) = 0;
    virtual std::u16string hint(point at) = 0;
};

// A handler of which most slots do nothing: derive from it and write the others.
class quiet_mouse_handler : public mouse_handler
{
  public:
    press press_kind(int, point, bool) override { return press::click; }
    std::shared_ptr<drag_handler> start_drag(int, point) override { return {}; }
    void click(int, point, bool) override {}
    void wheel(point, int, int) override {}
    ui::cursor cursor(point) override { return ui::cursor::arrow; }
    std::u16string hint(point) override { return {}; }
};

// For controls that are dragged: a single left press drags, anything else clicks.
inline press draggable_press(int button, bool double_click)
{
    return button == left_button && !double_click ? press::drag : press::click;
}

// Where there is nothing to hit.
mouse_handler& null_mouse_handler();
// While a field is being typed into, a press anywhere only ends that.
mouse_handler& cancel_focus_mouse_handler();

} // namespace ui

// Receives typed text.
class ui_focus_handler
{
  public:
    virtual ~ui_focus_handler() = default;
    virtual void begin() = 0;
    virtual void type_char(char16_t c) = 0; // control characters too: 8 is backspace
    virtual void commit() = 0;
    virtual void cancel() = 0;
};

namespace ui {

// One handler at most has the focus. It loses it by itself when its widget dies.
void set_focus(const std::shared_ptr<ui_focus_handler>& handler); // cancels the old one first; null: nobody
void cancel_focus();
void commit_focus();
void focus_type_char(char16_t c);
bool has_focus();

} // namespace ui
