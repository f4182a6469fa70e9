#pragma once

#include "player/document/record.h"
#include "player/document/state.h"
#include "player/document/track_record.h"

// Settings have these fields, too.
template <class Sink>
void write_metadata_viewers(Sink& to, const jiv::state& from)
{
    to("metadata_visible", from.metadata_.visible);
    to("metadata_pos", from.metadata_.pos);
    to("metadata_width", from.metadata_.width);
    to("metadata_height", from.metadata_.height);
    to("fs_metadata_visible", from.fs_metadata_.visible);
    to("fs_metadata_pos", from.fs_metadata_.pos);
    to("fs_metadata_width", from.fs_metadata_.width);
    to("fs_metadata_height", from.fs_metadata_.height);
}

template <>
struct record<jiv::state> {
    static constexpr int version = 17;

    template <class Sink>
    static void write(Sink& to, const jiv::state& from)
    {
        to("view", from.view_);
        to("back_color", from.back_color_);
        to("safe_area_active", from.safe_area_active_);
        to("safe_area_type", from.safe_area_type_);
        to("mask_type", from.mask_type_);
        to("mask_size", from.mask_size_);
        to("grid", from.grid_);
        to("counter_type", from.counter_type_);
        write_clock(to, from);
        to("zoom_factor2", from.zoom_factor2_);
        to("pan_position", from.pan_position_);
        to("tracks", from.tracks_);
        to("selection", from.selection_);
        to("track_max", from.track_max_);
        write_tools(to, from);

        auto tables = from.lookup_table_map_;
        from.prune_lookup_table_map(tables);
        to("lookup_table_map", tables);
        to("prev_track_max", from.prev_track_max_);
        to("target_view", from.target_view_);
        to("stereo_view", from.stereo_view_);
        to("vars", from.vars_);
        write_metadata_viewers(to, from);
        to("counter2_type", from.counter2_type_);
        to("comparison_state", from.comparison_state_);
        to("comparison_bar_clr", from.comparison_bar_clr_);
    }

  private:
    template <class Sink>
    static void write_clock(Sink& to, const jiv::state& from)
    {
        to("playing", from.playing_);
        to("forward", from.forward_);
        to("repeat", from.repeat_);
        to("fpcs", from.fpcs_);
        to("can_drop_frames", from.can_drop_frames_);
        to("tm_n", from.tm_n_);
        to("tm_f", from.tm_f_);
        to("tm_l", from.tm_l_);
        to("tm_t", from.tm_t_);
    }

    template <class Sink>
    static void write_tools(Sink& to, const jiv::state& from)
    {
        to("pp_visible", from.pp_visible_);
        to("pp_pos", from.pp_pos_);
        to("pp_tab", from.pp_tab_);
        to("frame_base", from.frame_base_);
        to("infobar_visible", from.infobar_visible_);
        to("aspect_enabled", from.aspect_enabled_);
        to("aspect", from.aspect_);
        to("resolution", from.resolution_);
        to("brush_size", from.brush_size_);
        to("brush_softness", from.brush_softness_);
        to("brush_spacing", from.brush_spacing_);
        to("brush_color", from.brush_color_);
        to("back_custom_color", from.back_custom_color_);
        to("timeline_visible", from.timeline_visible_);
        to("pv_tooltip_enabled", from.pv_tooltip_enabled_);
        to("mask_transforms_enabled", from.mask_transforms_enabled_);
    }
};
