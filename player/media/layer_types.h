#pragma once

#include "player/image/color.h"

#include <compare>
#include <cstdint>

// Where a layer's pictures or sound come from. The numbers stand in compositions.
enum class ti_source_type : std::int32_t {
    none,
    image,
    sequence,
    rtv,
    avi,
    directshow,
    quicktime,
    wave,
    clipboard_image,
    shmem,
    adjustment,
    brush,
    brush_sequence,
    ph_cine,
    text,
    text_sequence,
    video,
    embedded_audio,
    r3d,
    qivf,
    ffmpeg // has no name as text: it prints as 20
};

// The text form of a kind, and the key of the message that describes it; null where there is none.
const char* source_type_name(ti_source_type type);
const char* source_type_info_key(ti_source_type type);

// Frames come from a file or a reader and go through the frame cache.
bool is_image_like(ti_source_type type);
// Frames come from a reader that stays open.
bool is_reader_kind(ti_source_type type);
// Every time shows source frame 0.
bool is_single_image(ti_source_type type);
// The letter that marks a reader's frames in their names; 0 for kinds without a reader.
char reader_letter(ti_source_type type);

enum class alpha_source_channel : std::int32_t { blue = 0, green = 1, red = 2, alpha = 3, luma = 7 };
enum class alpha_source_range : std::int32_t { none, shadows, midtones, highlights };
enum class alpha_source_mode : std::int32_t { replace, combine, multiply };
enum class target_view_type : std::int32_t { left, right, both, side_by_side_full, side_by_side_half };
enum class cache_resolution_type : std::int32_t { full, half, quarter };

// How many source pixels one cached pixel stands for in each direction.
inline int cache_factor(cache_resolution_type resolution)
{
    return 1 << static_cast<int>(resolution);
}

// Which channels of a picture are shown, and how.
enum class channel_view : std::int32_t {
    b_grayscale,
    b_color,
    b_hidden,
    g_grayscale,
    g_color,
    g_hidden,
    r_grayscale,
    r_color,
    r_hidden,
    rgb,
    alpha,
    luma
};
// What labels say of it: "B", "RG" ...; empty for all colours.
const char* channel_letters(channel_view channels);

// What is known of one source frame; a layer holds one byte for each.
// A damaged frame is in memory, too, but some of its picture is missing.
enum class frame_state_type : std::uint8_t { unknown, absent, available, no_image, damaged };

enum class r3d_decode_size : std::int32_t { full, half_premium, half, quarter, eighth };

struct r3d_color_settings {
    std::int32_t preset = 2;
    std::int32_t kelvin = 4200;
    std::int32_t tint = 0;
    std::int32_t iso = 320;
    std::int32_t compensation = 0;
    std::int32_t color_space = 0;
    std::int32_t gamma_curve = 0;
    std::int32_t video_track = 0;
    friend auto operator<=>(const r3d_color_settings&, const r3d_color_settings&) = default;
};

// A setting of the colour correction that each channel has for itself.
struct split_cc_value {
    double red = 0;
    double green = 0;
    double blue = 0;
    friend bool operator==(const split_cc_value&, const split_cc_value&) = default;
};

struct color_key {
    bool enabled = false;
    lib::color key{255, 0, 0, 0};
    std::int32_t slope = 6;
    std::int32_t tolerance = 48;
    friend bool operator==(const color_key&, const color_key&) = default;
};
