#include "player/document/shell_services.h"
#include "player/panel/tabs.h"

#include <algorithm>

namespace {

// Layers that don't show have no opacity.
double shown_opacity(const track_info& layer)
{
    return layer.visible ? layer.opacity : 0;
}

void set_opacity(track_info& layer, double percent)
{
    const std::int32_t opacity = math::nearest(percent);
    layer.visible = opacity > 0;
    layer.opacity = opacity > 0 ? std::min(opacity, 100) : 100;
}

} // namespace

pp_tab_blending::pp_tab_blending(jiv::state& document) : pp_group(document)
{
    const double s = jiv::shell.ui_scale();
    const int half = math::truncated(column.width / 2 - s), quarter = column.width / 4;
    const number frames{"%.0f", {0, 120}, {1, 1}};
    const auto fade = [&](std::int32_t layer_record::*length) {
        return of_layer<double>(length, [length](track_info& layer, double value) {
            layer.*length = std::max(0, math::nearest(value));
        });
    };

    add_label(12, "panel.color_mode");
    add_chooser(20, of_layer<int>(&track_info::blend_type),
                {{0, "blend_normal"},
                 {1, "blend_add"},
                 {2, "blend_mul"},
                 {3, "blend_screen"},
                 {4, "blend_difference"}});
    add_check_box(20, "panel.invert_color", of_layer<bool>(&track_info::invert_color));
    add_label(24, "panel.alpha_mode");
    add_chooser(20, of_layer<int>(&track_info::alpha_type),
                {{0, "alpha_ignore"}, {1, "alpha_normal"}, {2, "alpha_pm"}});
    add_check_box(20, "panel.invert_alpha", of_layer<bool>(&track_info::invert_alpha));
    add_label(24, "panel.opacity_and_fade");
    add_number(20, of_layer<double>(shown_opacity, set_opacity), {"%.0f%%", {0, 100}, {10, 1}, 100, "%.0f"});
    add_number(24, fade(&track_info::fade_in), frames, {math::truncated(-quarter - s), half});
    add_number(0, fade(&track_info::fade_out), frames, {quarter, half});
    end(20);
}
