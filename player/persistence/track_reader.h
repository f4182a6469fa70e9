#pragma once

#include "player/document/track_record.h"
#include "player/media/source_opening.h"
#include "player/persistence/source.h"
#include "player/persistence/transfer_reader.h"

#include <memory>

template <class Source>
void read_fields(Source& from, text_style& to, int version)
{
    from(one_of(to.align_x, 2, 1), one_of(to.align_y, 2, 1), to.font, to.size, to.bold, to.italic, to.color,
         to.outline_color, to.shadow_color, to.has_back_color, to.back_color);
    to.back_cover_layer = version >= 1 && from.template take<bool>();
}

template <class Source>
void read_fields(Source& from, color_key& to, int)
{
    from(to.enabled, to.key, to.slope, to.tolerance);
}

template <class Source>
void read_fields(Source& from, img::layer& to, int)
{
    from(one_of(to.key, 2, 0), to.index, to.name);
}

template <class Source>
void read_fields(Source& from, r3d_color_settings& to, int version)
{
    from(one_of(to.preset, 3, 3), to.kelvin, to.tint, to.iso, to.compensation, to.color_space);
    if (version >= 1) from(to.gamma_curve);
    if (version >= 2) from(to.video_track);
}

// A picture to paint on: painting counts on its planes.
inline void check_canvas(const img::image& canvas)
{
    for (int plane = 0; plane < 8; plane++)
        if (canvas.names[plane] != (plane < 4 ? "BGRA"[plane] : 0) || (plane < 4 && canvas.bits[plane] != 8))
            throw io::invalid_format("(reader)", "Not a picture to paint on");
    if (canvas.pixel_count() == 0) throw io::invalid_format("(reader)", "Empty picture");
}

// What no other file holds. XML has none of it, and such a layer is nothing but a place there.
template <class Source>
void read_pictures(Source& from, track_info& to)
{
    const bool generated =
        to.source_type == ti_source_type::clipboard_image || to.source_type == ti_source_type::brush ||
        to.source_type == ti_source_type::brush_sequence || to.source_type == ti_source_type::embedded_audio;
    if constexpr (!Source::holds_media) {
        if (generated) to.source_type = to.source_type_at_open = ti_source_type::none;
    } else if (to.source_type == ti_source_type::clipboard_image) {
        to.clipboard_image = std::make_shared<img::image>(from.template take<img::image>());
    } else if (to.source_type == ti_source_type::brush) {
        from(to.brush_image);
        check_canvas(*to.brush_image);
    } else if (to.source_type == ti_source_type::brush_sequence) {
        from(to.brush_frames);
        for (const auto& [frame, canvas] : to.brush_frames)
            check_canvas(*canvas);
    } else if (to.source_type == ti_source_type::embedded_audio) {
        from(to.audio_clip);
    }
}

// The source isn't opened: only who has read the whole composition knows where to look for it.
template <class Source>
void read_fields(Source& from, track_info& to, int version)
{
    from(to.id, one_of(to.source_type, ti_source_type::ffmpeg, ti_source_type::none), to.frames, to.width,
         to.height, to.fpcs);
    to.source_type_at_open = to.source_type;
    if (version >= 5) from(to.fpcs2);
    from(to.path, to.mask);
    if (version >= 7) from(to.range);
    from(to.names);
    if (version >= 9) from(to.vdev);
    if constexpr (Source::holds_media)
        if (version >= 6 && to.source_type == ti_source_type::shmem) {
            // Empty when its renderer had gone: that may be back.
            const auto block = from.template take<std::vector<std::uint8_t>>();
            if (!block.empty()) open_stored_shared_memory(to, block);
        }

    from(to.begin, to.retime, to.sbegin_f, to.send_f, to.name, to.pos);
    from(one_of(to.alpha_type, img::alpha_type::pm, img::alpha_type::pm),
         one_of(to.blend_type, img::blend_type::difference, img::blend_type::normal));
    from.template skip<std::int32_t>();
    from(to.visible, to.opacity, to.invert_color, to.invert_alpha);
    from.template skip<bool>();
    from(to.alpha_source_id,
         one_of(to.alpha_source_channel, alpha_source_channel::luma, alpha_source_channel::alpha));
    to.alpha_source_range = alpha_source_range::none;
    if (version >= 21)
        from(one_of(to.alpha_source_range, alpha_source_range::highlights, alpha_source_range::none));
    from(to.alpha_source_invert, to.alpha_source_stretch,
         one_of(to.alpha_source_mode, alpha_source_mode::multiply, alpha_source_mode::replace),
         one_of(to.alpha_source_channel2, alpha_source_channel::luma, alpha_source_channel::alpha));
    from(to.tf, to.auto_update, to.disable_cache, to.aspect);

    from(to.scale_x);
    to.scale_y = to.scale_x;
    if (version >= 2) from(to.scale_y);
    to.flip_x = to.flip_y = false;
    if (version >= 1) from(to.flip_x, to.flip_y);
    to.border = false;
    to.border_color = {255, 59, 169, 161};
    if (version >= 3) from(to.border, to.border_color);
    to.border_color.alpha = 255;
    to.crop = false;
    to.crop_xy = {};
    to.crop_wh = {to.width, to.height};
    if (version >= 4) from(to.crop, to.crop_xy, to.crop_wh);
    read_pictures(from, to);

    if (version >= 8) from(to.text, to.text_attr);
    if (version >= 10) from(to.ck_primary, to.ck_secondary);
    if (version >= 11) from(to.fade_in, to.fade_out, to.blur_radius);
    if (version >= 12) from(to.layer, to.layers);
    if (version >= 13) from(to.version, to.versions);
    if (version >= 14)
        from(one_of(to.target_view, target_view_type::side_by_side_half, target_view_type::both));
    if (version >= 15) from(to.safe_area);
    if (version >= 16) from(one_of(to.channels, channel_view::luma, channel_view::rgb));
    if (version >= 17) from(one_of(to.rds, r3d_decode_size::eighth, r3d_decode_size::half), to.rcs);
    if (version >= 18) from(to.group_id);
    if (version >= 19) from(to.audible, to.volume);
    if (version >= 20) from(to.default_name);
    if (version >= 22) from(to.comparison_letter);
}
