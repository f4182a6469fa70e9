#include "player/views/preview_picture.h"

#include "platform/system.h"
#include "player/media/frame_cache.h"
#include "tests/scratch_folder.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

namespace {

// Four frames of 8 x 8 pixels, of grey 50, 100, 150 and 200. Whoever opens the third has to wait. With and
// without the frame cache.
class preview_of_slow_files : public testing::TestWithParam<bool>
{
  protected:
    preview_of_slow_files()
    {
        run("convert -size 8x8 -depth 8 xc:'gray(50)' xc:'gray(100)' xc:'gray(150)' xc:'gray(200)' " +
            (scratch / "%d.tga"));
        std::filesystem::rename(scratch / "2.tga", scratch / "later");
        run("mkfifo " + (scratch / "2.tga"));

        track_info layer;
        layer.source_type = ti_source_type::sequence;
        layer.path = scratch / "";
        layer.names.edit() = {"0.tga", "1.tga", "2.tga", "3.tga"};
        layer.frames = 4;
        layer.frame_states.resize(4);
        layer.width = layer.height = 8;
        layer.visible = true;
        document.insert_layer_at(0, layer);
        document.disable_caching_ = GetParam();
        document.set_timeline_length(10, true);
    }
    ~preview_of_slow_files() override { flush_frame_cache(); }

    static void run(const std::string& command) { ASSERT_EQ(std::system(command.c_str()), 0) << command; }

    int shown()
    {
        preview.draw(document, {8, 8}, window);
        return window.planes[0][27];
    }
    // What is shown once all has arrived that is on its way.
    int shown_in_the_end()
    {
        int grey = shown();
        for (int i = 0; i < 500 && preview.is_waiting(); ++i) {
            platform::sleep_ms(10);
            grey = shown();
        }
        return grey;
    }

    const scratch_folder scratch;
    jiv::state document;
    views::preview_picture preview;
    img::image window = img::construct_image("BGRA", 8, 8, 8);
};

INSTANTIATE_TEST_SUITE_P(, preview_of_slow_files, testing::Bool(),
                         [](const auto& way) { return way.param ? "directly" : "through_the_cache"; });

TEST_P(preview_of_slow_files, keeps_its_picture_until_the_next_has_arrived)
{
    EXPECT_EQ(shown_in_the_end(), 50);
    document.set_time(1);
    EXPECT_EQ(shown_in_the_end(), 100);

    document.set_time(2);
    EXPECT_EQ(shown(), 100);
    EXPECT_TRUE(preview.is_waiting());
    document.set_time(3);
    EXPECT_EQ(shown_in_the_end(), 200) << "a frame that hangs holds up no other";

    document.set_time(2);
    document.from_memory_ = true;
    EXPECT_EQ(document.layer_at(0).image_width(document.context()), 8)
        << "as far as is known without the file";

    std::ofstream(scratch / "2.tga").close(); // lets the thread go
    std::filesystem::rename(scratch / "later", scratch / "2.tga");
    document.set_time(2);
    EXPECT_EQ(shown_in_the_end(), 150);
}

} // namespace
