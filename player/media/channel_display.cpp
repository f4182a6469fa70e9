#include "player/media/channel_display.h"

#include "player/image/color_encoding.h"
#include "player/image/conversions.h"
#include "player/image/frame_layout.h"
#include "player/image/kernels.h"
#include "player/image/pixel_runs.h"

#include <array>
#include <bit>

namespace {

enum class effect { grayscale, color, hidden }; // of one channel

struct channel_effect {
    int channel; // 0 blue, 1 green, 2 red
    ::effect effect;
};

// For the nine views of single channels, which come first.
channel_effect effect_of(channel_view view)
{
    return {static_cast<int>(view) / 3, static_cast<effect>(static_cast<int>(view) % 3)};
}

bool is_single_channel(channel_view view)
{
    return view >= channel_view::b_grayscale && view <= channel_view::r_hidden;
}

// Planes of 8 or 16 bits

bool has_color_plane(const img::image& picture, int channel)
{
    // In a grey picture, alpha may stand where green does in others.
    return picture.names[channel] && channel < img::layout_of(picture).extra;
}

void copy_channel(img::image& picture, int from, int to)
{
    if (from == to || !has_color_plane(picture, to)) return;
    img::copy_plane(picture.planes[to], picture.planes[from]);
    picture.bits[to] = picture.bits[from];
}

void clear_channel(img::image& picture, int channel)
{
    if (has_color_plane(picture, channel)) img::fill_plane(picture.planes[channel], 0);
}

void show_luma(img::image& picture)
{
    for (const int k : {0, 1, 2})
        if (!has_color_plane(picture, k) || picture.bits[k] != picture.bits[0]) return;
    img::parallel_pixels(picture.width, picture.height, [&](std::size_t first, std::size_t count) {
        std::uint8_t* bytes[3];
        std::uint16_t* halves[3];
        for (int k = 0; k < 3; ++k) {
            bytes[k] = picture.planes[k].data() + first;
            halves[k] = reinterpret_cast<std::uint16_t*>(picture.planes[k].data()) + first;
        }
        if (picture.bits[0] == 16)
            img::luma_planes_u16(halves[0], halves[1], halves[2], count);
        else
            img::gray_planes_in_place(bytes[0], bytes[1], bytes[2], count);
    });
}

void show_alpha(img::image& picture)
{
    const int alpha = img::layout_of(picture).extra;
    for (const int k : {0, 1, 2}) {
        if (picture.names[alpha])
            copy_channel(picture, alpha, k);
        else
            clear_channel(picture, k);
    }
}

void filter_planes(img::image& picture, channel_view view)
{
    if (view == channel_view::luma) {
        show_luma(picture);
    } else if (view == channel_view::alpha) {
        show_alpha(picture);
    } else if (is_single_channel(view)) {
        const auto [channel, effect] = effect_of(view);
        for (const int k : {0, 1, 2}) {
            if (effect == effect::grayscale && has_color_plane(picture, channel))
                copy_channel(picture, channel, k);
            else if (effect != effect::grayscale && (k == channel) == (effect == effect::hidden))
                clear_channel(picture, k);
        }
    }
}

// Words of three film codes, red in the high bits, the lowest two unused

constexpr std::uint32_t three_times = 0x401004;

template <class Change>
void change_words(img::image& picture, Change change)
{
    const bool swapped = picture.names[0] == 'U';
    auto* words = reinterpret_cast<std::uint32_t*>(picture.planes[0].data());
    img::parallel_pixels(picture.width, picture.height, [&](std::size_t first, std::size_t count) {
        for (std::size_t i = first; i < first + count; ++i)
            words[i] = change(swapped ? __builtin_bswap32(words[i]) : words[i]);
    });
    if (swapped) picture.names[0] = 'u';
}

void show_packed_luma(img::image& picture)
{
    std::array<std::uint32_t, 256> words;
    for (std::size_t grey = 0; grey < 256; ++grey) {
        const double linear = img::srgb_to_linear(static_cast<double>(grey) / 255);
        words[grey] = static_cast<std::uint32_t>(img::linear_to_cineon_code(linear)) * three_times;
    }
    img::image shown;
    img::transfer_image(shown, picture, img::transfer());
    auto* to = reinterpret_cast<std::uint32_t*>(picture.planes[0].data());
    img::parallel_pixels(picture.width, picture.height, [&](std::size_t first, std::size_t count) {
        std::uint8_t* grey = shown.planes[0].data() + first;
        img::luma_plane(grey, shown.planes[1].data() + first, shown.planes[2].data() + first, grey, count);
        img::bytes_through_table32(grey, words.data(), to + first, count);
    });
    if (picture.names[0] == 'U') picture.names[0] = 'u';
}

void filter_packed(img::image& picture, channel_view view)
{
    if (view == channel_view::luma) {
        show_packed_luma(picture);
    } else if (view == channel_view::alpha) {
        img::image shown;
        img::transfer_image(shown, picture, img::transfer());
        picture.swap(shown);
        show_alpha(picture);
    } else if (is_single_channel(view)) {
        const auto [channel, effect] = effect_of(view);
        const int shift = 2 + 10 * channel;
        const std::uint32_t own = 0x3ffu << shift;
        if (effect == effect::grayscale)
            change_words(picture, [=](std::uint32_t word) { return (word >> shift & 0x3ff) * three_times; });
        else
            change_words(picture, [mask = effect == effect::color ? own : ~own](std::uint32_t word) {
                return word & mask;
            });
    }
}

} // namespace

void channel_display_filter(img::image& picture, channel_view view)
{
    if (view == channel_view::rgb || !picture.names[0]) return;
    if (picture.bits[0] == 32)
        filter_packed(picture, view);
    else
        filter_planes(picture, view);
}

void channel_display_filter_fp(img::image_fp& picture, channel_view view)
{
    auto& planes = picture.planes;
    const auto copy = [&](int from, int to) {
        if (from != to) planes[to].assign(planes[from].data(), planes[from].size());
    };
    if (view == channel_view::luma) {
        img::parallel_pixels(picture.width, picture.height, [&](std::size_t first, std::size_t count) {
            img::luma_planes_fp(planes[0].data() + first, planes[1].data() + first, planes[2].data() + first,
                                count);
        });
    } else if (view == channel_view::alpha) {
        for (const int k : {0, 1, 2}) {
            if (picture.has_alpha())
                copy(3, k);
            else
                img::fill_float_plane(planes[k], 0);
        }
    } else if (is_single_channel(view)) {
        const auto [channel, effect] = effect_of(view);
        for (const int k : {0, 1, 2}) {
            if (effect == effect::grayscale)
                copy(channel, k);
            else if ((k == channel) == (effect == effect::hidden))
                img::fill_float_plane(planes[k], 0);
        }
    }
}

void apply_view_to_image(img::image& out, const img::image& frame, const img::transfer& tf, channel_view view)
{
    if (view == channel_view::rgb) {
        img::transfer_image(out, frame, tf);
        return;
    }
    img::image shown = frame;
    channel_display_filter(shown, view);
    img::transfer_image(out, shown, tf);
}

void apply_view_to_image_fp(img::image_fp& out, const img::image& frame, const img::transfer& tf,
                            channel_view view)
{
    if (view == channel_view::rgb) {
        img::image_to_image_fp_via_transfer(out, frame, tf, false);
        return;
    }
    img::image shown = frame;
    channel_display_filter(shown, view);
    img::image_to_image_fp_via_transfer(out, shown, tf, false);
}
