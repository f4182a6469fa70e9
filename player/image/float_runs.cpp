/*
 * Turns runs of a frame's pixels into float planes, with the choices made once for the whole
 * frame. The constructor resolves the layout to plane pointers and a curve table, and convert()
 * then picks a path for each run: through bytes, straight through the curves, or zeros. Hue and
 * saturation follow on the finished floats, and alpha comes last. convert() changes no member.
 */
#include "player/image/float_runs.h"

#include "player/image/conversions.h"
#include "player/image/kernels.h"
#include "player/image/packed_rows.h"

#include <algorithm>

namespace img {

namespace {

using kind = frame_layout::kind;

// Cast before adding an offset: `first` then counts pixels, so 10 means byte 20.
const std::uint16_t* halves(const std::uint8_t* plane)
{
    return reinterpret_cast<const std::uint16_t*>(plane);
}

} // namespace

bool float_runs::can_convert(const image& frame, const transfer& tf)
{
    // Words named 'W' have been through the table.
    return !tf.has_lut3d() || (frame.names[0] == 'W' && frame.bits[0] == 32);
}

float_runs::float_runs(const image& frame, const transfer& tf) : turns_hue_(tf.has_hue_saturation())
{
    const frame_layout at = layout_of(frame);
    pixels_ = at.pixels;
    // Without colour the index is -1 and colors_ stays null, which convert() reads as a request
    // for zeros.
    if (at.color[0] >= 0) {
        for (std::size_t k = 0; k < 3; ++k)
            colors_[k] = frame.planes[at.color[k]].data();
        for (const int k : {0, 1, 2})
            unchanged_[k] = pixels_ == kind::halves && tf.is_neutral_channel_fp(k);
        // convert_colors() steps through this table by 256 entries a channel for bytes and 65536
        // for halves, so the choice here and the steps there must agree.
        curves_ = at.is_packed()            ? tf.code_curve_table()
                  : pixels_ == kind::halves ? tf.half_curve_table()
                                            : tf.byte_curve_table();
    }
    // If this plane has no name, alpha_ stays null and convert() leaves to[3] untouched.
    const auto extra = static_cast<std::size_t>(at.extra);
    if (frame.names[extra]) {
        alpha_ = frame.planes[extra].data();
        half_alpha_ = frame.bits[extra] == 16;
    }
    if (turns_hue_)
        std::ranges::transform(tf.color_matrix(), hue_saturation_.begin(),
                               [](double value) { return static_cast<float>(value); });
}

float_runs float_runs::through_bytes(const image& frame, const transfer& tf)
{
    // Static because curves_ still points to this transfer's table after the function has
    // returned.
    static const transfer neutral;
    float_runs runs(frame, neutral);
    if (transfer_is_neutral(frame, tf)) return runs;
    runs.to_bytes_ = &tf;
    tf.has_lut3d() ? tf.fixed_byte_table() : tf.byte_byte_table(); // which threads would make side by side
    return runs;
}

void float_runs::convert(std::size_t first, std::size_t count, const std::array<float*, 4>& to) const
{
    if (to_bytes_)
        convert_through_bytes(first, count, to);
    else if (colors_[0])
        convert_colors(first, count, to);
    else
        for (std::size_t k = 0; k < 3; ++k)
            fill_plane_fp(0, to[k], count);
    // The matrix takes red first, while `to` starts with blue.
    if (turns_hue_) color_matrix_fp(to[2], to[1], to[0], hue_saturation_, count);
    if (!alpha_ || !to[3]) return;
    if (half_alpha_)
        halves_to_floats(halves(alpha_) + first, to[3], count);
    else
        bytes_to_shares(alpha_ + first, to[3], count);
}

void float_runs::convert_through_bytes(std::size_t first, std::size_t count,
                                       const std::array<float*, 4>& to) const
{
    // One scratch image for each thread, shared by all float_runs there, so nothing in it outlasts
    // a call.
    static thread_local image run;
    allocate_image(run, "BGR", 8, static_cast<int>(count), 1);
    for (std::size_t k = 0; k < 3; ++k)
        copy_bytes(colors_[k] + first, run.planes[k].data(), count);
    apply_transfer_in_place(run, *to_bytes_);
    for (std::size_t k = 0; k < 3; ++k)
        bytes_through_table32(run.planes[k].data(), curves_ + k * 256, to[k], count);
}

void float_runs::convert_colors(std::size_t first, std::size_t count, const std::array<float*, 4>& to) const
{
    if (pixels_ == kind::packed || pixels_ == kind::packed_swapped) {
        const auto unpack = pixels_ == kind::packed ? packed10_to_planes32 : packed10be_to_planes32;
        // All three colours share plane 0 at 4 bytes a pixel: pixel 10 starts at byte 40.
        unpack(colors_[0] + 4 * first, to[2], to[1], to[0], curves_, count);
        return;
    }
    for (std::size_t k = 0; k < 3; ++k) {
        if (unchanged_[k])
            halves_to_floats(halves(colors_[k]) + first, to[k], count);
        else if (pixels_ == kind::halves)
            halves_through_table32(halves(colors_[k]) + first, curves_ + k * 65536, to[k], count);
        else
            bytes_through_table32(colors_[k] + first, curves_ + k * 256, to[k], count);
    }
}

} // namespace img
