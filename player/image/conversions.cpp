#include "player/image/conversions.h"

#include "player/image/color_encoding.h"
#include "player/image/float_runs.h"
#include "player/image/frame_layout.h"
#include "player/image/kernels.h"
#include "player/image/packed_rows.h"
#include "player/image/pixel_runs.h"
#include "player/image/tables.h"

#include <algorithm>

namespace img {

namespace {

using kind = frame_layout::kind;

const std::uint8_t* color_plane(const image& source, const frame_layout& at, std::size_t channel)
{
    return source.planes[at.color[channel]].data();
}

const std::uint16_t* half_plane(const image& source, const frame_layout& at, std::size_t channel)
{
    return reinterpret_cast<const std::uint16_t*>(color_plane(source, at, channel));
}

// Bytes through 256 entries, eight at a time: one load and one store serve them all.
void bytes_through_table8(const std::uint8_t* from, const std::uint8_t* table, std::uint8_t* to,
                          std::size_t count)
{
    std::size_t i = 0;
    for (; i + 8 <= count; i += 8) {
        std::uint64_t in, out = 0;
        std::memcpy(&in, from + i, 8);
        for (int shift = 0; shift < 64; shift += 8)
            out |= std::uint64_t{table[in >> shift & 255]} << shift;
        std::memcpy(to + i, &out, 8);
    }
    for (; i < count; ++i)
        to[i] = table[from[i]];
}

// The colours of a frame through the settings of a transfer that has no 3D table, or after it. `out` has its
// size and attributes already.
void colors_to_bytes(const image& source, const transfer& tf, image& out)
{
    const frame_layout at = layout_of(source);
    if (at.color[0] < 0) return;
    const bool packed = at.is_packed();
    const std::uint8_t* table = packed                      ? tf.code_byte_table()
                                : at.pixels == kind::halves ? tf.half_byte_table()
                                                            : tf.byte_byte_table();
    std::uint8_t* to[3] = {out.planes[0].data(), out.planes[1].data(), out.planes[2].data()};
    parallel_pixels(source.width, source.height, [&](std::size_t first, std::size_t count) {
        if (packed) {
            const auto convert = at.pixels == kind::packed ? packed10_to_planes8 : packed10be_to_planes8;
            convert(color_plane(source, at, 0) + 4 * first, to[2] + first, to[1] + first, to[0] + first,
                    table, count);
            return;
        }
        for (std::size_t k = 0; k < 3; ++k) {
            if (at.pixels == kind::halves)
                halves_through_table8(half_plane(source, at, k) + first, table + k * 65536, to[k] + first,
                                      count);
            else
                bytes_through_table8(color_plane(source, at, k) + first, table + k * 256, to[k] + first,
                                     count);
        }
    });
}

bool comes_through_unchanged(const image& source, const transfer& tf)
{
    return source.bits[0] <= 8 && tf.is_neutral_channel(0) && tf.is_neutral_channel(1) &&
           tf.is_neutral_channel(2);
}

// The byte tables of colour and alpha for floats.
struct encoding {
    const std::uint8_t *color, *alpha;
    void (*convert)(const float*, const std::uint8_t*, std::uint8_t*, std::size_t);
};
encoding encoding_by(bool half_index)
{
    if (half_index)
        return {half_to_srgb8_table.data(), half_to_linear8_table.data(), floats_through_half_table8};
    return {hi16_to_srgb8_table.data(), hi16_to_linear8_table.data(), floats_through_hi16_table8};
}

} // namespace

void image_to_image_fp(image_fp& out, const image& source)
{
    start_float_image(out, source);
    const frame_layout at = layout_of(source);
    if (at.color[0] < 0) return;
    std::array<float, 256> linear;
    for (std::size_t i = 0; i < 256; ++i)
        linear[i] = static_cast<float>(srgb_to_linear(static_cast<double>(i) / 255));
    parallel_pixels(source.width, source.height, [&](std::size_t first, std::size_t count) {
        for (std::size_t k = 0; k < 3; ++k)
            bytes_through_table32(color_plane(source, at, k) + first, linear.data(),
                                  out.planes[k].data() + first, count);
    });
}

void image_fp_to_image(const image_fp& source, image& out, bool half_index)
{
    allocate_image(out, source.has_alpha() ? "BGRA" : "BGR", 8, source.width, source.height);
    static_cast<frame_source&>(out) = source;
    out.attributes[0] = source.origin_x;
    out.attributes[1] = source.origin_y;
    image_fp_to_image_planes(source, out, half_index);
}

void image_fp_to_image_planes(const image_fp& source, image& out, bool half_index, int top)
{
    const encoding encode = encoding_by(half_index);
    const int width = std::min(source.width, out.width);
    const int height = std::min(source.height, out.height - top);
    parallel_ranges(height, std::int64_t{width} * height, [&](int begin, int end) {
        for (std::size_t k = 0; k < 4; ++k) {
            if (!out.names[k] || out.bits[k] != 8 || source.planes[k].empty()) continue;
            const std::uint8_t* table = k == 3 ? encode.alpha : encode.color;
            for (std::ptrdiff_t row = begin; row < end; ++row)
                encode.convert(source.planes[k].data() + row * source.width, table,
                               out.planes[k].data() + (top + row) * out.width,
                               static_cast<std::size_t>(width));
        }
    });
}

void transfer_image(image& out, const image& source, const transfer& tf)
{
    if (!float_runs::can_convert(source, tf)) {
        tf.render_to_bgr8(source, out);
    } else if (comes_through_unchanged(source, tf)) {
        out = source;
    } else {
        start_display_image(out, source);
        colors_to_bytes(source, tf, out);
    }
    tf.apply_hue_saturation(out);
}

void image_to_image_fp_via_transfer(image_fp& out, const image& source, const transfer& tf,
                                    bool srgb_saturation)
{
    if (!float_runs::can_convert(source, tf)) {
        tf.render_to_image_fp(source, out);
        tf.apply_hue_saturation_fp(out, srgb_saturation);
        return;
    }
    transfer without_hue = tf;
    const bool apart = srgb_saturation && tf.has_hue_saturation();
    if (apart)
        for (const int k : {0, 1, 2}) {
            without_hue.set_hue(k, 0);
            without_hue.set_saturation(k, 100);
        }
    const float_runs runs(source, without_hue);
    allocate_image_fp(out, source.width, source.height, runs.has_alpha());
    out.copy_attributes(source);
    parallel_pixels(source.width, source.height, [&](std::size_t first, std::size_t count) {
        runs.convert(first, count, planes_at(out, first));
    });
    if (apart) tf.apply_hue_saturation_fp(out, true);
}

void apply_transfer_in_place(image& target, const transfer& tf)
{
    const frame_layout at = layout_of(target);
    if (at.pixels != kind::bytes || at.color != std::array{0, 1, 2}) {
        image made;
        transfer_image(made, target, tf);
        target.swap(made);
        return;
    }
    if (tf.has_lut3d())
        tf.apply_lut3d(target);
    else if (!comes_through_unchanged(target, tf))
        colors_to_bytes(target, tf, target);
    tf.apply_hue_saturation(target);
}

void apply_transfer_fp(image_fp& target, const transfer& tf, bool srgb_saturation)
{
    if (tf.has_lut3d()) {
        tf.apply_lut3d_fp(target);
        tf.apply_hue_saturation_fp(target, srgb_saturation);
        return;
    }
    for (int k = 0; k < 3; ++k) {
        if (tf.is_neutral_channel_fp(k)) continue;
        float offset = 0, slope = 1;
        const bool linear = tf.linear_channel_part(k, offset, slope);
        const float* table = linear ? nullptr : tf.half_curve_table() + k * 65536;
        float* values = target.planes[k].data();
        parallel_pixels(target.width, target.height, [&](std::size_t first, std::size_t count) {
            if (linear)
                scale_offset_fp(values + first, offset, slope, values + first, count);
            else
                floats_through_table32(values + first, table, values + first, count);
        });
    }
    tf.apply_hue_saturation_fp(target, srgb_saturation);
}

bool transfer_is_neutral(const image& source, const transfer& tf)
{
    if (source.names[0] && source.bits[0] != 8) return false;
    for (int k = 0; k < 3; ++k)
        if (!tf.is_neutral_channel(k) || tf.hue(k) != 0 || tf.saturation(k) != 100) return false;
    return true;
}

} // namespace img
