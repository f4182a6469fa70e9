#include "player/base/printed.h"
#include "player/document/state.h"

#include <algorithm>
#include <cmath>

namespace jiv {

namespace {

std::string frame_text(int frame)
{
    if (frame == -1) return "--";
    return printed(frame < 0 ? "%d" : "%04d", frame);
}

} // namespace

double state::current_position() const
{
    return std::min(tm_t_, tm_n_ - 0.001);
}

void state::set_time(double time)
{
    playing_ = false;
    if (!std::isnan(time)) tm_t_ = std::clamp(time, 0.0, double(tm_n_));
}

int state::set_time_from_timecode(img::timecode timecode)
{
    timecode.set_drop_frame(fpcs_ == 2997 || fpcs_ == 5994);
    const int frame = img::timecode_to_frame(timecode, fpcs_);
    if (frame >= 0) set_time(frame);
    return frame;
}

// Brings time and work area back inside after the timeline became shorter.
void state::clamp_to_timeline()
{
    if (tm_l_ > tm_n_) set_work_area_end(tm_n_);
    tm_t_ = std::clamp(tm_t_, 0.0, double(tm_n_));
    tm_f_ = std::min(tm_f_, tm_l_ - 1);
}

void state::set_timeline_length(int frames, bool keep)
{
    tm_n_ = limit_timeline_length(frames);
    timeline_length_fixed_ = tracks_.empty() && !keep;
    clamp_to_timeline();
}

void state::set_work_area_begin(int frame)
{
    tm_f_ = std::clamp(frame, 0, tm_n_ - 1);
    if (tm_l_ <= tm_f_) set_work_area_end(tm_f_ + 1);
}

void state::set_work_area_end(int frame)
{
    tm_l_ = std::clamp(frame, 1, tm_n_);
    tm_f_ = std::min(tm_f_, tm_l_ - 1);
}

void state::work_area_begin_to_previous_in_point()
{
    if (tracks_.empty()) return;
    int first = INT32_MAX;
    int before = INT32_MIN;
    for (const track_info& layer : tracks_) {
        const int in = layer.timeline_in_point();
        first = std::min(first, in);
        if (in < tm_f_) before = std::max(before, in);
    }
    set_work_area_begin(before == INT32_MIN ? first : before);
}

void state::work_area_end_to_next_out_point()
{
    if (tracks_.empty()) return;
    int last = INT32_MIN;
    int after = INT32_MAX;
    for (const track_info& layer : tracks_) {
        const int out = layer.timeline_out_point();
        last = std::max(last, out);
        if (out > tm_l_) after = std::min(after, out);
    }
    set_work_area_end(after == INT32_MAX ? last : after);
}

void state::work_area_to_selection()
{
    if (selection_.empty()) return;
    int begin = INT32_MAX;
    int end = INT32_MIN;
    for (const int index : selection_) {
        begin = std::min(begin, layer_at(index).timeline_in_point());
        end = std::max(end, layer_at(index).timeline_out_point());
    }
    set_work_area_begin(begin);
    set_work_area_end(end);
}

int state::limit_trim(int frames) const
{
    return std::min(frames, tm_n_ - shortest_timeline);
}

void state::shift_frames(int frames)
{
    frames = limit_trim(frames);
    const auto shifted = [frames](int frame) { return math::saturated(std::int64_t{frame} - frames); };
    tm_n_ = shifted(tm_n_);
    tm_l_ = std::max(shifted(tm_l_), 1);
    tm_f_ = std::max(shifted(tm_f_), 0);
    tm_t_ = std::max(tm_t_ - frames, 0.0);
    for (track_info& layer : tracks_)
        layer.begin = shifted(layer.begin);
    for (track_info& layer : deleted_layers())
        layer.begin = shifted(layer.begin);
    clamp_to_timeline();
}

void state::fps_step_up()
{
    switch (fpcs_) {
    case 2300:
        fpcs_ = 2398;
        break;
    case 2900:
        fpcs_ = 2997;
        break;
    case 5900:
        fpcs_ = 5994;
        break;
    default:
        fpcs_ = math::saturated((std::int64_t{fpcs_} / 100 + 1) * 100);
    }
}

void state::fps_step_down()
{
    switch (fpcs_) {
    case 2400:
        fpcs_ = 2398;
        break;
    case 3000:
        fpcs_ = 2997;
        break;
    case 6000:
        fpcs_ = 5994;
        break;
    default:
        if (fpcs_ > 100) fpcs_ = (fpcs_ - 1) / 100 * 100;
    }
}

img::timecode state::current_timecode() const
{
    return img::timecode_from_frame(math::truncated(tm_t_), fpcs_);
}

std::string state::timecode_text(int frame, int rate) const
{
    return img::timecode_to_string(img::timecode_from_frame(frame, rate ? rate : fpcs_));
}

std::string state::counter_text_of(counter_type_t type) const
{
    if (type == counter_type_t::frame)
        return frame_text(math::saturated(std::int64_t{math::truncated(tm_t_)} + frame_base_));
    if (type == counter_type_t::timecode) return img::timecode_to_string(current_timecode());

    // The others tell of one layer: the selected one, or the first when none is selected.
    if (selection_.size() > 1 || tracks_.empty()) return {};
    const track_info& layer = has_selection() ? *selected_layer() : tracks_.front();
    switch (type) {
    case counter_type_t::frame_from_name:
        return layer.file_frame_number(context());
    case counter_type_t::embedded_frame:
        return frame_text(layer.embedded_frame_number(context()));
    case counter_type_t::embedded_timecode:
        return img::timecode_to_string(layer.frame_timecode(context()));
    case counter_type_t::embedded_timecode2:
        return img::timecode_to_string(layer.frame_timecode2(context()));
    case counter_type_t::embedded_keycode:
        return img::keycode_to_string(layer.frame_keycode(context()));
    default:
        return {};
    }
}

} // namespace jiv
