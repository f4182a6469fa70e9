/*
 * Pins the line resampler to recorded bytes, then takes it as the measure for whole images. Rows
 * after a change of width and columns after a change of height must equal what the line functions
 * give, and resizing both sides must equal the two single passes in the order listed with each
 * size. An image of 16-bit values must keep its width.
 */
#include "player/image/resize.h"

#include <gtest/gtest.h>

#include <numeric>
#include <random>
#include <vector>

namespace img {
namespace {

using bytes = std::vector<std::uint8_t>;

TEST(resize, lines_as_they_always_were)
{
    // Halved, the stripes come out near their mean of 127.5, where taking every second byte would
    // give all 0 or all 255; the ends stray furthest, to 106 and 148.
    const bytes stripes{0, 255, 0, 255, 0, 255, 0, 255, 0, 255, 0, 255, 0, 255, 0, 255};
    const struct {
        bytes from, to;
    } cases[] = {
        {{0, 255}, {0, 59, 195, 255}},
        {{0, 0, 255, 255}, {10, 0, 0, 53, 201, 255, 255, 244}},
        {stripes, {106, 133, 127, 127, 127, 128, 121, 148}},
        {{255, 0, 0, 0, 255, 255, 255, 0}, {59, 127, 195}},
        {{1, 2, 3}, {1, 2, 3}},
        {{77, 77, 77}, {77, 77, 77, 77, 77}},
        {{77, 77, 77, 77, 77}, {77, 77}},
        {{200}, {200, 200, 200}},
        {{}, {0, 0}},
        {{1, 2}, {}},
    };
    for (const auto& c : cases) {
        // The 99s show up wherever a value isn't written, so even an empty source has to yield
        // real zeros.
        bytes to(c.to.size(), 99);
        resample_row_lanczos(c.from.data(), static_cast<int>(c.from.size()), to.data(),
                             static_cast<int>(to.size()));
        EXPECT_EQ(to, c.to);
    }
}

// What each line gives on its own, for sizes that fill no whole block.
TEST(resize, images_line_by_line)
{
    // The source is 101 by 67: at 200 by 200 the width grows 1.98 times and the height 2.99 times,
    // so the width goes first.
    const struct {
        int width, height;
        bool height_first; // where it shrinks more, or grows less
    } sizes[] = {{70, 131, false}, {129, 40, true}, {45, 60, false}, {200, 200, false}, {1, 1, false}};
    image source = construct_image("BGRA", 8, 101, 67);
    std::mt19937 next(1);
    for (int i = 0; i < 4; ++i)
        for (auto& value : source.planes[i])
            value = static_cast<std::uint8_t>(next() >> 8);
    source.attributes = {50, 33};
    // One span for each of the 67 rows, so that finding none at the end proves they were dropped.
    source.spans[3].resize(67);

    for (const auto& size : sizes) {
        image wide = source;
        resize_image_width(wide, size.width);
        image high = source;
        resize_image_height(high, size.height);
        ASSERT_EQ(wide.planes[2].size(), static_cast<std::size_t>(size.width * 67));
        bytes line(static_cast<std::size_t>(size.width));
        for (int y = 0; y < 67; ++y) {
            resample_row_lanczos(&source.planes[2][y * 101], 101, line.data(), size.width);
            EXPECT_TRUE(std::equal(line.begin(), line.end(), &wide.planes[2][y * size.width])) << y;
        }
        line.resize(static_cast<std::size_t>(size.height));
        for (int x = 0; x < 101; ++x) {
            resample_column_lanczos({&source.planes[3][x], 101}, 67, {line.data(), 1}, size.height);
            for (int y = 0; y < size.height; ++y)
                ASSERT_EQ(line[y], high.planes[3][y * 101 + x]) << x << ", " << y;
        }

        image both = source;
        resize_image(both, size.width, size.height);
        image expected = source;
        // The width pass stands between the two conditions, so exactly one height pass runs,
        // before or after it.
        if (size.height_first) resize_image_height(expected, size.height);
        resize_image_width(expected, size.width);
        if (!size.height_first) resize_image_height(expected, size.height);
        EXPECT_EQ(both.planes, expected.planes);
        EXPECT_EQ(both.attributes, source.attributes);
        EXPECT_TRUE(both.spans[3].empty());
    }

    image halves = construct_image("BGR", 16, 4, 4);
    resize_image(halves, 2, 2);
    EXPECT_EQ(halves.width, 4);
}

} // namespace
} // namespace img
