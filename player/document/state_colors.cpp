#include "player/document/state.h"

#include "player/document/shell_services.h"

#include <array>
#include <cstring>

namespace jiv {

namespace {

using enum channel_view;

// --- Channels. Rows are blue, green, red; columns the view there is, in the order of channel_view.

constexpr std::array<std::array<view_type, 12>, 3> next_view{{
    {b_color, b_hidden, rgb, b_grayscale, b_color, r_color, b_grayscale, b_color, g_color, b_grayscale,
     b_grayscale, b_grayscale},
    {g_grayscale, g_color, r_color, g_color, g_hidden, rgb, g_grayscale, g_color, b_color, g_grayscale,
     g_grayscale, g_grayscale},
    {r_grayscale, r_color, g_color, r_grayscale, r_color, b_color, r_color, r_hidden, rgb, r_grayscale,
     r_grayscale, r_grayscale},
}};

constexpr const char* shown_in[3] = {
    "110001001100", // blue
    "001110001100", // green
    "001001110100", // red
};

constexpr view_type solo_views[5] = {b_grayscale, g_grayscale, r_grayscale, alpha, luma};

// --- Backgrounds, in the order of back_color_type

constexpr std::array<lib::color, 7> presets{{
    {255, 0, 0, 0},
    {255, 50, 50, 50},
    {255, 0, 255, 0},
    {255, 0, 0, 255},
    {255, 255, 0, 255},
    {255, 255, 255, 255},
    {255, 0, 0, 0}, // transparent: whoever can't show that shows black
}};

} // namespace

bool state::channel_shown(channel_type channel) const
{
    switch (channel) {
    case channel_type::alpha:
        return view_ == view_type::alpha;
    case channel_type::luma:
        return view_ == luma;
    default:
        return shown_in[static_cast<int>(channel)][static_cast<int>(view_)] == '1';
    }
}

void state::solo_channel(channel_type channel)
{
    const view_type alone = solo_views[static_cast<int>(channel)];
    view_ = view_ == alone ? rgb : alone;
}

void state::toggle_channel(channel_type channel)
{
    if (channel == channel_type::alpha || channel == channel_type::luma)
        solo_channel(channel);
    else
        view_ = next_view[static_cast<std::size_t>(channel)][static_cast<std::size_t>(view_)];
}

void state::select_channel(channel_type channel)
{
    if (shell.key_held(modifier_key::shift))
        toggle_channel(channel);
    else
        solo_channel(channel);
}

lib::color state::back_color() const
{
    return back_color_ == back_color_type::custom ? back_custom_color_
                                                  : presets[static_cast<std::size_t>(back_color_)];
}

void state::set_back_color_value(lib::color color)
{
    color.alpha = 255;
    for (int i = 0; i <= static_cast<int>(back_color_type::white); i++) {
        if (presets[i] != color) continue;
        back_color_ = static_cast<back_color_type>(i);
        return;
    }
    back_custom_color_ = color;
    back_color_ = back_color_type::custom;
}

bool state::toggle_back_color_transparent()
{
    back_color_ = back_color_transparent() ? back_color_type::black : back_color_type::transparent;
    return back_color_transparent();
}

} // namespace jiv
