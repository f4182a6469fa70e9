#include "player/shell/input_dispatch.h"

#include "player/views/tooltip.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace {

Qt::CursorShape to_qt_cursor_shape(ui::cursor kind)
{
    constexpr Qt::CursorShape shapes[]{Qt::ArrowCursor,     Qt::CrossCursor,        Qt::SizeAllCursor,
                                       Qt::SizeHorCursor,   Qt::SizeVerCursor,      Qt::SizeFDiagCursor,
                                       Qt::SizeBDiagCursor, Qt::PointingHandCursor, Qt::SplitVCursor,
                                       Qt::SplitHCursor,    Qt::OpenHandCursor,     Qt::ClosedHandCursor};
    const auto i = static_cast<std::size_t>(kind);
    return i < std::size(shapes) ? shapes[i] : Qt::ForbiddenCursor;
}

class working
{
  public:
    explicit working(int& depth) : depth_(depth) { ++depth_; }
    ~working() { --depth_; }
    working(const working&) = delete;
    working& operator=(const working&) = delete;

  private:
    int& depth_;
};

} // namespace

ui::mouse_handler& input_dispatch::handler_at(ui::point at) const
{
    return ui::has_focus() ? ui::cancel_focus_mouse_handler() : window_.handler_at(at);
}

void input_dispatch::show_cursor(ui::cursor kind) const
{
    if (kind != ui::cursor::unchanged) window_.set_cursor(to_qt_cursor_shape(kind));
}

// After an event: what lies under the pointer now decides its shape, and a hint has to wait again.
void input_dispatch::update_pointer(ui::point at)
{
    if (drag_) {
        show_cursor(drag_->cursor(at));
        hint_.restart(nullptr, at);
        return;
    }
    ui::mouse_handler& handler = handler_at(at);
    show_cursor(handler.cursor(at));
    hint_.restart(&handler, at);
}

void input_dispatch::mouse_press(int button, ui::point at, bool double_click)
{
    if (drag_) return;
    const working now(depth_);
    update_pointer(at);
    ui::mouse_handler& handler = handler_at(at);
    const ui::press kind = handler.press_kind(button, at, double_click);
    if (kind == ui::press::drag) {
        begin_drag(handler, button, at);
    } else if (kind == ui::press::undecided && !double_click) {
        pending_ = std::make_unique<pressed>(button, at);
    } else {
        pending_.reset();
        handler.click(button, at, double_click);
    }
}

void input_dispatch::begin_drag(ui::mouse_handler& handler, int button, ui::point at)
{
    pending_.reset();
    drag_ = handler.start_drag(button, at);
    drag_button_ = button;
    from_ = at_ = at;
    steady_ = ui::steady_start(drag_ && drag_->may_be_click());
    if (const auto drag = drag_) drag->begin(at);
    update_pointer(at);
}

ui::point input_dispatch::dragged_to(ui::point at)
{
    const ui::point moved = steady_.moved({at.x - from_.x, at.y - from_.y});
    return {from_.x + moved.x, from_.y + moved.y};
}

void input_dispatch::mouse_move(ui::point at)
{
    const working now(depth_);
    if (const auto drag = drag_) {
        at_ = dragged_to(at);
        if (drag->needs_every_move()) drag->move(at_);
        return;
    }
    if (pending_ && ui::is_drag({at.x - pending_->at.x, at.y - pending_->at.y})) {
        // A quick pointer may be over something else by now.
        const pressed press = *pending_;
        begin_drag(handler_at(press.at), press.button, press.at);
        if (drag_) return mouse_move(at);
    }
    ui::mouse_handler& handler = handler_at(at);
    show_cursor(handler.cursor(at));
    hint_.track(&handler, at);
}

void input_dispatch::mouse_release(int button, ui::point at)
{
    const working now(depth_);
    if (drag_) {
        if (button != drag_button_) return;
        const auto drag = drag_;
        const ui::point end = dragged_to(at);
        drag->move(end);
        drag_.reset(); // end() may ask whether a drag is in progress
        drag->end(end);
    } else if (pending_) {
        const pressed press = *std::exchange(pending_, nullptr);
        handler_at(press.at).click(button, press.at, false);
    }
    update_pointer(at);
}

void input_dispatch::wheel(ui::point at, int delta, int orientation)
{
    if (drag_ || (orientation != ui::horizontal_wheel && orientation != ui::vertical_wheel)) return;
    const working now(depth_);
    ui::mouse_handler& handler = handler_at(at);
    if (std::exchange(wheel_handler_, &handler) != &handler)
        for (wheel_state& state : wheel_)
            state.remainder = 0;

    wheel_state& state = wheel_[orientation];
    const int step = std::max(1, handler.wheel_step(orientation));
    if (std::exchange(state.step, step) != step) state.remainder = 0;
    state.remainder += delta;
    const int whole = state.remainder - state.remainder % step;
    state.remainder -= whole;
    if (whole != 0) handler.wheel(at, whole, orientation);
    update_pointer(at);
}

void input_dispatch::key_press(int key, int modifiers, const std::u16string& text, ui::point pointer)
{
    const working now(depth_);
    const bool enter = key == Qt::Key_Return || key == Qt::Key_Enter;
    if (drag_) {
        if (key == Qt::Key_Escape) cancel_drag(pointer);
    } else if (ui::has_focus()) {
        if (key == Qt::Key_Escape) ui::cancel_focus();
        if (enter) ui::commit_focus();
    } else if (key != 0) {
        // What it typed isn't meant for a field that it has opened.
        return window_.run_key(key | modifiers);
    }
    for (const char16_t c : text)
        ui::focus_type_char(c);
}

void input_dispatch::cancel_drag(ui::point pointer)
{
    if (const auto drag = std::exchange(drag_, nullptr)) drag->cancel();
    ui::cancel_focus();
    update_pointer(pointer);
}

void input_dispatch::follow_pointer(ui::point pointer)
{
    if (const auto drag = drag_) {
        drag->move(at_);
        update_pointer(at_);
    } else {
        handler_at(pointer); // buttons look different under it, and no longer once it has left the window
    }
}

void input_dispatch::draw_feedback(img::image& window, ui::point pointer, bool tracked)
{
    if (drag_) return drag_->draw(at_, window);
    if (!tracked) return hint_.restart(nullptr, {});
    ui::mouse_handler& handler = handler_at(pointer);
    show_cursor(handler.cursor(pointer));
    hint_.track(&handler, pointer);
    if (hint_.is_shown()) draw_tooltip(handler.hint(pointer), window, hint_.position(), nullptr);
}
