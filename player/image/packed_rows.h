#pragma once

#include <cstddef>
#include <cstdint>

// Rows of packed pixels into separate planes. Sources need no alignment; nothing is read or written beyond
// `count` pixels.
namespace img {

// Words of three film codes: red in the high bits, the lowest two bits unused. Each code goes through its
// part of a table of 3 x 1024 entries, blue first, such as transfer::code_byte_table. The `be` forms take
// words stored high byte first. Note the order: red comes first.
void packed10_to_planes8(const void* words, std::uint8_t* red, std::uint8_t* green, std::uint8_t* blue,
                         const std::uint8_t* table, std::size_t count);
void packed10be_to_planes8(const void* words, std::uint8_t* red, std::uint8_t* green, std::uint8_t* blue,
                           const std::uint8_t* table, std::size_t count);
void packed10_to_planes32(const void* words, float* red, float* green, float* blue, const float* table,
                          std::size_t count);
void packed10be_to_planes32(const void* words, float* red, float* green, float* blue, const float* table,
                            std::size_t count);

// Byte k of each pixel goes to the k-th plane; the x is dropped.
void split_bgr24(const std::uint8_t* pixels, std::uint8_t* first, std::uint8_t* second, std::uint8_t* third,
                 std::size_t count);
void split_bgra32(const std::uint8_t* pixels, std::uint8_t* first, std::uint8_t* second, std::uint8_t* third,
                  std::uint8_t* fourth, std::size_t count);
void split_bgrx32(const std::uint8_t* pixels, std::uint8_t* first, std::uint8_t* second, std::uint8_t* third,
                  std::size_t count);
// Little-endian words with blue in the low five bits.
void rgb555_to_planes(const void* words, std::uint8_t* blue, std::uint8_t* green, std::uint8_t* red,
                      std::size_t count);

// How video makes colours of its light and its two colour differences.
struct video_colors {
    int black = 16;
    // These are fractions of 2 to the 21st.
    std::int32_t light, red_v, green_u, green_v, blue_u;
    std::int32_t rounding;
};
// Video levels (black 16, white 235) in the colours of standard definition.
extern const video_colors standard_video;
// From the shares that red and blue have in the light, as standards give them.
video_colors make_video_colors(double red_share, double blue_share, bool full_range);

// One pair of colour samples stands for two pixels: there are (count + 1) / 2 of them.
void yuv422_to_planes(const std::uint8_t* y, const std::uint8_t* u, const std::uint8_t* v, std::uint8_t* blue,
                      std::uint8_t* green, std::uint8_t* red, std::size_t count,
                      const video_colors& colors = standard_video);
// The other way round, for standard video. `u` and `v` get the colour of every second pixel; null for rows
// that have none of their own.
void planes_to_yuv420(const std::uint8_t* blue, const std::uint8_t* green, const std::uint8_t* red,
                      std::uint8_t* y, std::uint8_t* u, std::uint8_t* v, std::size_t count);
void uyvy_to_planes(const std::uint8_t* pixels, std::uint8_t* blue, std::uint8_t* green, std::uint8_t* red,
                    std::size_t count);

} // namespace img
