/*
 * Finds which planes of a frame hold blue, green and red, and lays out new images for the same
 * picture from that answer. layout_of() decides, and the other functions rely on it instead of
 * looking at the colour letters themselves. The start functions deliver attributes, alpha and, for
 * a frame without colour, zeros; their callers write real colours afterwards.
 */
#include "player/image/frame_layout.h"

#include "player/image/kernels.h"
#include "player/image/pixel_runs.h"
#include "player/image/tables.h"

#include <algorithm>

namespace img {

namespace {

// `colors` names the planes before alpha; everything after the source's own colours follows them.
void start_image(image& out, const image& source, std::string_view colors)
{
    // How far the planes after the colours move. Grey with alpha in plane 1 becomes "BGR" with a
    // shift of 2, so alpha lands in plane 3. From three colours to "W" the shift is 1 - 3, which
    // wraps, but k - shift wraps back: plane 1 reads plane 3.
    const std::size_t shift = colors.size() - static_cast<std::size_t>(layout_of(source).extra);
    std::array<char, 8> names{};
    std::copy(colors.begin(), colors.end(), names.begin());
    for (std::size_t k = colors.size(); k < 8 && k - shift < 8; ++k)
        names[k] = source.names[k - shift];
    // This resets `out`, so attributes are copied afterwards, and `out` must not be `source`
    // itself.
    allocate_image_as(out, names, 8, source.width, source.height);
    out.copy_attributes(source);
    // Allocation keeps old bytes, so planes that nobody will write have to be blackened here.
    if (!source.names[0])
        for (std::size_t k = 0; k < colors.size(); ++k)
            fill_plane(out.planes[k], 0);

    for (std::size_t k = colors.size(); k < 8; ++k) {
        if (!names[k]) continue;
        const byte_plane& from = source.planes[k - shift];
        // Allocation gave every named plane 8 bits. Planes that aren't halves get back their own
        // depth, and copy_plane() brings the matching size.
        out.bits[k] = source.bits[k - shift];
        if (out.bits[k] != 16) {
            copy_plane(out.planes[k], from);
            continue;
        }
        out.bits[k] = 8;
        out.planes[k].resize(source.pixel_count());
        const auto* halves = reinterpret_cast<const std::uint16_t*>(from.data());
        std::uint8_t* bytes = out.planes[k].data();
        parallel_pixels(source.width, source.height, [&](std::size_t first, std::size_t count) {
            halves_to_bytes(halves + first, bytes + first, count);
        });
    }
}

} // namespace

frame_layout layout_of(const image& source)
{
    frame_layout at;
    if (!source.names[0]) {
        at.color = {-1, -1, -1};
        return at;
    }
    if (source.bits[0] == 32) {
        at.pixels = source.names[0] == 'U' ? frame_layout::kind::packed_swapped : frame_layout::kind::packed;
        at.color = {0, 0, 0};
        at.extra = 1;
        return at;
    }
    if (source.bits[0] == 16) at.pixels = frame_layout::kind::halves;
    // A colour that is missing, or kept in another way than blue, shows what blue shows.
    const bool grey = source.names[0] == 'L';
    // Grey with alpha in plane 1 gives colours {0, 0, 0} and extra 1. Without a name there, extra
    // stays 3, where alpha may still be.
    for (std::size_t k : {1, 2})
        if (grey || !source.names[k] || source.bits[k] != source.bits[0]) at.color[k] = 0;
    // Alpha may follow a grey plane directly.
    if (grey && source.names[1]) at.extra = 1;
    return at;
}

void start_display_image(image& out, const image& source)
{
    start_image(out, source, "BGR");
}

const image& with_three_colors(const image& picture, image& made)
{
    const frame_layout at = layout_of(picture);
    // `made` stays untouched here. The result refers to one of the two arguments, so that one has
    // to outlive it.
    if (at.color == std::array{0, 1, 2}) return picture;
    start_display_image(made, picture);
    // With no colour the indices are -1, and start_display_image() has already written black.
    for (std::size_t k = 0; k < 3 && at.color[0] >= 0; ++k)
        copy_plane(made.planes[k], picture.planes[at.color[k]]);
    return made;
}

void start_packed_image(image& out, const image& source)
{
    start_image(out, source, "W");
    out.bits[0] = 32;
    out.planes[0].clear();
    // start_image() allotted one byte a pixel, but a packed word takes four: 1920 x 1080 needs
    // 8,294,400 bytes.
    out.planes[0].resize(4 * source.pixel_count());
}

void start_float_image(image_fp& out, const image& source)
{
    const std::size_t alpha = static_cast<std::size_t>(layout_of(source).extra);
    const bool has_alpha = source.names[alpha] != 0;
    allocate_image_fp(out, source.width, source.height, has_alpha);
    // Has to follow the allocation, which puts the origin at the centre and empties the source
    // data.
    out.copy_attributes(source);
    if (!source.names[0])
        for (std::size_t k = 0; k < 3; ++k)
            fill_float_plane(out.planes[k], 0);
    if (!has_alpha) return;

    // Both pointers name the same plane. Its depth decides which one is read, and `first` counts
    // pixels for either.
    const std::uint8_t* bytes = source.planes[alpha].data();
    const auto* halves = reinterpret_cast<const std::uint16_t*>(bytes);
    float* to = out.planes[3].data();
    parallel_pixels(source.width, source.height, [&](std::size_t first, std::size_t count) {
        if (source.bits[alpha] == 16)
            halves_to_floats(halves + first, to + first, count);
        else
            bytes_to_shares(bytes + first, to + first, count);
    });
}

} // namespace img
