#include "player/views/preview_picture.h"

#include "platform/system.h"
#include "player/formats/format.h"
#include "player/media/frame_cache.h"
#include "tests/scratch_folder.h"

#include <gtest/gtest.h>

#include <atomic>
#include <fstream>

namespace {

// Pictures of 8 x 8 pixels whose first byte is their grey. While `held` is set, those of grey 150 can't be
// read.
std::atomic<bool> held{false};

class slow_format : public img::format
{
  public:
    const char* name() const override { return "slow"; }
    void load(img::image& out, const std::string& path, const img::layer&) const override
    {
        const int grey = std::ifstream(path).get();
        if (grey == 150) held.wait(true);
        img::allocate_image(out, "BGR", 8, 8, 8);
        out.attributes[0] = out.attributes[1] = 4; // the middle
        for (int k = 0; k < 3; ++k)
            img::fill_plane(out.planes[k], static_cast<std::uint8_t>(grey));
    }
};
const slow_format slow;
const img::format_registration registration(slow, {"slow"});

// Four frames of grey 50, 100, 150 and 200. Whoever opens the third has to wait. With and without the frame
// cache.
class preview_of_slow_files : public testing::TestWithParam<bool>
{
  protected:
    preview_of_slow_files()
    {
        held = true;
        track_info layer;
        layer.source_type = ti_source_type::sequence;
        layer.path = scratch / "";
        for (int i = 0; i < 4; ++i) {
            layer.names.edit().push_back(std::to_string(i) + ".slow");
            std::ofstream(scratch / layer.names->back()).put(static_cast<char>(50 * (i + 1)));
        }
        layer.frames = 4;
        layer.frame_states.resize(4);
        layer.width = layer.height = 8;
        layer.visible = true;
        document.insert_layer_at(0, layer);
        document.disable_caching_ = GetParam();
        document.set_timeline_length(10, true);
    }
    ~preview_of_slow_files() override { flush_frame_cache(); }
    static void release()
    {
        held = false;
        held.notify_all();
    }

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

    release();
    document.set_time(2);
    EXPECT_EQ(shown_in_the_end(), 150);
}

} // namespace
