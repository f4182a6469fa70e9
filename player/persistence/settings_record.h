#pragma once

#include "player/document/composition_record.h"
#include "player/persistence/composition_file.h"
#include "player/persistence/composition_reader.h"

#include <algorithm>

template <>
struct record<pp_state> {
    static constexpr int version = 0;

    template <class Sink>
    static void write(Sink& to, const pp_state& from)
    {
        to("open", from.open);
    }
};

template <class Source>
void read_fields(Source& from, pp_state& to, int)
{
    from(to.open);
}

template <>
struct record<jiv::settings_view> {
    static constexpr int version = 36;

    template <class Sink>
    static void write(Sink& to, const jiv::settings_view& view)
    {
        const jiv::state& from = *view.document;
        write_defaults(to, from);
        write_tools(to, from);
        to("lookup_table_map", from.lookup_table_map_);
        to("default_text_attr", from.default_text_attr_);
        to("infobar_visible", from.infobar_visible_);
        to("stereo_view", from.stereo_view_);
        to("switch_views", from.switch_views_);
        to("ext_alpha", from.ext_alpha_);
        to("continue_playback_after_drag", from.continue_playback_after_drag_);
        to("disable_caching_by_default", false); // has no meaning any more
        to("default_frame_base", from.default_frame_base_);
        to("creation_timestamp", from.creation_timestamp_);
        to("aspect", from.aspect_);
        to("disable_caching", from.disable_caching_);
        to("pp_state", *view.panel);
        write_metadata_viewers(to, from);
        to("counter2_type", from.counter2_type_);
        to("parallel_preload", from.parallel_preload_);
        to("workspace_mode", from.workspace_mode_);
        to("comparison_bar_clr", from.comparison_bar_clr_);
        to("video_quality", from.video_quality_);
    }

  private:
    template <class Sink>
    static void write_defaults(Sink& to, const jiv::state& from)
    {
        to("mask_size", from.mask_size_);
        to("default_cfps", from.default_cfps_);
        to("safe_area_type", from.safe_area_type_);
        to("mask_type", from.mask_type_);
        to("default_alpha_type", from.default_alpha_type_);
        to("default_aspect", from.default_aspect_);
        to("pp_visible", from.pp_visible_);
        to("pp_position", from.pp_pos_);
        to("pp_tab", from.pp_tab_);
        to("vsync", from.vsync_);
        to("volume", from.volume_);
        to("ext_device", from.ext_device_);
        to("default_back_color", from.default_back_color_);
    }

    template <class Sink>
    static void write_tools(Sink& to, const jiv::state& from)
    {
        to("brush_size", from.brush_size_);
        to("brush_softness", from.brush_softness_);
        to("brush_spacing", from.brush_spacing_);
        to("brush_color", from.brush_color_);
        to("memory_preset", from.memory_preset_);
        to("default_back_custom_color", from.default_back_custom_color_);
        to("automatic_preload", from.automatic_preload_);
        to("timeline_visible", from.timeline_visible_);
        to("pv_tooltip_enabled", from.pv_tooltip_enabled_);
        to("counter_type", from.counter_type_);
        to("mask_transforms_enabled", from.mask_transforms_enabled_);
    }
};

template <class Source>
void read_default_colors(Source& from, jiv::state& to, int version)
{
    using state = jiv::state;
    if (version >= 9 && version <= 16) from.template skip<bool>();
    if (version < 10) return;
    from(one_of(to.default_back_color_, state::back_color_type::custom, state::back_color_type::black),
         to.brush_size_, to.brush_softness_, to.brush_spacing_, to.brush_color_);
    to.back_color_ = to.default_back_color_;
}

// The panel's place comes through its setter, which knows about the window.
template <class Source>
void read_panel_placement(Source& from, jiv::state& to, int version)
{
    if (version < 4) return;
    from(to.pp_visible_);
    const auto position = from.template take<jiv::state::point_fp>();
    to.set_pp_position(position.x, position.y);
    if (version >= 5) from(to.pp_tab_);
}

template <class Source>
void read_fields(Source& from, jiv::settings_view& view, int version)
{
    using state = jiv::state;
    state& to = *view.document;
    from(to.mask_size_, to.default_cfps_);
    if (version >= 1)
        from(one_of(to.safe_area_type_, state::safe_area_type_t::orange, state::safe_area_type_t::blue));
    if (version >= 1)
        from(one_of(to.mask_type_, state::mask_type_t::crop_safe, state::mask_type_t::transparent));
    if (version >= 2) from(one_of(to.default_alpha_type_, img::alpha_type::pm, img::alpha_type::pm));
    if (version >= 3) from(to.default_aspect_);
    read_panel_placement(from, to, version);
    if (version >= 6) from(to.vsync_);
    if (version >= 7) from(to.volume_);
    if (version >= 8) {
        from(one_of(to.ext_device_, state::ext_device_type::aja_dshow, state::ext_device_type::decklink));
        if (static_cast<int>(to.ext_device_) == 0) to.ext_device_ = state::ext_device_type::decklink;
    }
    read_default_colors(from, to, version);
    if (version >= 34)
        from(one_of(to.memory_preset_, 4, to.memory_preset_));
    else if (version >= 11)
        from.template skip<bool>();
    if (version >= 12) {
        from(to.default_back_custom_color_);
        to.default_back_custom_color_.alpha = 255;
        to.back_custom_color_ = to.default_back_custom_color_;
    }
    if (version >= 13) from(to.automatic_preload_);
    to.timeline_visible_ = to.pv_tooltip_enabled_ = true;
    if (version >= 14) from(to.timeline_visible_, to.pv_tooltip_enabled_);
    if (version >= 15)
        from(one_of(to.counter_type_, state::counter_type_t::embedded_timecode2,
                    state::counter_type_t::frame));
    if (version >= 16) from(to.mask_transforms_enabled_);
    if (version == 16) from.template skip<bool, bool>();
    if (version >= 18) from(to.lookup_table_map_);
    if (version >= 19) from(to.default_text_attr_);
    if (version >= 20) from(to.infobar_visible_);
    if (version >= 21)
        from(
            one_of(to.stereo_view_, state::stereo_view_type::anaglyph_gm, state::stereo_view_type::anaglyph));
    if (version >= 22) from(to.switch_views_);
    if (version >= 23)
        from(one_of(to.ext_alpha_, state::ext_alpha_type::external, state::ext_alpha_type::none));
    if (version >= 24) from(to.continue_playback_after_drag_);
    if (version >= 24) from.template skip<bool>();
    if (version >= 25) from(to.default_frame_base_, to.creation_timestamp_);
    if (version >= 26) from(to.aspect_);
    if (version >= 27) from(to.disable_caching_);
    if (version >= 28) from(*view.panel);
    read_metadata_viewers(from, to, version >= 29, version >= 30);
    to.metadata_.visible = to.fs_metadata_.visible = false;
    read_second_counter(from, to, version >= 31);
    if (version >= 32) from(to.parallel_preload_);
    if (version >= 33) from(one_of(to.workspace_mode_, 2, 0));
    if (version >= 35)
        from(one_of(to.comparison_bar_clr_, state::comparison_color_t::orange,
                    state::comparison_color_t::white));
    if (version >= 36) from(to.video_quality_);
}
