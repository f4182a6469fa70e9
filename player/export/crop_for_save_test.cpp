#include "player/export/crop_for_save.h"

#include <gtest/gtest.h>

namespace {

// Each pixel holds its column and its row as one number.
img::image_fp numbered(int width, int height)
{
    img::image_fp frame = img::construct_image_fp(width, height, false);
    for (int i = 0; i < width * height; i++)
        frame.planes[0][i] = float(i % width * 10 + i / width);
    frame.frame = 7;
    return frame;
}

TEST(CropForSave, KeepsWhatTheCropShows)
{
    const img::image_fp frame = numbered(6, 4);
    struct {
        math::point2<int> center, size;
        int width, height;
        float first;
    } const cases[] = {
        {{0, 0}, {4, 2}, 4, 2, 11}, // columns 1 to 4, rows 1 and 2
        {{-2, 0}, {3, 9}, 3, 4, 0},
        {{-3, 0}, {4, 4}, 2, 4, 0}, // partly outside
        {{9, 0}, {4, 4}, 1, 1, 0},  // all of it
    };
    for (const auto& [center, size, width, height, first] : cases) {
        track_info layer;
        layer.crop = true;
        layer.crop_xy = center;
        layer.crop_wh = size;
        img::image_fp out;
        crop_image_fp_for_save(out, layer, frame);
        EXPECT_EQ((std::pair{out.width, out.height}), (std::pair{width, height}));
        EXPECT_EQ(out.planes[0][0], first);
        EXPECT_EQ(out.frame, -1);
    }
    img::image_fp whole;
    crop_image_fp_for_save(whole, track_info(), frame);
    EXPECT_EQ(whole.width, 6);
    EXPECT_EQ(whole.frame, 7);
}

TEST(CropForSave, BytesOfEveryPlane)
{
    img::image frame = img::construct_image("BGRA", 16, 4, 1);
    for (int plane = 0; plane < 4; plane++)
        for (int i = 0; i < 8; i++)
            frame.planes[plane][i] = static_cast<std::uint8_t>(plane * 10 + i);
    track_info layer;
    layer.crop = true;
    layer.crop_wh = {2, 1};
    img::image out;
    crop_image_for_save(out, layer, frame);
    EXPECT_EQ((std::vector<int>{out.planes[3].begin(), out.planes[3].end()}), (std::vector{32, 33, 34, 35}));
}

} // namespace
