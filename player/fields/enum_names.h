#pragma once

#include "player/document/state.h"
#include "player/image/blend_types.h"
#include "player/image/transfer.h"
#include "player/media/layer_types.h"

#include <array>

// Layers hold these as numbers.
enum class align_x_type { left, center, right };
enum class align_y_type { top, middle, bottom };
enum class r3d_color_preset { clip, baseline, raw, rmd };

// The names that values have in the command language, by number. Null: can't be typed, and shows as a number.
template <class Enum>
inline constexpr std::array<const char*, 0> enum_names;

template <class... Names>
constexpr std::array<const char*, sizeof...(Names)> by_number(Names... names)
{
    return {names...};
}

// clang-format off
template <> inline constexpr auto enum_names<align_x_type> = by_number("left", "center", "right");
template <> inline constexpr auto enum_names<align_y_type> = by_number("top", "middle", "bottom");
template <> inline constexpr auto enum_names<alpha_source_channel> =
    by_number("blue", "green", "red", "alpha", nullptr, nullptr, nullptr, "luma");
template <> inline constexpr auto enum_names<alpha_source_mode> = by_number("replace", "combine", "multiply");
template <> inline constexpr auto enum_names<alpha_source_range> =
    by_number("none", "shadows", "midtones", "highlights");
template <> inline constexpr auto enum_names<img::alpha_type> = by_number("ignore", "normal", "pm", "mask");
template <> inline constexpr auto enum_names<img::blend_type> =
    by_number("normal", "add", "multiply", "screen", "difference");
template <> inline constexpr auto enum_names<img::transfer::color_space_type> =
    by_number("default", "linear", "srgb");
template <> inline constexpr auto enum_names<cache_resolution_type> = by_number("full", "half", "quarter");
template <> inline constexpr auto enum_names<target_view_type> =
    by_number("left", "right", "both", "side_by_side_full", "side_by_side_half");
template <> inline constexpr auto enum_names<r3d_decode_size> =
    by_number("full", "half_premium", "half", "quarter", "eighth");
template <> inline constexpr auto enum_names<r3d_color_preset> = by_number("clip", "baseline", "raw", "rmd");

template <> inline constexpr auto enum_names<jiv::view_type> =
    by_number("b_grayscale", "b_color", "b_hidden", "g_grayscale", "g_color", "g_hidden",
              "r_grayscale", "r_color", "r_hidden", "rgb", "alpha", "luma");
template <> inline constexpr auto enum_names<jiv::state::back_color_type> =
    by_number("black", "dark_grey", "green", "blue", "magenta", "white", "transparent", "custom");
template <> inline constexpr auto enum_names<jiv::state::safe_area_type_t> =
    by_number("none", "blue", "orange");
template <> inline constexpr auto enum_names<jiv::state::mask_type_t> =
    by_number("none", "transparent", "crop", "crop_safe");
template <> inline constexpr auto enum_names<jiv::state::repeat_type> =
    by_number("none", "ping_pong", "loop");
template <> inline constexpr auto enum_names<jiv::state::counter_type_t> =
    by_number("frame", "timecode", "frame_from_name", "embedded_frame", "embedded_timecode",
              "embedded_keycode", "embedded_timecode2");
template <> inline constexpr auto enum_names<jiv::state::stereo_view_type> =
    by_number("anaglyph", "interlaced", "checkerboard", "anaglyph_gm");
template <> inline constexpr auto enum_names<jiv::state::ext_device_type> =
    by_number(nullptr, "decklink", "firewire", "vtoaster", "bluefish", "secondary", "tertiary", "aja_dshow");
template <> inline constexpr auto enum_names<jiv::state::ext_alpha_type> =
    by_number("none", "internal", "external");
// clang-format on
