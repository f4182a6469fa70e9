#include "player/commands/command_table.h"
#include "player/shell/commands.h"

namespace {

using jiv::state;
using channel = state::channel_type;
using layout = jiv::img_comparison::state_t;

auto solo(channel which)
{
    return [which](state& s) { s.solo_channel(which); };
}
auto cycle(channel which)
{
    return [which](state& s) { s.toggle_channel(which); };
}
auto compare(layout which)
{
    return [which](state& s) { s.set_comparison_state(which, true); };
}

} // namespace

void register_view_commands()
{
    register_commands({
        {"increase_zoom_factor", "Increase zoom factor", &state::zoom_in_step},
        {"decrease_zoom_factor", "Decrease zoom factor", &state::zoom_out_step},
        {"reset_zoom_factor", "Reset zoom factor", &state::reset_zoom},
        {"reset_pan_position", "Reset pan position", &state::reset_pan},
        {"channel_b", "Toggle blue channel display", solo(channel::blue)},
        {"channel_g", "Toggle green channel display", solo(channel::green)},
        {"channel_r", "Toggle red channel display", solo(channel::red)},
        {"channel_a", "Toggle alpha channel", solo(channel::alpha)},
        {"channel_l", "Toggle luma", solo(channel::luma)},
        {"channel_b_mode", "Cycle blue channel mode", cycle(channel::blue)},
        {"channel_g_mode", "Cycle green channel mode", cycle(channel::green)},
        {"channel_r_mode", "Cycle red channel mode", cycle(channel::red)},

        {"toggle_timeline", "Toggle the timeline", &state::toggle_timeline, always, &state::timeline_visible},
        {"toggle_layer_stack", "Toggle layer stack", &state::toggle_layer_stack,
         [](state& s) { return s.timeline_visible() && s.layer_count() > 0; },
         [](state& s) { return s.track_max() != 0; }},
        {"toggle_property_panel", "Toggle the layer property panel", &state::toggle_pp_visible, always,
         &state::pp_visible},
        {"toggle_metadata_viewer", "Toggle metadata viewer", &state::toggle_metadata_visible, always,
         &state::metadata_visible},
        {"toggle_infobar", "Toggle the infobar", &state::toggle_infobar_visible, always,
         &state::infobar_visible},
        {"toggle_pv_pixel_info", "Toggle the preview area pixel info", &state::toggle_pv_pixel_info, always,
         &state::pv_tooltip_enabled},
        {"toggle_mask", "Toggle mask", &state::toggle_mask, always, &state::safe_area_active},
        {"toggle_grid", "Toggle grid", &state::toggle_grid, always, &state::grid},
        {"toggle_vsync", "Toggle display synchronization", &state::toggle_vsync, always, &state::vsync},
        {"toggle_ext_device", "Toggle external output", [] {}}, // there is none
        {"switch_stereo_views", "Switch the left and right view", &state::toggle_switch_stereo_views, always,
         &state::switch_stereo_views},

        {"toggle_ab_wipe", "Toggle A/B track comparison", &state::toggle_comparison, always,
         &state::comparison_enabled},
        {"enable_ab_horizontal_wipe", "Enable horizontal A/B comparison", compare(layout::ab_horizontal),
         always, &state::comparison_is_horizontal},
        {"enable_ab_vertical_wipe", "Enable vertical A/B comparison", compare(layout::ab_vertical), always,
         &state::comparison_is_vertical},
        {"enable_abcd_wipe", "Enable A/B/C/D comparison", compare(layout::abcd), always,
         &state::comparison_is_quad},
    });
}
