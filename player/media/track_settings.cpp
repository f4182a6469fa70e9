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

// A layer that isn't cropped shows the whole picture when somebody switches that on.
void track_info::set_source_size(std::int32_t pixels_x, std::int32_t pixels_y)
{
    const math::point2<std::int32_t> whole{width, height};
    const bool has_crop = crop || crop_xy != math::point2<std::int32_t>() || crop_wh != whole;
    if (!has_crop || (crop_wh.x <= 1 && crop_wh.y <= 1)) crop_wh = {pixels_x, pixels_y};
    width = pixels_x;
    height = pixels_y;
}

void track_info::toggle_difference_blend()
{
    if (blend_type == img::blend_type::normal)
        blend_type = img::blend_type::difference;
    else if (blend_type == img::blend_type::difference)
        blend_type = img::blend_type::normal;
}

// Premultiplied colours that become transparent would be added to what is below.
void track_info::expect_alpha()
{
    if (has_opaque_source()) alpha_type = img::alpha_type::normal;
}

// --- Name

void track_info::set_name(const std::string& new_name)
{
    if (new_name.empty()) {
        if (!default_name.empty()) name = default_name;
        return;
    }
    if (default_name.empty()) default_name = name;
    name = new_name;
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
