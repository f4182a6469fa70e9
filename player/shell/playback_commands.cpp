#include "player/commands/command_table.h"
#include "player/shell/commands.h"

namespace {

using jiv::state;

void fit_timeline_to_layers(state& state)
{
    state.trim_leading_frames();
    state.fit_timeline_to_layers();
}

void trim_timeline_to_work_area(state& state)
{
    state.shift_frames(state.work_area_begin());
    state.set_timeline_length(state.work_area_end(), true);
}

} // namespace

void register_playback_commands()
{
    register_commands({
        {"play_forward", "Start playing forward, or pause if already playing forward",
         &state::toggle_play_forward},
        {"play_backward", "Start playing backward, or pause if already playing backward",
         &state::toggle_play_backward},
        {"toggle_pause", "Pause or resume playing if already paused", &state::toggle_pause},
        {"reverse_playback_direction", "Reverse playback direction", &state::reverse_playback_direction},
        {"first_frame", "Go to first work area frame", &state::go_to_work_area_begin},
        {"next_frame", "Advance one frame", &state::next_frame},
        {"prev_frame", "Go back one frame", &state::prev_frame},
        {"last_frame", "Go to the last work area frame", &state::last_frame},
        {"toggle_repeat", "Toggle repeat mode", &state::toggle_repeat},
        {"increase_fps", "Increase frames per second", &state::fps_step_up},
        {"decrease_fps", "Decrease frames per second", &state::fps_step_down},
        {"workarea_set_begin", "Set work area beginning at the current frame",
         [](state& s) { s.set_work_area_begin(static_cast<int>(s.time())); }},
        {"workarea_set_end", "Set work area end at the current frame",
         [](state& s) { s.set_work_area_end(static_cast<int>(s.time())); }},
        {"workarea_set_to_selection", "Set the work area to the in/out points of the selected layer",
         &state::work_area_to_selection, &state::single_selection},
        {"timeline_fit_all_layers", "Resize timeline to fit all layers", fit_timeline_to_layers},
        {"timeline_trim_to_workarea", "Trim timeline to work area", trim_timeline_to_work_area},
        {"toggle_continue_playback_after_drag", "Enable/disable resuming playback after scrubbing",
         [](state& s) { s.continue_playback_after_drag_ = !s.continue_playback_after_drag_; }, always,
         &state::continue_playback_after_drag},

        {"toggle_automatic_preload", "Enable/disable automatic preload",
         [](state& s) { s.automatic_preload_ = !s.automatic_preload_; }, always, &state::automatic_preload},
        {"toggle_disable_caching_globally", "Disable/enable caching", &state::toggle_disable_caching, always,
         &state::caching_disabled},
        {"preload_all_layers", "Preload all layers into cache", &state::preload_all_layers,
         [](state& s) { return !s.caching_disabled() && s.layer_count() > 0; }},
    });
}
