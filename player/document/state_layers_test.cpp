#include "player/document/state.h"
#include "player/formats/format.h"
#include "player/media/frame_cache.h"
#include "player/media/preload.h"
#include "tests/scratch_folder.h"

#include <gtest/gtest.h>

namespace {

using jiv::state;

struct layers : testing::Test {
    ~layers() override { flush_frame_cache(); }

    void write_frame(const std::string& name, int width = 6)
    {
        img::save_image(img::construct_image("BGR", 8, width, 4), scratch / name);
    }

    scratch_folder scratch;
    state document;
};

TEST_F(layers, a_frame_opens_its_sequence_and_is_shown)
{
    for (const char* number : {"0099", "0100", "0101", "0103"})
        write_frame("shot." + std::string(number) + ".png");
    ASSERT_TRUE(document.open_file_as_layer(scratch / "shot.0101.png", false, false, false));
    track_info& layer = document.layer_at(0);
    EXPECT_EQ(layer.name, "shot.####.png");
    EXPECT_EQ(layer.frames, 5);
    EXPECT_EQ(layer.width, 6);
    EXPECT_EQ(document.work_area_end(), 5);
    EXPECT_EQ(document.time(), 2);
    EXPECT_NE(layer.frame_image_at(document.context()), nullptr);
}

} // namespace
