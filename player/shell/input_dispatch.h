#pragma once

#include "player/shell/hover_hint.h"
#include "player/widgets/value_drag.h"

#include <QtCore/qnamespace.h>

#include <functional>
#include <memory>
#include <string>

// Leads mouse and keyboard to the objects that the window's picture is made of: it tells clicks from drags,
// keeps the one drag there is, collects what the wheel turns, and sets the pointer's shape.
//
// Whatever a handler does may replace handlers, so none is used again after a call that changes something.
class input_dispatch
{
  public:
    struct window {
        std::function<ui::mouse_handler&(ui::point)> handler_at;
        std::function<void(Qt::CursorShape)> set_cursor;
        std::function<void(int)> run_key; // with its modifiers
    };
    explicit input_dispatch(window w) : window_(std::move(w)) {}

    void mouse_press(int button, ui::point at, bool double_click);
    void mouse_move(ui::point at);
    void mouse_release(int button, ui::point at);
    void wheel(ui::point at, int delta, int orientation);
    // `modifiers` are the bits of those held. `text` is what the key types into a field.
    void key_press(int key, int modifiers, const std::u16string& text, ui::point pointer);

    void begin_drag(ui::mouse_handler& handler, int button, ui::point at);
    void cancel_drag(ui::point pointer);
    bool drag_in_progress() const { return drag_ != nullptr; }
    // True while a handler is at work, which may have opened a menu or a dialog.
    bool is_at_work() const { return depth_ > 0; }

    // Before and after the window is painted. On top of its picture comes the feedback of a drag, or a hint
    // where the pointer rests; `tracked` says that the pointer is in the window and means it.
    void follow_pointer(ui::point pointer);
    void draw_feedback(img::image& window, ui::point pointer, bool tracked);
    bool advance_hint_clock(int milliseconds) { return hint_.advance(milliseconds); }

  private:
    struct pressed {
        int button;
        ui::point at;
    };
    ui::mouse_handler& handler_at(ui::point at) const;
    void show_cursor(ui::cursor kind) const;
    void update_pointer(ui::point at);
    ui::point dragged_to(ui::point at);

    window window_;
    std::shared_ptr<ui::drag_handler> drag_;
    int drag_button_ = 0;
    ui::point from_;
    ui::steady_start steady_;
    ui::point at_; // where the last event has left the drag; the pointer itself may be further
    std::unique_ptr<pressed> pending_; // a press that may become a click or a drag
    hover_hint hint_;
    const ui::mouse_handler* wheel_handler_ = nullptr; // only told apart from others
    struct wheel_state {
        int remainder = 0;
        int step = 0;
    } wheel_[2];
    int depth_ = 0;
};
