#include "player/export/sequence_names.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

TEST(SequenceNames, FollowThePattern)
{
    struct {
        const char* pattern;
        int frames, start;
        const char *first, *last;
    } const cases[] = {
        {"a/shot_0100.exr", 51, 0, "a/shot_0100.exr", "a/shot_0150.exr"},
        {"f.98.png", 5, 0, "f.098.png", "f.102.png"}, // all names are as long as the last one
        {"img.####.tga", 3, 0, "img.0000.tga", "img.0002.tga"},
        {"img.####.tga", 3, 11, "img.0011.tga", "img.0013.tga"},
        {"movie.png", 1, 0, "movie.00000.png", "movie.00000.png"},
        {"shot12.png", 2, 5, "shot12.00005.png", "shot12.00006.png"}, // digits after a letter are no number
        {"0007.tif", 2, 5, "0007.tif", "0008.tif"},
        {"s.%04d.png", 2, 5, "s.0005.png", "s.0006.png"},
        {"s%d_left.png", 11, 0, "s00_left.png", "s10_left.png"},
        {"100%.png", 1, 0, "100%.00000.png", "100%.00000.png"},
        {"100%done.png", 1, 0, "100%done.00000.png", "100%done.00000.png"},
        {"#.png", 11, 0, "00.png", "10.png"},
        {"s.9999999999.png", 1, 0, "s.9999999999.00000.png",
         "s.9999999999.00000.png"}, // too large for a frame
        {"s.2147483647.png", 2, 0, "s.2147483647.png", "s.2147483648.png"},
        {"a.b/c", 1, 0, "a.b/c.00000", "a.b/c.00000"},
    };
    for (const auto& [pattern, frames, start, first, last] : cases) {
        EXPECT_EQ(sequence_frame_name(pattern, 0, frames - 1, start), first);
        EXPECT_EQ(sequence_frame_name(pattern, frames - 1, frames - 1, start), last);
    }
}

} // namespace
