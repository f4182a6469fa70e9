#include "player/document/state.h"

#include <algorithm>

namespace jiv {

int state::volume() const
{
    return std::clamp(volume_, 0, 100);
}

void state::set_volume(int percent)
{
    volume_ = std::clamp(percent, 0, 100);
}

void state::play(bool forward)
{
    playing_ = true;
    forward_ = forward;
    if (repeat_ == repeat_type::none) { // at its end it begins again
        if (forward && tm_t_ >= tm_l_) tm_t_ = tm_f_;
        if (!forward && tm_t_ <= tm_f_) tm_t_ = tm_l_;
    }
    request_preload();
}

void state::toggle_play_forward()
{
    if (playing_forward())
        playing_ = false;
    else
        play(true);
}

void state::toggle_play_backward()
{
    if (playing_backward())
        playing_ = false;
    else
        play(false);
}

void state::toggle_pause()
{
    if (playing_)
        playing_ = false;
    else
        play(forward_);
}

void state::reverse_playback_direction()
{
    play(!forward_);
}

void state::go_to_work_area_begin()
{
    set_time(tm_f_);
}

void state::last_frame()
{
    set_time(tm_l_);
}

void state::next_frame()
{
    set_time(math::nearest(tm_t_) + 1.0);
}

void state::prev_frame()
{
    set_time(math::nearest(tm_t_) - 1.0);
}

void state::toggle_repeat()
{
    switch (repeat_) {
    case repeat_type::none:
        repeat_ = repeat_type::ping_pong;
        break;
    case repeat_type::ping_pong:
        repeat_ = repeat_type::loop;
        break;
    case repeat_type::loop:
        repeat_ = repeat_type::none;
        break;
    }
}

} // namespace jiv
