#include "player/base/paths.h"
#include "player/base/usage.h"
#include "player/media/track_info.h"

#include <cmath>

namespace {

bool corrects_colors(const track_info& layer)
{
    const auto differs = [](double value) { return std::abs(value) >= 0.1; };
    for (const track_info::color_setting* setting : track_info::color_settings()) {
        const auto [red, green, blue] = layer.color_values(*setting);
        const double usual = setting->usual();
        if (differs(red - usual) || differs(green - usual) || differs(blue - usual)) return true;
    }
    return layer.tf.temperature() != 6600 || differs(layer.tf.soft_clip() / 100.0);
}

} // namespace

void track_info::note_usage() const
{
    note_imported_file_type(path_extension(source_type == ti_source_type::sequence ? source_file() : path));
    const bool moved = pos != math::point2<std::int32_t>() || aspect != 1 || scale_x != 100 ||
                       scale_y != 100 || flip_x || flip_y || crop_xy != math::point2<std::int32_t>() ||
                       crop_wh != math::point2<std::int32_t>{width, height};
    if (moved) usage.layer_transformations_used = true;
    if (corrects_colors(*this)) usage.color_corrections_used = true;
    if (tf.lookup_table_name().find(".ocio") != std::string::npos)
        usage.ocio_files_used = true;
    else if (tf.lookup_table_name().find(".lut") != std::string::npos)
        usage.lut_files_used = true;
    if (source_type == ti_source_type::brush || source_type == ti_source_type::brush_sequence)
        usage.brush_layer_used = true;
    if (source_type == ti_source_type::text || source_type == ti_source_type::text_sequence)
        usage.text_layer_used = true;
    if (has_color_keys()) usage.color_keys_used = true;
}
