#include "player/document/state.h"

#include <cmath>

namespace jiv {

void state::advance_playback(double elapsed_seconds, bool held)
{
    if (held || !playing_ || !(elapsed_seconds > 0)) return;

    // Somebody who looks for a faulty frame wants to see every one of them, even if it takes longer. But
    // sound can't wait.
    double step = fpcs_ * elapsed_seconds / 100;
    if (!can_drop_frames_ && step > 1 && !plays_sound()) step = 1;

    const int old_frame = math::truncated(tm_t_);
    move_play_head(step);
    if (playing_ && math::truncated(tm_t_) != old_frame) keep_frames_ahead();
}

// A heartbeat may come late by more than the whole work area: after a long stall, too, the time lies where it
// would be without one.
void state::move_play_head(double step)
{
    if (tm_t_ < tm_f_ || tm_t_ > tm_l_) tm_t_ = forward_ ? tm_f_ : tm_l_;
    tm_t_ += forward_ ? step : -step;
    if (forward_ ? tm_t_ < tm_l_ : tm_t_ >= tm_f_) return;

    const double length = tm_l_ - tm_f_;
    switch (repeat_) {
    case repeat_type::none:
        tm_t_ = forward_ ? tm_l_ : tm_f_;
        playing_ = false;
        return;
    case repeat_type::ping_pong: {
        // One round goes there and back.
        const double way = std::fmod(std::abs(tm_t_ - tm_f_), 2 * length);
        forward_ = way < length;
        tm_t_ = tm_f_ + (forward_ ? way : 2 * length - way);
        if (forward_) request_preload();
        return;
    }
    case repeat_type::loop: {
        double way = std::fmod(tm_t_ - tm_f_, length);
        if (way < 0) way += length;
        tm_t_ = tm_f_ + way;
        if (tm_t_ >= tm_l_) tm_t_ = tm_f_; // a way a hair below the whole length is rounded up to it
        if (forward_) request_preload();
        return;
    }
    }
}

} // namespace jiv
