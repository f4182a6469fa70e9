#pragma once

#include "player/widgets/handlers.h"

#include <cstdlib>
#include <functional>

namespace ui {

// From here on a press that moves is meant as a drag: a hand trembles as it clicks. Pixels, whatever the
// interface's scale.
inline constexpr int drag_distance = 5;

inline bool is_drag(point moved)
{
    return std::abs(moved.x) >= drag_distance || std::abs(moved.y) >= drag_distance;
}

// For drags that begin with the press, where a tremble would do harm. What they move stays where it is until
// the pointer has gone far enough; then it follows exactly, as if it had from the beginning.
class steady_start
{
  public:
    explicit steady_start(bool needed = true) : follows_(!needed) {}
    point moved(point way)
    {
        follows_ |= is_drag(way);
        return follows_ ? way : point{};
    }

  private:
    bool follows_;
};

// How far a pointer has moved in a field, along it and across. Further away than this it brings back the
// value from before the drag.
inline int drag_travel(int along, int across)
{
    constexpr int farthest = 64; // at every scale
    return across < -farthest || across > farthest ? 0 : along;
}

// A drag that changes one value. Setters render the picture anew, and a resting pointer moves before every
// paint, so a value that was just set isn't set again.
template <class Value>
class value_drag : public drag_handler
{
  public:
    value_drag(const Value& start, std::function<void(const Value&)> set)
        : start_(start), last_(start), set_(std::move(set))
    {
    }
    void begin(point at) override { from_ = at; }
    bool may_be_click() const override { return true; }
    void move(point at) override { change(value_after(start_, {at.x - from_.x, at.y - from_.y})); }
    void end(point at) override { move(at); }
    void cancel() override { change(start_); }
    ui::cursor cursor(point) override { return ui::cursor::arrow; }
    void draw(point, img::image&) override {}

  protected:
    virtual Value value_after(const Value& start, point moved) const = 0;

  private:
    void change(const Value& value)
    {
        if (value == last_) return;
        last_ = value;
        set_(value);
    }

    Value start_, last_;
    std::function<void(const Value&)> set_;
    point from_;
};

} // namespace ui
