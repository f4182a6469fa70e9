#include "player/base/paths.h"
#include "player/base/usage.h"
#include "player/media/track_info.h"

#include <cmath>

namespace {

bool corrects_colors(const img::transfer& tf)
{
    const auto differs = [](double value) { return std::abs(value) >= 0.1; };
    for (int k = 0; k < 3; k++) {
        if (differs(tf.exposure(k) / 100.0) || differs(tf.brightness(k) / 10.0) ||
            differs(tf.contrast(k) / 100.0) || tf.hue(k) != 0 || tf.saturation(k) != 100 ||
            differs(100.0 / std::max(tf.gamma(k), 1) - 1) || differs(tf.lift(k) / 1000.0) ||
            differs(tf.gain(k) / 100.0 - 1))
            return true;
    }
    return tf.temperature() != 6600 || differs(tf.soft_clip() / 100.0);
}

} // namespace

void track_info::note_usage() const
{
    note_imported_file_type(path_extension(source_type == ti_source_type::sequence ? source_file() : path));
    const bool moved = pos != math::point2<std::int32_t>() || aspect != 1 || scale_x != 100 ||
                       scale_y != 100 || flip_x || flip_y || crop_xy != math::point2<std::int32_t>() ||
                       crop_wh != math::point2<std::int32_t>{width, height};
    if (moved) usage.layer_transformations_used = true;
    if (corrects_colors(tf)) usage.color_corrections_used = true;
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
