#include "player/media/track_info.h"

bool track_info::is_brush_at(double time) const
{
    const std::int32_t frame = source_frame_index_at(time);
    const bool paints = source_type == ti_source_type::brush || source_type == ti_source_type::brush_sequence;
    return paints && frame >= 0 && frame < frames;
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
    if (!brush_frames.contains(frame) && !img::checked_image_size(width, height, 4)) return nullptr;
    img::image& canvas = brush_frames[frame].edit();
    if (canvas.width == 0) {
        canvas = img::construct_image("BGRA", 8, width, height);
        canvas.attributes[0] = width / 2;
        canvas.attributes[1] = height / 2;
    }
    const auto i = static_cast<std::size_t>(frame);
    if (i < frame_states.size()) frame_states[i] = frame_state_type::available;
    return &canvas;
}

void track_info::erase_brush_frame(double time)
{
    if (source_type != ti_source_type::brush_sequence || !is_brush_at(time)) return;
    const std::int32_t frame = source_frame_index_at(time);
    brush_frames.erase(frame);
    const auto i = static_cast<std::size_t>(frame);
    if (i < frame_states.size()) frame_states[i] = frame_state_type::absent;
    invalidate_images();
}
