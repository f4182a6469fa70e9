#include "player/shell/hover_hint.h"

#include <algorithm>
#include <cstdlib>

namespace {

constexpr int rest = 600;        // milliseconds before a hint shows
constexpr int rest_after = 1200; // the same after a hint that the pointer has left
constexpr int tolerance = 8;     // pixels

} // namespace

bool hover_hint::advance(int milliseconds)
{
    if (clock_ < 0) return false;
    clock_ -= milliseconds;
    return is_shown();
}

void hover_hint::restart(const ui::mouse_handler* handler, ui::point at)
{
    handler_ = handler;
    position_ = anchor_ = at;
    clock_ = std::max(clock_, rest);
}

void hover_hint::track(const ui::mouse_handler* handler, ui::point at)
{
    if (handler != handler_) return restart(handler, at);
    if (!is_shown()) {
        if (at != position_) restart(handler, at);
        return;
    }
    const bool near = std::abs(at.x - anchor_.x) < tolerance && std::abs(at.y - anchor_.y) < tolerance;
    anchor_ = at;
    if (near) return;
    position_ = at;
    clock_ = rest_after;
}
