#include "installer/window/pictures.h"

#include "installer/window/picture_scaling.h"

#include <array>
#include <cstdio>
#include <gtest/gtest.h>
#include <string>
#include <vector>

namespace {

// A picture as a public tool writes it.
std::string convert(const std::string& arguments)
{
    std::string bytes;
    FILE* tool = popen(("convert " + arguments).c_str(), "r");
    std::array<char, 4096> block;
    while (const std::size_t count = std::fread(block.data(), 1, block.size(), tool))
        bytes.append(block.data(), count);
    EXPECT_EQ(pclose(tool), 0) << arguments;
    return bytes;
}

wxImage decode(const std::string& bytes)
{
    return imageFromMemory(bytes.data(), bytes.size());
}

std::vector<int> pixel(const wxImage& image, int x, int y)
{
    std::vector<int> channels = {image.GetRed(x, y), image.GetGreen(x, y), image.GetBlue(x, y)};
    if (image.HasAlpha()) channels.push_back(image.GetAlpha(x, y));
    return channels;
}

} // namespace

TEST(Pictures, DecodesWhatToolsWrite)
{
    const struct {
        const char* arguments;
        std::vector<int> expected; // the pixel in the middle
    } cases[] = {
        {"-size 9x5 xc:'rgb(10,20,30)' png24:-", {10, 20, 30}},
        {"-size 9x5 xc:'rgb(10,20,30)' -interlace PNG png24:-", {10, 20, 30}},
        {"-size 9x5 xc:'rgba(10,20,30,0.2)' png32:-", {10, 20, 30, 51}},
        {"-size 9x5 xc:'rgba(10,20,30,0)' -fill red -draw 'point 4,2' png8:-", {255, 0, 0, 255}},
        {"-size 9x5 xc:'rgb(10,20,30)' png48:-", {10, 20, 30}},
        {"-size 9x5 xc:gray50 -colorspace gray jpg:-", {127, 127, 127}},
        {"-size 9x5 xc:white jpg:-", {255, 255, 255}},
        {"-size 9x5 xc:'rgba(40,40,40,0.2)' -colorspace gray -define png:color-type=4 png:-",
         {40, 40, 40, 51}},
        {"-size 9x5 xc:red -colorspace CMYK jpg:-", {255, 0, 0}},
    };
    for (const auto& example : cases) {
        SCOPED_TRACE(example.arguments);
        const wxImage image = decode(convert(example.arguments));
        ASSERT_TRUE(image.IsOk());
        EXPECT_EQ(image.GetSize(), wxSize(9, 5));
        EXPECT_EQ(pixel(image, 4, 2), example.expected);
    }
}

TEST(Pictures, FaultyOnesAreEmpty)
{
    for (const char* arguments : {"-size 300x300 plasma: png24:-", "-size 300x300 plasma: jpg:-"}) {
        const std::string bytes = convert(arguments);
        EXPECT_TRUE(decode(bytes).IsOk());
        for (const std::size_t length : {bytes.size() / 2, std::size_t(40), std::size_t(4)})
            EXPECT_FALSE(decode(bytes.substr(0, length)).IsOk()) << arguments << length;
    }
    std::string huge = convert("-size 9x5 xc:red -define png:exclude-chunks=all png24:-");
    huge.replace(16, 8, std::string("\0\0\x10\0\0\0\x10\0", 8)); // 4096 x 4096, in a hundred bytes
    EXPECT_FALSE(decode(huge).IsOk());
}

TEST(Pictures, RawOnesNeedAllOfTheirPixels)
{
    const std::string bytes("\2\0\0\0\2\0\0\0"
                            "\3\2\1\x80"
                            "\0\0\0\0"
                            "\0\0\0\0"
                            "\xff\0\0\xff",
                            24);
    const wxImage image = decode(bytes);
    ASSERT_EQ(image.GetSize(), wxSize(2, 2));
    EXPECT_EQ(pixel(image, 0, 0), std::vector({1, 2, 3, 128}));
    EXPECT_EQ(pixel(image, 1, 1), std::vector({0, 0, 255, 255}));
    EXPECT_FALSE(decode(bytes.substr(0, 23)).IsOk());
}

TEST(Pictures, FitIntoTheirBox)
{
    const wxImage picture(100, 50);
    const struct {
        wxSize box, expected;
    } cases[] = {
        {{0, 20}, {40, 20}},     {{60, 0}, {60, 30}},   {{60, 40}, {60, 40}},
        {{200, 200}, {100, 50}}, {{0, 200}, {100, 50}}, // not stretched beside a larger box
        {{-1, -1}, {100, 50}},   {{99, 0}, {100, 50}},  {{1, 0}, {1, 1}},
    };
    for (const auto& example : cases)
        EXPECT_EQ(fitImageToBox(picture, example.box.x, example.box.y).GetSize(), example.expected)
            << example.box.x << " x " << example.box.y;
}

TEST(Pictures, ShrinkWithoutDarkEdges)
{
    wxImage picture(64, 2); // the left half white, the right one transparent black
    picture.SetAlpha();
    for (int x = 0; x < 64; ++x)
        for (int y = 0; y < 2; ++y) {
            picture.SetAlpha(x, y, x < 32 ? 255 : 0);
            if (x < 32) picture.SetRGB(x, y, 255, 255, 255);
        }
    const wxImage shrunk = downscaleImage(picture, 3, 1);
    EXPECT_EQ(pixel(shrunk, 0, 0), std::vector({255, 255, 255, 255}));
    EXPECT_EQ(pixel(shrunk, 1, 0), std::vector({255, 255, 255, 128}));
    EXPECT_EQ(shrunk.GetAlpha(2, 0), 0);
}
