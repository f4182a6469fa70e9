#include "player/media/track_info.h"

#include <algorithm>
#include <cmath>

bool track_info::can_be_painted() const
{
    return source_type == ti_source_type::brush || source_type == ti_source_type::brush_sequence;
}

bool track_info::is_brush_at(double time) const
{
    const std::int32_t frame = source_frame_index_at(time);
    return can_be_painted() && frame >= 0 && frame < frames;
}

bool track_info::has_brush_image_at(double time) const
{
    return is_brush_at(time) &&
           (source_type == ti_source_type::brush || brush_frames.contains(source_frame_index_at(time)));
}

img::image* track_info::brush_image_at(double time)
{
    if (!is_brush_at(time)) return nullptr;
    if (source_type == ti_source_type::brush) return &brush_image.edit();

    const std::int32_t frame = source_frame_index_at(time);
    if (!brush_frames.contains(frame)) {
        if (!img::checked_image_size(width, height, 4)) return nullptr;
        set_painting(frame, blank_canvas(width, height));
    }
    return &brush_frames[frame].edit();
}

void track_info::note_painted_rows(std::int32_t top, std::int32_t bottom)
{
    painted_rows painted = held.painted;
    invalidate_images();
    if (painted.since == 0) return;
    const bool is_first = painted.top == painted.bottom;
    painted.top = is_first ? top : std::min(painted.top, top);
    painted.bottom = is_first ? bottom : std::max(painted.bottom, bottom);
    held.painted = painted;
}

void track_info::note_shown_painting()
{
    held.painted = {held.image_fp_serial};
}

void track_info::erase_brush_frame(double time)
{
    if (source_type == ti_source_type::brush_sequence && is_brush_at(time))
        set_painting(source_frame_index_at(time), {});
}

bool track_info::can_cover() const
{
    return has_single_frame_source() || source_type == ti_source_type::brush_sequence;
}

void track_info::cover(std::int32_t first, std::int32_t end)
{
    if (!can_cover() || end <= first) return;
    if (has_single_frame_source()) {
        begin = first;
        set_length(math::saturated(std::int64_t{end} - first));
        set_in_out_points(0, length());
        return;
    }

    constexpr double most = 10'000'000;
    const auto frames_for = [&](double time) {
        return static_cast<std::int32_t>(std::clamp(std::ceil(time / retime - 1e-6), 0.0, most));
    };
    const std::int32_t ahead = frames_for(static_cast<double>(begin) - first);
    const std::int32_t behind = frames_for(end - (begin + frames * retime));
    if (ahead > 0) {
        std::map<std::int32_t, lib::shared_value<img::image>> moved;
        for (const auto& [frame, canvas] : brush_frames)
            moved.emplace_hint(moved.end(), frame + ahead, canvas);
        brush_frames = std::move(moved);
    }
    change_frames(frames + ahead + behind, ahead);
    set_in_out_points(static_cast<double>(first) - begin, static_cast<double>(end) - begin);
    held.frame_states.assign(static_cast<std::size_t>(frames), frame_state_type::unknown);
    invalidate_images();
}

lib::shared_value<img::image> track_info::painting(std::int32_t source_frame) const
{
    if (source_type == ti_source_type::brush) return brush_image;
    const auto painted = brush_frames.find(source_frame);
    return painted == brush_frames.end() ? lib::shared_value<img::image>() : painted->second;
}

void track_info::set_painting(std::int32_t source_frame, const lib::shared_value<img::image>& canvas)
{
    if (source_type == ti_source_type::brush) {
        brush_image = canvas;
    } else {
        const bool painted = canvas->width != 0;
        if (painted)
            brush_frames.insert_or_assign(source_frame, canvas);
        else
            brush_frames.erase(source_frame);
        const auto i = static_cast<std::size_t>(source_frame);
        if (i < held.frame_states.size())
            held.frame_states[i] = painted ? frame_state_type::available : frame_state_type::absent;
    }
    invalidate_images();
}

img::image blank_canvas(std::int32_t width, std::int32_t height)
{
    img::image canvas = img::construct_image("BGRA", 8, width, height);
    canvas.attributes[0] = width / 2;
    canvas.attributes[1] = height / 2;
    return canvas;
}
