/*
 * Manages the memory and description of images made of planes, with helpers to fill planes and
 * find the used part of rows. Every allocation ends in allocate_image_as(), which computes the
 * size, resets the description and then sizes the planes. Moving and clearing are built on swap().
 * Allocation doesn't blank planes, so filling is a separate step.
 */
#include "player/image/image.h"

#include "player/base/parallel.h"
#include "player/base/paths.h"

#include <algorithm>
#include <stdexcept>

namespace img {

namespace {

// Bits round up to whole bytes: 8 take one, 10 take two, 32 take four. Negative sizes are refused
// before the casts, which would turn them into huge numbers.
std::size_t plane_bytes(int width, int height, int bits)
{
    if (width < 0 || height < 0) throw std::length_error("negative image size");
    return static_cast<std::size_t>(width) * static_cast<std::size_t>(height) *
           ((static_cast<std::size_t>(bits) + 7) / 8);
}

// Leaves the planes alone so that their memory can serve again. Spans go, because they describe
// the old rows.
void reset(image& out, int width, int height)
{
    out.names = {};
    out.bits = {};
    out.width = width;
    out.height = height;
    out.attributes = {};
    for (auto& spans : out.spans)
        spans.clear();
    // The cast limits the assignment to the source data. Without it the planes would be emptied
    // too.
    static_cast<frame_source&>(out) = {};
}

} // namespace

void frame_source::set_source_path(const std::string& path)
{
    source_path = path;
    file_time = file_mtime(path);
}

image& image::operator=(image&& other) noexcept
{
    // The temporary takes the contents of `other`, then leaves with the old ones of this image.
    // `other` ends up as a default image, and moving an image to itself keeps its contents.
    image(std::move(other)).swap(*this);
    return *this;
}

void image::copy_attributes(const image& source)
{
    attributes = source.attributes;
    static_cast<frame_source&>(*this) = source;
}

// Moves rely on this, so a new field has to be added here, or it stays behind.
void image::swap(image& other) noexcept
{
    std::swap(static_cast<frame_source&>(*this), static_cast<frame_source&>(other));
    names.swap(other.names);
    bits.swap(other.bits);
    std::swap(width, other.width);
    std::swap(height, other.height);
    attributes.swap(other.attributes);
    planes.swap(other.planes);
    spans.swap(other.spans);
}

void image::clear()
{
    image().swap(*this);
}

image construct_image(std::string_view names, int bits, int width, int height)
{
    image made;
    allocate_image(made, names, bits, width, height);
    return made;
}

void allocate_image(image& out, std::string_view names, int bits, int width, int height)
{
    std::array<char, 8> letters{};
    // Names end at the first zero, and letters after the eighth are dropped.
    names = names.substr(0, names.find('\0'));
    std::copy_n(names.begin(), std::min(names.size(), letters.size()), letters.begin());
    allocate_image_as(out, letters, bits, width, height);
}

void allocate_image_as(image& out, const std::array<char, 8>& names, int bits, int width, int height)
{
    const std::array<char, 8> letters = names; // they may be the image's own
    // Computed before the reset, so that a refused size leaves the image as it was.
    const std::size_t bytes = plane_bytes(width, height, bits);
    reset(out, width, height);
    for (std::size_t i = 0; i < letters.size(); ++i) {
        out.planes[i].resize(letters[i] ? bytes : 0);
        out.names[i] = letters[i];
        out.bits[i] = letters[i] ? static_cast<std::uint8_t>(bits) : 0;
    }
}

void copy_plane(byte_plane& to, const byte_plane& from)
{
    to = from;
}

void fill_plane(byte_plane& plane, std::uint8_t value)
{
    constexpr std::size_t step = 256 * 1024;
    const std::size_t size = plane.size();
    // The number of steps is rounded up, and the last may be short: 600,000 bytes make three, the
    // third with 75,712 bytes.
    parallel_ranges(static_cast<int>((size + step - 1) / step), static_cast<std::int64_t>(size),
                    [&](int begin, int end) {
                        const std::size_t first = begin * step;
                        std::memset(plane.data() + first, value, std::min(size, end * step) - first);
                    });
}

void fill_image(image& out, std::uint8_t blue, std::uint8_t green, std::uint8_t red, std::uint8_t alpha)
{
    fill_plane(out.planes[0], blue);
    fill_plane(out.planes[1], green);
    fill_plane(out.planes[2], red);
    fill_plane(out.planes[3], alpha);
}

// Expects one byte a pixel in the plane. A row of 0 0 5 7 0 gives {2, 4}.
void compute_row_spans(image& out, int plane)
{
    const std::size_t width = static_cast<std::size_t>(out.width);
    const std::uint8_t* row = out.planes[plane].data();
    out.spans[plane].resize(static_cast<std::size_t>(out.height));
    for (span& used : out.spans[plane]) {
        const std::uint8_t* end = row + width;
        const auto is_set = [](std::uint8_t value) { return value != 0; };
        const auto* first = std::find_if(row, end, is_set);
        // Searches backwards and stops at `first`. base() of the hit is one past it, which is the
        // exclusive end.
        const auto last = std::find_if(std::reverse_iterator(end), std::reverse_iterator(first), is_set);
        used =
            first == end ? span{} : span{static_cast<int>(first - row), static_cast<int>(last.base() - row)};
        row = end;
    }
}

std::int64_t checked_image_size(std::int64_t width, std::int64_t height, std::int64_t bytes_per_pixel,
                                std::int64_t most)
{
    // Two sides of at most 2^30 multiply to at most 2^60, which fits 64 bits.
    constexpr std::int64_t most_pixels_a_side = std::int64_t{1} << 30;
    if (width <= 0 || height <= 0 || bytes_per_pixel <= 0) return 0;
    if (width > most_pixels_a_side || height > most_pixels_a_side) return 0;
    const std::int64_t pixels = width * height;
    // Dividing the limit avoids an overflowing product. With 8 GiB and 4 bytes a pixel, 2^31
    // pixels just pass, while 100,000 x 100,000 gives 0.
    return pixels <= most / bytes_per_pixel ? pixels * bytes_per_pixel : 0;
}

} // namespace img
