#include "player/base/command_messages.h"
#include "player/media/awaited_frame.h"
#include "player/media/folder_watch.h"
#include "player/media/frame_cache.h"
#include "player/media/source_versions.h"
#include "player/media/track_info.h"
#include "player/movies/wave_context.h"
#include "tests/scratch_folder.h"

#include <gtest/gtest.h>

#include <atomic>
#include <cstdlib>
#include <filesystem>
#include <thread>

namespace {

using texts = std::vector<std::string>;

track_info layer_of(ti_source_type type, const std::string& path)
{
    track_info layer;
    layer.source_type = type;
    layer.path = path;
    layer.name = path.substr(path.rfind('/') + 1);
    layer.frames = 1;
    layer.held.frame_states.resize(1);
    return layer;
}

void make_picture(const std::string& path, const std::string& options = "-size 4x3 xc:gray")
{
    std::filesystem::create_directories(std::filesystem::path(path).parent_path());
    ASSERT_EQ(std::system(("convert " + options + " " + path).c_str()), 0) << path;
}

std::optional<texts> files_that_come(track_info& layer)
{
    std::optional<newer_files> files = layer.take_files();
    for (int i = 0; i < 500 && !files; ++i) {
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        files = layer.take_files();
    }
    return files ? std::optional(files->names) : std::nullopt;
}

TEST(source_versions, a_version_is_a_part_of_its_own)
{
    const struct {
        std::string name, prefix, version;
    } cases[] = {{"shot_v12_comp", "shot_", "v12_comp"},
                 {"V7", "", "V7"},
                 {"v1_v2", "", "v1_v2"},
                 {"a_vx_v3", "a_vx_", "v3"},
                 {"shot_v", "", ""},
                 {"shot_v12a", "", ""},
                 {"shotv12", "", ""},
                 {"", "", ""}};
    for (const auto& c : cases) {
        const versioned_name found = find_version_token(c.name);
        EXPECT_EQ(found.prefix, c.prefix) << c.name;
        EXPECT_EQ(found.version(), c.version) << c.name;
    }
}

TEST(source_versions, paths_change_their_version_in_the_nearest_place)
{
    std::string path = "C:\\a\\v12\\shot.exr";
    EXPECT_EQ(replace_version_in_file_name(path, "v13"), "");
    EXPECT_EQ(replace_version_in_folders(path, "v13"), "v12");
    EXPECT_EQ(path, "C:\\a\\v13\\shot.exr");
    path = "/v1/b/shot_v2_light.exr";
    EXPECT_EQ(replace_version_in_file_name(path, "v3_comp"), "v2_light");
    EXPECT_EQ(path, "/v1/b/shot_v3_comp.exr");

    EXPECT_EQ(replace_version_text("s_v10_v1.exr", "v1", "v2"), "s_v10_v2.exr");
    EXPECT_EQ(replace_version_text("s_v1.0001.exr", "v1_comp", "v2_comp"), "s_v2.0001.exr");
}

TEST(track_sources, a_still_goes_through_the_versions_of_its_file)
{
    const scratch_folder scratch;
    for (const char* file :
         {"shot_V1.png", "shot_V10.png", "shot_V2.png", "Shot_V3.png", "shot_V4.jpg", "other_V5.png"})
        make_picture(scratch / file);
    track_info layer = layer_of(ti_source_type::image, scratch / "shot_V2.png");
    layer.begin = 25;
    layer.find_versions();
    EXPECT_EQ(layer.versions, (texts{"V1", "V10", "V2"}));
    EXPECT_EQ(layer.version, "V2");

    layer.next_version();
    EXPECT_EQ(layer.path, scratch / "shot_V1.png");
    EXPECT_EQ(layer.name, "shot_V1.png");
    EXPECT_EQ(layer.begin, 25);
    EXPECT_TRUE(layer.load_frame(0, {}));
    layer.previous_version();
    EXPECT_EQ(layer.version, "V2");
    EXPECT_FALSE(layer.set_version("V2"));
}

TEST(track_sources, versions_show_the_image_layer_of_the_same_name)
{
    const scratch_folder scratch;
    const struct {
        std::string version, channels;
        int index; // of b
    } cases[] = {
        {"v1", "3 --chnames R,a.R,b.R", 2}, {"v2", "2 --chnames R,b.R", 1}, {"v3", "1 --chnames R", -1}};
    for (const auto& c : cases)
        ASSERT_EQ(
            std::system(
                ("oiiotool --create 4x3 " + c.channels + " -o " + (scratch / c.version) + ".exr").c_str()),
            0);
    track_info layer = layer_of(ti_source_type::image, scratch / "v3.exr");
    layer.layer = {2, 2, "b"};
    layer.find_versions();
    for (const auto& c : cases) {
        layer.next_version();
        EXPECT_EQ(layer.version, c.version);
        EXPECT_EQ(layer.layer, (img::layer{2, c.index, "b"})) << c.version;
    }
}

TEST(track_sources, image_layers_may_share_a_name)
{
    track_info layer;
    layer.layer = {1, 13, "light"};
    const std::vector<img::layer> layers = {{1, 11, "light"}, {1, 13, "light"}};
    EXPECT_EQ(layer.chosen_among(layers), &layers[1]);
}

TEST(track_sources, a_movie_goes_through_its_versions)
{
    const scratch_folder scratch;
    for (const char* version : {"1", "2", "3"})
        ASSERT_EQ(std::system(("ffmpeg -nostdin -v error -f lavfi -i color=s=64x48 -frames:v " +
                               std::string(version) + " " + (scratch / "shot_v00") + version + ".mp4")
                                  .c_str()),
                  0);
    track_info layer = layer_of(ti_source_type::ffmpeg, scratch / "shot_v001.mp4");
    layer.open_source();
    for (const char* version : {"2", "3", "1"}) {
        layer.next_version();
        EXPECT_EQ(layer.version, "v00" + std::string(version));
        EXPECT_EQ(layer.name, "shot_v00" + std::string(version) + ".mp4");
        EXPECT_EQ(layer.frames, version[0] - '0');
    }
}

TEST(track_sources, a_sequence_goes_through_the_versions_of_its_folder)
{
    const scratch_folder scratch;
    make_picture(scratch / "beauty_v1_a/shot_v1.1.png", "-size 4x3 xc:black");
    make_picture(scratch / "beauty_v2_b/shot_v2.1.png", "-size 4x3 xc:white");
    track_info layer = layer_of(ti_source_type::sequence, scratch / "beauty_v1_a/");
    layer.names = texts{"shot_v1.1.png"};
    layer.mask = "shot_v1.?.png";
    layer.name = "shot_v1.#.png";
    layer.find_versions();
    EXPECT_EQ(layer.versions, (texts{"v1_a", "v2_b"}));
    EXPECT_EQ(layer.load_frame(0, {})->planes[0][0], 0);

    layer.next_version();
    EXPECT_EQ(layer.path, scratch / "beauty_v2_b/");
    EXPECT_EQ(layer.mask, "shot_v2.?.png");
    EXPECT_EQ(layer.name, "shot_v2.#.png");
    ASSERT_TRUE(layer.load_frame(0, {}));
    EXPECT_EQ(layer.load_frame(0, {})->planes[0][0], 255);
    layer.set_name("Hero");
    layer.next_version();
    EXPECT_EQ(layer.name, "Hero");
    EXPECT_EQ(layer.default_name, "shot_v1.#.png");
    flush_frame_cache();
}

TEST(track_sources, stepping_goes_round_the_images_of_a_folder)
{
    const scratch_folder scratch;
    make_picture(scratch / "a.png", "-size 4x3 xc:gray");
    make_picture(scratch / "B.png", "-size 9x5 xc:none");
    make_picture(scratch / "c.png", "-size 6x6 xc:gray");
    scratch.write("b.txt");
    track_info layer = layer_of(ti_source_type::image, scratch / "a.png");
    layer.alpha_type = img::alpha_type::ignore;
    layer.begin = 1000; // not under the current time
    const composition_context at{.resolution = cache_resolution_type::half};
    layer.step_image(false, at, img::alpha_type::normal);
    EXPECT_EQ(layer.name, "B.png");
    EXPECT_EQ(layer.width, 9);
    EXPECT_EQ(layer.height, 5);
    EXPECT_EQ(layer.alpha_type, img::alpha_type::normal);
    layer.step_image(false, at, img::alpha_type::normal);
    layer.step_image(false, at, img::alpha_type::normal);
    EXPECT_EQ(layer.name, "a.png");
    layer.step_image(true, at, img::alpha_type::normal);
    EXPECT_EQ(layer.name, "c.png");
    flush_frame_cache();
}

TEST(track_sources, files_are_found_in_another_folder)
{
    const scratch_folder scratch;
    make_picture(scratch / "new/shots/a.png");
    make_picture(scratch / "new/b.png");
    make_picture(scratch / "old/b.png");
    scratch.write("old/shots/notes.txt");
    make_picture(scratch / "kept/shots/a.png");
    make_picture(scratch / "new/shots/sh010/v02/a.png");
    const std::string folder = scratch / "new/";
    const struct {
        ti_source_type type;
        std::string path;
        bool force;
        std::string found;
    } cases[] = {
        {ti_source_type::image, "C:\\old\\shots\\a.png", false, folder + "shots/a.png"},
        {ti_source_type::image, scratch / "old/b.png", false, scratch / "old/b.png"},
        {ti_source_type::image, scratch / "old/b.png", true, folder + "b.png"},
        {ti_source_type::image, "/gone/c.png", true, "/gone/c.png"},
        {ti_source_type::sequence, "/gone/shots/", false, folder + "shots/"},
        {ti_source_type::sequence, "/gone/shots/sh010/v02/", false, folder + "shots/sh010/v02/"},
        {ti_source_type::image, "/gone/shots/sh010/v02/a.png", false, folder + "shots/sh010/v02/a.png"},
        {ti_source_type::sequence, scratch / "old/shots/", false, folder + "shots/"},
        {ti_source_type::sequence, scratch / "kept/shots/", false, scratch / "kept/shots/"},
        {ti_source_type::sequence, "/gone/else/", false, "/gone/else/"},
        {ti_source_type::text, "/gone/b.png", true, "/gone/b.png"},
    };
    for (const auto& c : cases) {
        track_info layer = layer_of(c.type, c.path);
        layer.names = texts{"a.png"};
        layer.relocate_source(folder, c.force);
        EXPECT_EQ(layer.path, c.found) << c.path;
    }
}

TEST(track_sources, a_source_that_fails_to_open_is_remembered)
{
    texts messages;
    static texts* heard = &messages;
    command_message_hook = [](const std::string& line) { heard->push_back(line); };
    track_info layer = layer_of(ti_source_type::r3d, "/gone/a.r3d");
    layer.begin = 7;
    layer.open_source();
    EXPECT_EQ(layer.source_type, ti_source_type::none);
    EXPECT_EQ(layer.source_type_at_open, ti_source_type::r3d);
    EXPECT_EQ(layer.begin, 7);
    layer.open_source();
    EXPECT_EQ(layer.source_type_at_open, ti_source_type::r3d);
    EXPECT_EQ(messages.size(), 2u);
    command_message_hook = nullptr;

    layer.source_type = ti_source_type::sequence; // needs no reader
    layer.open_source();
    EXPECT_EQ(layer.source_type, ti_source_type::sequence);
}

TEST(track_sources, a_file_that_comes_late_is_found_by_reloading)
{
    const scratch_folder scratch;
    track_info layer = layer_of(ti_source_type::wave, scratch / "a.wav");
    layer.open_source();
    layer.reload_files();
    EXPECT_EQ(layer.source_type, ti_source_type::none);
    wave_context_save(*make_wave_context_sized({.rate = 8000, .bits = 16, .channels = 1}, 16000), layer.path);
    layer.reload_files();
    EXPECT_EQ(layer.source_type, ti_source_type::wave);
}

TEST(track_sources, a_watched_folder_tells_of_new_files_once)
{
    const scratch_folder scratch;
    track_info layer = layer_of(ti_source_type::sequence, scratch / "");
    layer.mask = "f.????.exr";
    layer.range = "1-10";
    layer.toggle_directory_watch();
    EXPECT_FALSE(layer.held.watcher); // these frames were asked for by number
    layer.range.clear();
    list_sequence_files_hook = [](const layer_record& watched, bool) {
        return std::vector{watched.mask + " here", std::string("f.0001.exr")};
    };
    layer.toggle_directory_watch();
    ASSERT_TRUE(layer.held.watcher);
    const texts files = {"f.????.exr here", "f.0001.exr"};
    EXPECT_EQ(files_that_come(layer), files); // what has come before somebody watched
    std::this_thread::sleep_for(std::chrono::milliseconds(1100));
    EXPECT_FALSE(layer.take_files());
    scratch.write("f.0001.exr");
    EXPECT_EQ(files_that_come(layer), files);
    EXPECT_FALSE(layer.take_files());
    scratch.write("f.0001.exr", "the rest of the frame");
    EXPECT_EQ(files_that_come(layer), files);
    list_sequence_files_hook = nullptr;
    layer.toggle_directory_watch();
    EXPECT_FALSE(layer.held.watcher);
}

TEST(track_sources, a_window_does_not_wait_for_a_slow_folder)
{
    track_info layer = layer_of(ti_source_type::sequence, "/slow/");
    layer.mask = "f.????.exr";
    static std::atomic<int> listings, allowed;
    list_sequence_files_hook = [](const layer_record&, bool) {
        const int number = ++listings;
        while (allowed < number)
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        return texts(static_cast<std::size_t>(number), "f");
    };
    window_fetches_results = true;
    for (int i = 0; i < 3; i++)
        layer.look_for_files();
    EXPECT_FALSE(layer.take_files());
    allowed = 2;
    EXPECT_EQ(files_that_come(layer), texts(1, "f"));
    EXPECT_EQ(files_that_come(layer), texts(2, "f")); // what was asked for meanwhile, once
    EXPECT_FALSE(layer.held.files);

    layer.look_for_files();
    layer.source_changed(); // what comes now belongs to another source
    EXPECT_FALSE(layer.held.files);
    window_fetches_results = false;
    allowed = 3;
    while (listings < 3)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    list_sequence_files_hook = nullptr;
}

TEST(track_sources, a_frame_that_cannot_be_shown_says_why)
{
    const scratch_folder scratch;
    track_info layer = layer_of(ti_source_type::image, scratch.write("a.png", "no picture"));
    const auto awaited = layer.await_frame(0, {});
    layer.read_request(*awaited);
    layer.take_awaited_frame(*awaited);
    EXPECT_NE(layer.frame_fault(0).find("a.png"), std::string::npos);
    EXPECT_EQ(layer.frame_fault(1), "");
    layer.clear_frame_states();
    EXPECT_EQ(layer.frame_fault(0), "");
}

TEST(track_sources, a_half_written_frame_shows_and_says_so)
{
    const scratch_folder scratch;
    make_picture(scratch / "a.bmp", "-size 4x3 xc:white -type truecolor");
    const std::string whole = scratch.read("a.bmp");
    track_info layer =
        layer_of(ti_source_type::image, scratch.write("a.bmp", whole.substr(0, whole.size() - 20)));
    const command_messages_kept told;
    ASSERT_TRUE(layer.load_frame_fp(0, {}));
    EXPECT_EQ(layer.load_frame_fp(0, {})->planes[0][8], 1);
    EXPECT_EQ(layer.load_frame_fp(0, {})->planes[0][0], 0);
    const std::string fault = '"' + scratch / "a.bmp" + "\": Unexpected end of file\n";
    EXPECT_EQ(told.lines.printed, fault);
    EXPECT_EQ(layer.frame_state(0, cache_resolution_type::full), frame_state_type::damaged);
    EXPECT_EQ(layer.frame_fault(0), fault);

    layer.forget_cached_frame(layer.path); // the frame's state comes from the cache then
    EXPECT_EQ(layer.frame_state(0, cache_resolution_type::full), frame_state_type::damaged);

    scratch.write("a.bmp", whole);
    layer.reload_frame_file(0);
    EXPECT_EQ(layer.load_frame_fp(0, {})->planes[0][0], 1);
    EXPECT_EQ(layer.frame_fault(0), "");
}

TEST(track_sources, an_embedded_picture_outlives_its_file)
{
    const scratch_folder scratch;
    make_picture(scratch / "a.png", "-size 4x3 xc:white");
    track_info layer = layer_of(ti_source_type::image, scratch / "a.png");
    track_info gone = layer_of(ti_source_type::image, scratch / "b.png");
    EXPECT_TRUE(layer.embed_source());
    EXPECT_FALSE(gone.embed_source());
    EXPECT_EQ(gone.name, "b.png");
    std::filesystem::remove(scratch / "a.png");
    EXPECT_EQ(layer.name, "[a.png]");
    EXPECT_EQ(layer.source_type, ti_source_type::clipboard_image);
    ASSERT_TRUE(layer.load_frame(0, {}));
    EXPECT_EQ(layer.load_frame(0, {})->planes[0][0], 255);
}

} // namespace
