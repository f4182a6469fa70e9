#include "player/views/preview_picture.h"

#include "platform/system.h"
#include "player/formats/format.h"
#include "player/media/frame_cache.h"
#include "player/views/composition_testing.h"

#include <gtest/gtest.h>

#include <atomic>
#include <cstring>

namespace {

// "0.slow" to "3.slow" are 8 x 8 pixels of grey 50, 100, 150 and 200. The disk hangs over the third for as
// long as the test wants.
std::atomic<bool> hanging;

class slow_fmt : public img::format
{
  public:
    const char* name() const override { return "slow"; }
    void load(img::image& out, const std::string& path, const img::layer&) const override
    {
        const int number = path[path.size() - 6] - '0';
        while (number == 2 && hanging)
            platform::sleep_ms(1);
        img::allocate_image(out, "BGR", 8, 8, 8);
        img::fill_image(out, 50 + 50 * number, 50 + 50 * number, 50 + 50 * number, 255);
        out.attributes[0] = out.attributes[1] = 4;
    }
};
const slow_fmt slow;
const img::format_registration registration(slow, {"slow"});

// With and without the frame cache.
class preview_of_slow_files : public testing::TestWithParam<bool>
{
  protected:
    preview_of_slow_files()
    {
        hanging = true;
        track_info layer;
        layer.source_type = ti_source_type::sequence;
        layer.path = "/nowhere/";
        layer.names.edit() = {"0.slow", "1.slow", "2.slow", "3.slow"};
        layer.frames = 4;
        layer.held.frame_states.resize(4);
        layer.width = layer.height = 8;
        layer.visible = true;
        document.insert_layer_at(0, layer);
        document.disable_caching_ = GetParam();
        document.set_timeline_length(10, true);
    }
    ~preview_of_slow_files() override
    {
        hanging = false;
        flush_frame_cache();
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
    EXPECT_FALSE(document.layer_at(0).frame_attributes(document.context()))
        << "nor does asking for its texts";
    hanging = false;
    EXPECT_EQ(shown_in_the_end(), 150);
    EXPECT_TRUE(document.layer_at(0).frame_attributes(document.context()));
}

// While somebody paints, only the rows with new paint are made anew.
TEST(preview_picture, shows_all_that_was_painted)
{
    using views::red;
    jiv::state document;
    document.insert_layer_at(0, views::plain_layer(90, 70, red));
    document.add_brush_layer(64, 48, 250);
    document.set_brush_size(5);
    track_info& canvas = document.layer_at(0);
    canvas.pos = {3, -4};

    views::preview_picture kept;
    img::image window = img::construct_image("BGRA", 8, 100, 80), fresh = window;
    const auto expect_all = [&](const std::string& after) {
        const views::preview_picture::look look{100, 80};
        kept.draw(document, look, window);
        views::preview_picture().draw(document, look, fresh);
        for (int k = 0; k < 4; ++k)
            EXPECT_EQ(std::memcmp(window.planes[k].data(), fresh.planes[k].data(), window.pixel_count()), 0)
                << after << ", plane " << k;
    };
    for (const double zoom : {0.4, 1.0, 2.5}) {
        document.set_zoom(zoom);
        canvas.flip_y = !canvas.flip_y;
        canvas.set_exposure_rgb({zoom - 1, 0, 0});
        for (int y = -20; y <= 16; y += 4) {
            document.paint_brush_at(y, y, false);
            if (y % 8 == 0) document.paint_brush_at(-y, y / 2, true);
            if (y == 4) document.begin_brush_stroke();
            expect_all("stamp at " + std::to_string(y));
        }
        canvas.opacity -= 20;
        document.paint_brush_at(0, 20, false);
        expect_all("another opacity");
        document.undo();
        expect_all("undo");
    }
}

} // namespace
