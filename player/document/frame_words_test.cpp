#include "player/document/frame_words.h"

#include <gtest/gtest.h>

#include <vector>

TEST(frame_words, those_behind_a_frame_are_its_sequence)
{
    const struct {
        const char* path;
        std::vector<std::string> words;
        std::size_t others;
    } cases[] = {{"/a/f.08.png", {"/a/f.100.png", "/a/f.101.png", "/a/f.99.png", "/a/g.09.png"}, 3},
                 {"/a/f.08.png", {"/a/f.09.png", "/a/f.10.png", "/a/f.20240512.png", "/a/f.11.png"}, 2},
                 {"/a/f.08.png", {"/a/f.09.png", "/a/f.10.png", "--still_image"}, 0},
                 {"/a/f.08.png", {"/a/f.09.png", "/b/f.10.png"}, 0}}; // one alone
    for (const auto& c : cases)
        EXPECT_EQ(count_other_frames(c.path, c.words), c.others) << c.words.back();
}
