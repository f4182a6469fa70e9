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

void state::toggle_play_forward()
{
    if (playing_forward()) {
        playing_ = false;
        return;
    }
    playing_ = true;
    forward_ = true;
    if (repeat_ == repeat_type::none && tm_t_ >= tm_l_) tm_t_ = tm_f_;
    request_preload();
}

void state::toggle_play_backward()
{
    if (playing_backward()) {
        playing_ = false;
        return;
    }
    playing_ = true;
    forward_ = false;
    if (repeat_ == repeat_type::none && tm_t_ <= tm_f_) tm_t_ = tm_l_;
    request_preload();
}

void state::toggle_pause()
{
    playing_ = !playing_;
    if (playing_) request_preload();
}

void state::reverse_playback_direction()
{
    playing_ = true;
    forward_ = !forward_;
    request_preload();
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
