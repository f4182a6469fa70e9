#include "player/base/command_messages.h"
#include "player/media/frame_cache.h"
#include "player/media/track_info.h"
#include "tests/scratch_folder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <thread>

namespace {

namespace fs = std::filesystem;
using enum cache_resolution_type;

// A folder with shot.0000.png to shot.0009.png. Frame i is 6 x 4 pixels of grey 10 + 20 x i.
class frames_on_disk : public testing::TestWithParam<bool>
{
  protected:
    frames_on_disk()
    {
        std::string command = "convert -size 6x4 -depth 8";
        for (int i = 0; i < 10; i++)
            command += " xc:'" + grey(10 + 20 * i) + "'";
        run(command + " -define png:color-type=2 " + folder + "shot.%04d.png");

        layer.source_type = ti_source_type::sequence;
        layer.path = folder;
        for (int i = 0; i < 10; i++)
            layer.names.edit().push_back("shot.000" + std::to_string(i) + ".png");
        layer.frames = 10;
        layer.held.frame_states.resize(10);
        at.caching_disabled = GetParam();
    }
    ~frames_on_disk() override { flush_frame_cache(); }

    static std::string grey(int value)
    {
        const std::string v = std::to_string(value);
        return "rgb(" + v + "," + v + "," + v + ")";
    }
    static void run(const std::string& command) { ASSERT_EQ(std::system(command.c_str()), 0) << command; }

    std::string file(int frame) const { return folder + (*layer.names)[frame]; }
    // `age` tells when it was written, in seconds before now.
    void write(int frame, int value, int age) const
    {
        run("convert -size 6x4 xc:'" + grey(value) + "' -define png:color-type=2 " + file(frame));
        fs::last_write_time(file(frame), fs::file_time_type::clock::now() - std::chrono::seconds(age));
    }
    // The grey that the layer shows; -1 for no picture.
    int shown(track_info& from, int frame) const
    {
        const img::image* picture = from.load_frame(frame, at);
        return picture ? picture->planes[0][0] : -1;
    }
    int shown(int frame) { return shown(layer, frame); }
    // As if the last look at files had been a while ago.
    void let_time_pass() { layer.held.last_check_time = layer.held.failed_time = -10000; }

    const scratch_folder scratch;
    const std::string folder = scratch / "";
    track_info layer;
    composition_context at;
};

INSTANTIATE_TEST_SUITE_P(, frames_on_disk, testing::Bool(),
                         [](const auto& way) { return way.param ? "directly" : "through_the_cache"; });

TEST_P(frames_on_disk, tell_of_their_alpha_before_they_are_shown)
{
    EXPECT_TRUE(layer.has_opaque_source());
    run("convert -size 6x4 xc:none " + file(0));
    flush_frame_cache();
    EXPECT_FALSE(layer.has_opaque_source());
}

TEST_P(frames_on_disk, a_looping_retimed_layer_shows_the_frame_of_each_time)
{
    layer.begin = 100;
    layer.retime = 1.5;
    layer.set_in_out_points(3, 30);
    at.time = 120.5;
    const img::image* picture = layer.frame_image_at(at);
    ASSERT_TRUE(picture);
    EXPECT_EQ(picture->planes[0][0], 70);
    EXPECT_EQ(picture->width, 6);
    EXPECT_EQ(layer.file_frame_number(at), "0003");
    at.time = 130;
    EXPECT_FALSE(layer.frame_image_at(at));
}

TEST_P(frames_on_disk, frames_keep_their_own_picture_whatever_is_loaded_in_between)
{
    track_info graded = layer;
    graded.tf.set_gain(0, 50);
    graded.tf.set_gain(1, 50);
    graded.tf.set_gain(2, 50);
    graded.update_transfers();
    std::vector<int> dark(10, -1);
    for (int round = 0; round < 3; round++) {
        for (int i = 0; i < 10; i++) {
            const int frame = i * 7 % 10;
            EXPECT_EQ(shown(frame), 10 + 20 * frame);
            const int value = shown(graded, frame);
            EXPECT_LT(value, 10 + 20 * frame);
            if (round > 0) {
                EXPECT_EQ(value, dark[frame]);
            }
            dark[frame] = value;
            layer.invalidate_images();
        }
    }
}

TEST_P(frames_on_disk, the_picture_follows_a_file_that_changes_vanishes_and_comes_back)
{
    layer.auto_update = true;
    write(4, 90, 100);
    EXPECT_EQ(shown(4), 90);
    const std::uint64_t picture = layer.held.image_fp_serial;
    EXPECT_EQ(shown(4), 90);
    EXPECT_EQ(layer.held.image_fp_serial, picture); // held, not loaded again

    write(4, 200, 50);
    let_time_pass();
    EXPECT_EQ(shown(4), 200);

    fs::remove(file(4));
    let_time_pass();
    EXPECT_EQ(shown(4), 200);
    layer.reload_frame_file(4); // a user insists
    EXPECT_EQ(shown(4), -1);
    EXPECT_EQ(layer.frame_state(4, full), frame_state_type::no_image);

    write(4, 30, 20);
    EXPECT_EQ(shown(4), -1); // not asked again at once
    let_time_pass();
    EXPECT_EQ(shown(4), 30);
    EXPECT_EQ(shown(5), 110);
}

TEST_P(frames_on_disk, what_is_saved_over_the_shown_file_is_seen)
{
    EXPECT_EQ(shown(4), 90);
    write(4, 200, 0);
    forget_cached_file(file(4));
    layer.reload_forgotten_file(file(3));
    EXPECT_EQ(shown(4), 90);
    layer.invalidate_images(); // its colours are as before
    layer.reload_forgotten_file(file(4));
    EXPECT_EQ(shown(4), 200);
}

TEST_P(frames_on_disk, a_file_that_is_written_while_it_is_read_is_read_again)
{
    layer.auto_update = true;
    write(2, 40, 0); // its time won't tell the next version apart
    EXPECT_EQ(shown(2), 40);
    write(2, 41, 0);
    let_time_pass();
    EXPECT_EQ(shown(2), 41);
}

TEST_P(frames_on_disk, a_damaged_file_has_no_picture_and_harms_no_other)
{
    std::ofstream(file(7)) << "not a picture";
    EXPECT_EQ(shown(6), 130);
    EXPECT_EQ(shown(7), -1);
    EXPECT_FALSE(layer.load_frame_fp(7, at));
    EXPECT_EQ(shown(8), 170);
    EXPECT_EQ(shown(10), -1);
    EXPECT_EQ(shown(-1), -1);
}

TEST_P(frames_on_disk, a_missing_file_is_reported_once_however_much_is_asked_of_it)
{
    fs::remove(file(7));
    at.time = 7;
    testing::internal::CaptureStderr();
    {
        const command_messages_on messages;
        EXPECT_EQ(layer.embedded_frame_number(at), -1);
        EXPECT_EQ(layer.image_width(at), 0);
        EXPECT_EQ(shown(7), -1);
    }
    const std::string messages = testing::internal::GetCapturedStderr();
    EXPECT_EQ(std::ranges::count(messages, '\n'), 1) << messages;
}

TEST_P(frames_on_disk, the_first_picture_tells_the_whole_size_also_from_a_small_cache)
{
    at.resolution = quarter;
    ASSERT_TRUE(layer.load_frame_fp(3, at));
    EXPECT_EQ(layer.width, 6);
    EXPECT_EQ(layer.height, 4);
    EXPECT_EQ(layer.image_width(at), 6);

    ASSERT_TRUE(layer.load_frame(3, {})); // who copies a frame takes it whole
    EXPECT_EQ(layer.scaled_size(1, 1), (track_info::size{6, 4}));
}

TEST_P(frames_on_disk, frames_ahead_are_those_that_the_timeline_will_show)
{
    layer.begin = 100;
    layer.retime = 2;
    layer.set_out_point(40); // twice round
    const struct {
        int first, end;
        std::string frames;
    } cases[] = {{104, 109, "234"}, {0, 103, "01"}, {117, 123, "0189"}, {123, 124, "1"}, {140, 200, ""}};
    for (const auto& c : cases) {
        flush_frame_cache();
        layer.request_preload(at.caching_disabled, c.first, c.end, c.first % 2 != 0);
        std::string cached;
        for (int tries = 0; tries < 200; tries++) {
            cached.clear();
            for (int i = 0; i < 10; i++)
                if (is_frame_cached(layer.frame_cache_key(i, full, layer.tf))) cached += std::to_string(i);
            if (at.caching_disabled || cached.size() >= c.frames.size()) break;
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
        EXPECT_EQ(cached, at.caching_disabled ? "" : c.frames) << c.first;
    }
}

} // namespace
