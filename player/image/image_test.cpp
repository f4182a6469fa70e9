/*
 * Checks that plane sizes follow names, depth and size, that fills and copies reach the last byte,
 * that attributes move without pixels, and that float images keep their memory. Row spans, file
 * times and the size check for foreign numbers are tried with small cases worked out by hand.
 */
#include "player/image/image.h"
#include "player/image/image_fp.h"
#include "tests/source_dir.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace img {
namespace {

std::vector<std::size_t> plane_sizes(const image& image)
{
    std::vector<std::size_t> sizes;
    for (const byte_plane& plane : image.planes)
        sizes.push_back(plane.size());
    return sizes;
}

using sizes = std::vector<std::size_t>;

TEST(image, layout_follows_the_names)
{
    image frame = construct_image("BGRA", 8, 3, 2);
    EXPECT_EQ(plane_sizes(frame), (sizes{6, 6, 6, 6, 0, 0, 0, 0}));
    EXPECT_TRUE(frame.has_color() && frame.has_alpha());
    frame.metadata["reel"] = "A1";
    frame.frame = 7;

    allocate_image(frame, "W", 32, 4, 4);
    EXPECT_EQ(plane_sizes(frame), (sizes{64, 0, 0, 0, 0, 0, 0, 0}));
    EXPECT_FALSE(frame.has_color());
    EXPECT_TRUE(frame.metadata.empty());
    EXPECT_EQ(frame.frame, -1);

    allocate_image_as(frame, {'B', 0, 'R'}, 10, 2, 1);
    // Ten bits take two bytes, so 2 x 1 pixels need 4; the name 0 leaves a gap at plane 1.
    EXPECT_EQ(plane_sizes(frame), (sizes{4, 0, 4, 0, 0, 0, 0, 0}));
    EXPECT_EQ(frame.bits, (std::array<std::uint8_t, 8>{10, 0, 10}));

    // The product of the two is 1, so the signs must be looked at.
    EXPECT_THROW(allocate_image(frame, "L", 8, -1, -1), std::length_error);
}

TEST(image, copies_and_fills_large_planes_to_their_last_byte)
{
    // An odd number of pixels leaves a rest after blocks of any even length.
    image frame = construct_image("BGR", 8, 1021, 701);
    fill_image(frame, 1, 2, 3, 4);
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(std::ranges::count(frame.planes[i], i + 1), 1021 * 701);
    EXPECT_TRUE(frame.planes[3].empty());
    // Changing values show a shifted or incomplete copy, which one value throughout would hide.
    for (std::size_t i = 0; i < frame.planes[0].size(); ++i)
        frame.planes[0][i] = static_cast<std::uint8_t>(i * 7 >> 3);

    frame.spans[3] = {{1, 2}};
    image copy = frame;
    EXPECT_EQ(copy.planes, frame.planes);
    EXPECT_EQ(copy.spans, frame.spans);
    image& same = copy;
    copy = same;
    EXPECT_EQ(copy.planes, frame.planes);
}

TEST(image, attributes_travel_without_the_pixels)
{
    image source = construct_image("L", 8, 2, 2);
    source.attributes = {5, 6, 7};
    source.rate_num = 24;
    source.metadata["reel"] = "A1";

    image target = construct_image("BGR", 8, 3, 3);
    target.copy_attributes(source);
    EXPECT_EQ(target.attributes, source.attributes);
    EXPECT_EQ(target.metadata, source.metadata);
    EXPECT_EQ(target.width, 3);

    image_fp linear = construct_image_fp(5, 3, false);
    // The middle is half the size rounded down: 5 / 2 is 2 and 3 / 2 is 1.
    EXPECT_EQ(linear.origin_x, 2);
    EXPECT_EQ(linear.origin_y, 1);
    linear.copy_attributes(source);
    EXPECT_EQ(linear.origin_x, 5);
    EXPECT_EQ(linear.rate_num, 24);
}

TEST(image, remembers_the_time_of_its_file)
{
    image frame;
    frame.set_source_path(source_dir());
    EXPECT_GT(frame.file_time, 0);
    frame.set_source_path("/no/such/file");
    EXPECT_EQ(frame.file_time, 0);
}

TEST(image_fp, keeps_its_memory_from_frame_to_frame)
{
    image_fp frame = construct_image_fp(640, 480, true);
    fill_image_fp(frame, 1, 2, 3, 0.5f);
    EXPECT_EQ(std::ranges::count(frame.planes[3], 0.5f), 640 * 480);
    const float* pixels = frame.planes[0].data();
    frame.clear();
    EXPECT_FALSE(frame.has_alpha());
    allocate_image_fp(frame, 640, 480, false);
    // The same address shows that clear and the new allocation kept the memory.
    EXPECT_EQ(frame.planes[0].data(), pixels);
    EXPECT_FALSE(frame.has_alpha());
}

TEST(image, row_spans)
{
    img::image image = img::construct_image("L", 8, 4, 3);
    image.planes[0][1] = 1;
    image.planes[0][2] = 255;
    image.planes[0][11] = 9;
    compute_row_spans(image, 0);
    // The end is one past the last value that is not 0. Index 11 lies in row 2 at column 3, giving
    // {3, 4}; the empty row 1 gives {0, 0}.
    EXPECT_EQ(image.spans[0], (std::vector<img::span>{{1, 3}, {0, 0}, {3, 4}}));
}

TEST(image, sizes_from_outside)
{
    // A result of 0 stands for no pixels as well as for a refused size. The limit itself is
    // allowed, as 300 shows, and 2^62 x 4 x 4 would wrap to 0 in 64 bits.
    const struct {
        std::int64_t width, height, bytes, most, expected;
    } cases[] = {
        {3840, 2160, 4, most_image_bytes, 33177600},
        {0, 10, 1, most_image_bytes, 0},
        {-1, -1, 1, most_image_bytes, 0},
        {65536, 65536, 4, most_image_bytes, 0},
        {std::int64_t{1} << 62, 4, 4, most_image_bytes, 0},
        {10, 10, 3, 299, 0},
        {10, 10, 3, 300, 300},
    };
    for (const auto& c : cases)
        EXPECT_EQ(checked_image_size(c.width, c.height, c.bytes, c.most), c.expected);
}

} // namespace
} // namespace img
