#pragma once

#include "player/document/composition_record.h"
#include "player/persistence/source.h"
#include "player/persistence/track_reader.h"

#include <map>
#include <string>

// Fields that the composition and the settings have in common, each with its own versions.

template <class Source>
void read_metadata_viewers(Source& from, jiv::state& to, bool in_window, bool in_full_screen)
{
    auto& window = to.metadata_;
    auto& full_screen = to.fs_metadata_;
    if (in_window) from(window.visible, window.pos, window.width, window.height);
    full_screen = window;
    full_screen.visible = false;
    if (in_full_screen) from(full_screen.visible, full_screen.pos, full_screen.width, full_screen.height);
}

// Old files have one counter, and timecode was no choice for it.
template <class Source>
void read_second_counter(Source& from, jiv::state& to, bool stored)
{
    using counter = jiv::state::counter_type_t;
    if (stored) return from(one_of(to.counter2_type_, counter::embedded_timecode2, counter::frame));
    if (to.counter_type_ == counter::frame) to.counter_type_ = counter::timecode;
    to.counter2_type_ = counter::frame;
}

template <class Source>
void read_selection(Source& from, jiv::state& to, int version)
{
    if (version >= 4)
        from(to.selection_);
    else
        to.select_layer(static_cast<std::int32_t>(from.template take<std::uint32_t>())); // none: 4294967295
}

template <class Source>
void read_fields(Source& from, jiv::state& to, int version)
{
    using state = jiv::state;
    from(one_of(to.view_, jiv::view_type::luma, jiv::view_type::rgb),
         one_of(to.back_color_, state::back_color_type::custom, state::back_color_type::black),
         to.safe_area_active_,
         one_of(to.safe_area_type_, state::safe_area_type_t::orange, state::safe_area_type_t::none),
         one_of(to.mask_type_, state::mask_type_t::crop_safe, state::mask_type_t::none), to.mask_size_,
         to.grid_,
         one_of(to.counter_type_, state::counter_type_t::embedded_timecode2, state::counter_type_t::frame),
         to.playing_, to.forward_, one_of(to.repeat_, state::repeat_type::loop, state::repeat_type::loop),
         to.fpcs_, to.can_drop_frames_, to.tm_n_, to.tm_f_, to.tm_l_, to.tm_t_, to.zoom_factor2_,
         to.pan_position_, to.tracks_);
    read_selection(from, to, version);
    from(to.track_max_, to.pp_visible_, to.pp_pos_, to.pp_tab_, to.frame_base_, to.infobar_visible_);
    to.aspect_enabled_ = false;
    if (version >= 1) from(to.aspect_enabled_, to.aspect_);
    if (version >= 1 && version <= 7) from.template skip<bool>();
    to.resolution_ = cache_resolution_type::full;
    if (version >= 2)
        from(one_of(to.resolution_, cache_resolution_type::quarter, cache_resolution_type::full));
    if (version >= 3) from(to.brush_size_, to.brush_softness_, to.brush_spacing_, to.brush_color_);
    if (version >= 5) from(to.back_custom_color_);
    to.timeline_visible_ = to.pv_tooltip_enabled_ = true;
    if (version >= 6) from(to.timeline_visible_, to.pv_tooltip_enabled_);
    if (version >= 7) from(to.mask_transforms_enabled_);
    if (version == 7) from.template skip<bool, bool>();
    if (version >= 9) {
        auto tables = from.template take<std::map<std::string, img::lookup_table>>();
        to.prune_lookup_table_map(tables);
        to.merge_lookup_tables(tables);
    }
    to.prev_track_max_ = 0;
    if (version >= 10) from(to.prev_track_max_);
    if (version >= 11)
        from(
            one_of(to.target_view_, target_view_type::both, target_view_type::left),
            one_of(to.stereo_view_, state::stereo_view_type::anaglyph_gm, state::stereo_view_type::anaglyph));
    if (version >= 12) from(to.vars_);
    read_metadata_viewers(from, to, version >= 13, version >= 14);
    read_second_counter(from, to, version >= 15);
    if (version >= 16)
        from(one_of(to.comparison_state_, jiv::img_comparison::state_t::abcd,
                    jiv::img_comparison::state_t::ab_horizontal));
    if (version >= 17)
        from(one_of(to.comparison_bar_clr_, state::comparison_color_t::orange,
                    state::comparison_color_t::white));
}
