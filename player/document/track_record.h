#pragma once

#include "player/document/record.h"
#include "player/document/transfer_record.h"
#include "player/media/track_info.h"

template <>
struct record<text_style> {
    static constexpr int version = 1;

    template <class Sink>
    static void write(Sink& to, const text_style& from)
    {
        to("align_x", from.align_x);
        to("align_y", from.align_y);
        to("font", from.font);
        to("size", from.size);
        to("bold", from.bold);
        to("italic", from.italic);
        to("color", from.color);
        to("outline_color", from.outline_color);
        to("shadow_color", from.shadow_color);
        to("back_enabled", from.has_back_color);
        to("back_color", from.back_color);
        to("back_cover_layer", from.back_cover_layer);
    }
};

template <>
struct record<color_key> {
    static constexpr int version = 0;

    template <class Sink>
    static void write(Sink& to, const color_key& from)
    {
        to("enabled", from.enabled);
        to("key", from.key);
        to("slope", from.slope);
        to("tolerance", from.tolerance);
    }
};

template <>
struct record<img::layer> {
    static constexpr int version = 0;

    template <class Sink>
    static void write(Sink& to, const img::layer& from)
    {
        to("key", from.key);
        to("index", from.index);
        to("name", from.name);
    }
};

template <>
struct record<r3d_color_settings> {
    static constexpr int version = 2;

    template <class Sink>
    static void write(Sink& to, const r3d_color_settings& from)
    {
        to("preset", from.preset);
        to("kelvin", from.kelvin);
        to("tint", from.tint);
        to("iso", from.iso);
        to("compensation", from.compensation);
        to("color_space", from.color_space);
        to("gamma_curve", from.gamma_curve);
        to("video_track", from.video_track);
    }
};

template <>
struct record<track_info> {
    static constexpr int version = 22;

    template <class Sink>
    static void write(Sink& to, const track_info& from)
    {
        write_source(to, from);
        write_placement(to, from);
        write_look(to, from);
        if constexpr (Sink::holds_media) write_pictures(to, from);
        write_details(to, from);
    }

  private:
    template <class Sink>
    static void write_source(Sink& to, const track_info& from)
    {
        to("id", from.id);
        to("source_type", from.stored_source_type());
        to("frames", from.frames);
        to("width", from.width);
        to("height", from.height);
        to("fpcs", from.fpcs);
        to("fpcs2", from.fpcs2);
        to("path", from.path);
        to("mask", from.mask);
        to("range", from.range);
        to("names", from.names);
        to("vdev", from.vdev);
        if constexpr (Sink::holds_media)
            if (from.stored_source_type() == ti_source_type::shmem) to("shmem", from.shmem_source);
    }

    template <class Sink>
    static void write_placement(Sink& to, const track_info& from)
    {
        to("begin", from.begin);
        to("retime", from.retime);
        to("sbegin_f", from.sbegin_f);
        to("send_f", from.send_f);
        to("name", from.name);
        to("pos", from.pos);
    }

    template <class Sink>
    static void write_look(Sink& to, const track_info& from)
    {
        to("alpha_type", from.alpha_type);
        to("blend_type", from.blend_type);
        to("depth_blend_type", 0); // these two have no meaning any more
        to("visible", from.visible);
        to("opacity", from.opacity);
        to("invert_color", from.invert_color);
        to("invert_alpha", from.invert_alpha);
        to("invert_depth", false);
        to("alpha_source_id", from.alpha_source_id);
        to("alpha_source_channel", from.alpha_source_channel);
        to("alpha_source_range", from.alpha_source_range);
        to("alpha_source_invert", from.alpha_source_invert);
        to("alpha_source_stretch", from.alpha_source_stretch);
        to("alpha_source_mode", from.alpha_source_mode);
        to("alpha_source_channel2", from.alpha_source_channel2);
        to("tf", from.tf);
        to("auto_update", from.auto_update);
        to("disable_cache", from.disable_cache);
        to("aspect", from.aspect);
        to("scale_x", from.scale_x);
        to("scale_y", from.scale_y);
        to("flip_x", from.flip_x);
        to("flip_y", from.flip_y);
        to("border", from.border);
        to("border_color", from.border_color);
        to("crop", from.crop);
        to("crop_xy", from.crop_xy);
        to("crop_wh", from.crop_wh);
    }

    template <class Sink>
    static void write_pictures(Sink& to, const track_info& from)
    {
        static const img::image nothing;
        if (from.source_type == ti_source_type::clipboard_image)
            to("clipboard_image", from.clipboard_image ? *from.clipboard_image : nothing);
        else if (from.source_type == ti_source_type::brush)
            to("brush_image", from.brush_image);
        else if (from.source_type == ti_source_type::brush_sequence)
            to("brush_frames", from.brush_frames);
        else if (from.source_type == ti_source_type::embedded_audio)
            to("audio_clip", from.audio_clip);
    }

    template <class Sink>
    static void write_details(Sink& to, const track_info& from)
    {
        to("text", from.text);
        to("text_attr", from.text_attr);
        to("ck_primary", from.ck_primary);
        to("ck_secondary", from.ck_secondary);
        to("fade_in", from.fade_in);
        to("fade_out", from.fade_out);
        to("blur_radius", from.blur_radius);
        to("layer", from.layer);
        to("layers", from.layers);
        to("version", from.version);
        to("versions", from.versions);
        to("target_view", from.target_view);
        to("safe_area", from.safe_area);
        to("channels", from.channels);
        to("rds", from.rds);
        to("rcs", from.rcs);
        to("group_id", from.group_id);
        to("audible", from.audible);
        to("volume", from.volume);
        to("default_name", from.default_name);
        to("comparison_letter", from.comparison_letter);
    }
};
