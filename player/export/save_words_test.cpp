#include "player/export/save_words.h"

#include <gtest/gtest.h>

namespace {

TEST(SaveWords, AskForACodecAndAQuality)
{
    struct {
        const char* quality;
        int image, percent;
    } const qualities[] = {{"lowest", 0, 0}, {"low", 40, 25}, {"high", 90, 75}, {"best", 100, 100},
                           {"7", 7, 7},      {"0", 90, 50},   {"150", 90, 50},  {"Best", 90, 50},
                           {"", 90, 50},     {"33x", 33, 33}};
    for (const auto& [quality, image, percent] : qualities) {
        EXPECT_EQ(image_quality_from_name(quality), image) << quality;
        EXPECT_EQ(quality_percent_from_name(quality), percent) << quality;
    }
    EXPECT_EQ(codec_fourcc("jpeg"), 0x6A706567u);
    EXPECT_EQ(codec_fourcc("avc"), 0x61766320u);
    EXPECT_EQ(codec_fourcc(""), 0x20202020u);

    EXPECT_TRUE(is_quality("") && is_quality("lowest") && is_quality("150"));
    EXPECT_FALSE(is_quality("Best") || is_quality("hihg"));

    const save_words words = parse_save_words("a.b/Clip.EXR,dwaa,best,pcm,more");
    EXPECT_EQ(words.path, "a.b/Clip.EXR");
    EXPECT_EQ(words.extension, ".exr");
    EXPECT_FALSE(words.compressed_sound);
    EXPECT_EQ(image_options_of(words).compression, 5);
    EXPECT_EQ(image_options_of(words).quality, 100);
    EXPECT_TRUE(parse_save_words("clip.mov,jpeg").compressed_sound);
    EXPECT_EQ(parse_save_words("a,b/c,d/e.mov,jpeg").path, "a,b/c,d/e.mov");
}

} // namespace
