#include "player/media/track_info.h"

#include <algorithm>
#include <cmath>

using math::nearest;

std::int32_t track_info::length() const
{
    return std::max(1, nearest(frames * retime));
}

std::int32_t track_info::in_point() const
{
    const std::int32_t whole = length();
    return std::clamp(nearest(whole * sbegin_f), 0, whole - 1);
}

std::int32_t track_info::out_point() const
{
    return std::max(in_point() + 1, nearest(length() * send_f)); // in_point is below the length
}

std::int32_t track_info::timeline_in_point() const
{
    return math::saturated(std::int64_t{begin} + in_point());
}

std::int32_t track_info::timeline_out_point() const
{
    return math::saturated(std::int64_t{begin} + out_point());
}

std::int32_t track_info::loop_count() const
{
    const std::int64_t whole = length();
    return static_cast<std::int32_t>((out_point() + whole - 1) / whole);
}

std::int32_t track_info::timeline_end() const
{
    return nearest(begin + static_cast<double>(length()) * loop_count());
}

double track_info::source_frame_at(double time) const
{
    const double x = time - begin;
    if (!(x >= in_point()) || !(x < out_point())) return -1;
    if (has_single_frame_source()) return 0;
    const std::int32_t whole = length();
    const double in_cycle = std::fmod(std::trunc(x), whole) + (x - std::trunc(x));
    // Not 1 / retime: one cycle covers exactly the source's frames.
    return in_cycle * frames / whole;
}

std::int32_t track_info::source_frame_index_at(double time) const
{
    return math::truncated(source_frame_at(time));
}

std::int32_t track_info::current_source_frame(const composition_context& at) const
{
    return is_image_source() ? source_frame_index_at(at.time) : -1;
}

void track_info::set_retime_factor(double factor)
{
    const double least = frames != 0 ? 1.0 / frames : 0.001;
    retime = std::isfinite(factor) ? std::max(factor, least) : least;
}

std::int32_t track_info::set_in_point(double frame)
{
    const std::int32_t whole = length();
    sbegin_f = static_cast<double>(std::clamp(nearest(frame), 0, whole - 1)) / whole;
    const std::int32_t out = out_point();
    send_f = static_cast<double>(out) / whole;
    return out;
}

std::int32_t track_info::set_timeline_in_point(double frame)
{
    return set_in_point(frame - begin);
}

std::int32_t track_info::set_out_point(double frame)
{
    const std::int32_t whole = length();
    send_f = std::isfinite(frame) ? frame / whole : 0;
    sbegin_f = static_cast<double>(in_point()) / whole;
    const std::int32_t out = out_point();
    send_f = static_cast<double>(out) / whole;
    return out;
}

std::int32_t track_info::set_timeline_out_point(double frame)
{
    return set_out_point(frame - begin);
}

std::int32_t track_info::set_in_out_points(double in, double out)
{
    send_f = std::isfinite(out) ? out / length() : 0;
    return set_in_point(in);
}
