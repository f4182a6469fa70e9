#include "player/media/track_info.h"

#include <algorithm>
#include <cmath>

using math::nearest;

std::int32_t layer_record::length() const
{
    return std::max(1, nearest(frames * retime));
}

std::int32_t layer_record::in_point() const
{
    const std::int32_t whole = length();
    return std::clamp(nearest(whole * sbegin_f), 0, whole - 1);
}

std::int32_t layer_record::out_point() const
{
    return std::max(in_point() + 1, nearest(length() * send_f)); // in_point is below the length
}

std::int32_t layer_record::timeline_in_point() const
{
    return math::sum(begin, in_point());
}

std::int32_t layer_record::timeline_out_point() const
{
    return math::sum(begin, out_point());
}

std::int32_t layer_record::loop_count() const
{
    const std::int64_t whole = length();
    return static_cast<std::int32_t>((out_point() + whole - 1) / whole);
}

std::int32_t layer_record::timeline_end() const
{
    return nearest(begin + static_cast<double>(length()) * loop_count());
}

double layer_record::source_frame_at(double time) const
{
    const double x = time - begin;
    if (!(x >= in_point()) || !(x < out_point())) return -1;
    if (has_single_frame_source()) return 0;
    const std::int32_t whole = length();
    const double in_cycle = std::fmod(std::trunc(x), whole) + (x - std::trunc(x));
    // Not 1 / retime: one cycle covers exactly the source's frames.
    return in_cycle * frames / whole;
}

std::int32_t layer_record::source_frame_index_at(double time) const
{
    return math::truncated(source_frame_at(time));
}

std::int32_t layer_record::current_source_frame(const composition_context& at) const
{
    return is_image_source() ? source_frame_index_at(at.time) : -1;
}

void layer_record::set_retime_factor(double factor)
{
    const double least = frames != 0 ? 1.0 / frames : 0.001;
    retime = std::isfinite(factor) ? std::max(factor, least) : least;
}

std::int32_t layer_record::set_in_point(double frame)
{
    const std::int32_t whole = length();
    sbegin_f = static_cast<double>(std::clamp(nearest(frame), 0, whole - 1)) / whole;
    const std::int32_t out = out_point();
    send_f = static_cast<double>(out) / whole;
    return out;
}

std::int32_t layer_record::set_timeline_in_point(double frame)
{
    return set_in_point(frame - begin);
}

std::int32_t layer_record::set_out_point(double frame)
{
    const std::int32_t whole = length();
    send_f = std::isfinite(frame) ? frame / whole : 0;
    sbegin_f = static_cast<double>(in_point()) / whole;
    const std::int32_t out = out_point();
    send_f = static_cast<double>(out) / whole;
    return out;
}

std::int32_t layer_record::set_timeline_out_point(double frame)
{
    return set_out_point(frame - begin);
}

std::int32_t layer_record::set_in_out_points(double in, double out)
{
    send_f = std::isfinite(out) ? out / length() : 0;
    return set_in_point(in);
}

// A source that is exactly as long as the layer shows of it isn't cut.
static source_places places_of(const layer_record& layer)
{
    source_places places;
    const std::int32_t whole = layer.length();
    const std::int32_t out = layer.out_point();
    if (layer.in_point() > 0) places.in = layer.in_point();
    places.cycles = out / whole;
    if (out % whole != 0) places.out = out % whole;
    return places;
}

void track_info::change_frames(std::int32_t count, std::int64_t ahead)
{
    source_places places = held.places.value_or(source_places());
    if (places.length != length() || places.sbegin_f != sbegin_f || places.send_f != send_f) {
        const double rest = places.rest;
        places = places_of(*this);
        places.rest = rest;
    }

    const double exact = begin + places.rest - static_cast<double>(ahead) * retime;
    const std::int32_t moved = math::saturated(std::int64_t{begin} - nearest(exact));
    begin = nearest(exact);
    places.rest = exact - begin;
    frames = count;
    places.length = length();
    for (std::optional<std::int32_t>* const point : {&places.in, &places.out})
        if (*point) *point = math::sum(**point, moved);
    const std::int32_t cut = std::clamp(places.out.value_or(0), 0, places.length);
    set_in_out_points(std::max(places.in.value_or(0), 0),
                      static_cast<double>(places.cycles) * places.length + cut);
    places.sbegin_f = sbegin_f;
    places.send_f = send_f;
    held.places = places;
}

void layer_record::snap_out_point_to_cycles()
{
    const std::int64_t cycle = length();
    send_f = std::max<double>(1, static_cast<double>((out_point() + cycle / 2) / cycle));
}

void layer_record::set_loop_count(std::int32_t cycles)
{
    if (cycles > 0) set_out_point(static_cast<double>(cycles) * length());
}

void layer_record::set_length(std::int32_t length_in_frames)
{
    if (has_single_frame_source() && length_in_frames > 0) retime = length_in_frames;
}

// Every value is in percent of the layer's own, and 0 outside the layer.
std::int32_t layer_record::faded_value(double time, std::int32_t value) const
{
    const double frame = std::floor(time); // fades go from frame to frame, as they are exported
    const double in = timeline_in_point();
    const double out = timeline_out_point();
    if (!(frame >= in && frame < out)) return 0;
    std::int32_t faded = value;
    if (frame < in + fade_in)
        faded = std::min(faded, math::nearest((frame - in + 1) * value / (fade_in + 1.0)));
    if (frame >= out - fade_out)
        faded = std::min(faded, math::nearest((out - frame) * value / (fade_out + 1.0)));
    return faded;
}
