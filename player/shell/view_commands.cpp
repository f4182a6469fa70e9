#include "player/shell/command_table.h"
#include "player/shell/commands.h"

namespace {

using jiv::state;
using channel = state::channel_type;

auto solo(channel which)
{
    return [which](state& s) { s.solo_channel(which); };
}
auto cycle(channel which)
{
    return [which](state& s) { s.toggle_channel(which); };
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
    });
}
