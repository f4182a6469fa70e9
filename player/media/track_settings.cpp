#include "player/media/frame_cache.h"
#include "player/media/track_info.h"

#include <algorithm>
#include <cmath>

// --- Size and place

void track_info::set_pixel_aspect(double value)
{
    if (std::isfinite(value)) aspect = std::max(value, 0.001);
}

// The crop keeps its place in the picture.
static void resize_with_crop(std::int32_t& length, std::int32_t value, std::int32_t& crop_center,
                             std::int32_t& crop_length)
{
    value = std::max(value, 0);
    if (length != 0) {
        crop_center = math::nearest(static_cast<double>(value) * crop_center / length);
        crop_length = math::nearest(static_cast<double>(value) * crop_length / length);
    }
    length = value;
}

void track_info::set_width(std::int32_t pixels)
{
    if (has_settable_size()) resize_with_crop(width, pixels, crop_xy.x, crop_wh.x);
}

void track_info::set_height(std::int32_t pixels)
{
    if (has_settable_size()) resize_with_crop(height, pixels, crop_xy.y, crop_wh.y);
}

void track_info::toggle_difference_blend()
{
    if (blend_type == img::blend_type::normal)
        blend_type = img::blend_type::difference;
    else if (blend_type == img::blend_type::difference)
        blend_type = img::blend_type::normal;
}

// --- Name and time

void track_info::set_name(const std::string& new_name)
{
    if (new_name.empty()) {
        if (!default_name.empty()) name = default_name;
        return;
    }
    if (default_name.empty()) default_name = name;
    name = new_name;
}

void track_info::set_length(std::int32_t length_in_frames)
{
    if (has_single_frame_source() && length_in_frames > 0) retime = length_in_frames;
}

void track_info::set_loop_count(std::int32_t cycles)
{
    if (cycles > 0) set_out_point(static_cast<double>(cycles) * length());
}

void track_info::snap_out_point_to_cycles()
{
    const std::int64_t cycle = length();
    send_f = std::max<double>(1, static_cast<double>((out_point() + cycle / 2) / cycle));
}

// Every value is in percent of the layer's own, and 0 outside the layer.
std::int32_t track_info::faded_value(double time, std::int32_t value) const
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

// --- Source

void track_info::select_image_layer(const img::layer& wanted)
{
    if (wanted == layer) return;
    layer = wanted;
    source_changed();
    invalidate_images();
    clear_frame_states();
}

void track_info::select_image_layer_index(std::int32_t index)
{
    const auto found = std::ranges::find(layers, index, &img::layer::index);
    if (found != layers.end())
        select_image_layer(*found);
    else if (index == -1)
        select_image_layer({});
}

void track_info::select_image_layer_name(const std::string& wanted)
{
    const auto found = std::ranges::find(layers, wanted, &img::layer::name);
    if (wanted.empty())
        select_image_layer({});
    else if (found != layers.end())
        select_image_layer(*found);
}

void track_info::set_image_channels(channel_view view)
{
    channels = view;
    invalidate_images();
}

void track_info::set_disable_caching(bool disable)
{
    disable_cache = disable;
    if (disable)
        invalidate_all();
    else
        invalidate_images();
    clear_direct_source();
    clear_frame_states();
}

void track_info::set_r3d_setting(std::int32_t r3d_color_settings::*setting, std::int32_t value)
{
    rcs.*setting = value;
    clear_frame_states();
    invalidate_images();
}

// --- Text

void track_info::set_text(const std::u16string& new_text)
{
    text = new_text;
    text_changed();
}

void track_info::set_text_style(const text_style& style)
{
    text_attr = style;
    text_changed();
}

void track_info::text_changed()
{
    invalidate_images();
    held.rendered_text.clear();
}
