#pragma once

#include "player/base/block_memory.h"
#include "player/image/timecode.h"

#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace img {

using byte_plane = lib::plane<std::uint8_t>;
using float_plane = lib::plane<float>;

// Columns of a row that hold something; the end is exclusive.
struct span {
    std::int32_t begin = 0;
    std::int32_t end = 0;
    friend bool operator==(const span&, const span&) = default;
};

// What is known about where a frame came from.
struct frame_source {
    std::string source_path;
    std::int32_t file_time = 0; // seconds since 1970, 0 when unknown
    std::int32_t frame = -1;    // the number that the file itself gives
    img::timecode timecode;
    img::timecode timecode2;
    img::keycode keycode;
    std::int32_t rate_num = 0;
    std::int32_t rate_den = 0;
    std::int32_t whole_width = 0; // of the file's picture, when the frame cache keeps a smaller one
    std::int32_t whole_height = 0;
    std::map<std::string, std::string> metadata;
    std::string fault; // why the picture isn't whole; what is missing is black

    // Remembers the file's time too.
    void set_source_path(const std::string& path);
};

// A decoded frame: up to eight planes, each named by one letter.
//
// Planes 0, 1, 2 are blue, green and red, plane 3 is alpha. A grey image names plane 0 alone of the first
// three. 8 bits hold sRGB-encoded colour, 16 bits half floats in linear light; 32 bits are packed 10-bit
// film codes in one plane named 'W' (native words that have passed a 3D table), 'u' or 'V' (native), or 'U'
// (byte-swapped).
struct image : frame_source {
    std::array<char, 8> names{}; // 0: no such plane
    std::array<std::uint8_t, 8> bits{};
    std::int32_t width = 0;
    std::int32_t height = 0;
    std::array<std::int32_t, 8> attributes{}; // 0 and 1 are the origin; the others are carried along
    std::array<byte_plane, 8> planes;         // row after row from the top, without padding
    std::array<std::vector<span>, 8> spans;   // one for each row, or none: every row is used whole

    image() = default;
    image(const image&) = default;
    image& operator=(const image&) = default;
    image(image&& other) noexcept { swap(other); }
    image& operator=(image&& other) noexcept;

    // Everything but names, bits, size, pixels and spans.
    void copy_attributes(const image& source);
    void swap(image& other) noexcept;
    // Gives all memory back.
    void clear();

    bool has_color() const { return names[1] != 0; }
    bool has_alpha() const { return names[3] != 0; }
    std::size_t pixel_count() const
    {
        return static_cast<std::size_t>(width) * static_cast<std::size_t>(height);
    }
    std::size_t bytes_per_value(int plane) const { return (static_cast<std::size_t>(bits[plane]) + 7) / 8; }
};

// A new image with the given planes, all zero. A size below 0 throws std::length_error, here and below.
image construct_image(std::string_view names, int bits, int width, int height);
// Gives an image a new layout and no attributes. Planes keep the bytes they held: whoever doesn't write every
// pixel fills the image first.
void allocate_image(image& out, std::string_view names, int bits, int width, int height);
// The same with all eight letters of another image, gaps included.
void allocate_image_as(image& out, const std::array<char, 8>& names, int bits, int width, int height);

void copy_plane(byte_plane& to, const byte_plane& from);
void fill_plane(byte_plane& plane, std::uint8_t value);
// One value for each of planes 0 to 3: blue, green, red, alpha.
void fill_image(image& out, std::uint8_t blue, std::uint8_t green, std::uint8_t red, std::uint8_t alpha);

// Finds what each row of an 8-bit plane holds, so that drawing can leave out the rest; {0, 0} for an empty
// row.
void compute_row_spans(image& out, int plane);

// What a picture of this size takes in bytes, for sizes that come from outside: 0 when it has no pixels or
// more than `most` bytes.
inline constexpr std::int64_t most_image_bytes = std::int64_t{8} << 30;
std::int64_t checked_image_size(std::int64_t width, std::int64_t height, std::int64_t bytes_per_pixel,
                                std::int64_t most = most_image_bytes);

} // namespace img
