#include "player/base/memory_load.h"
#include "player/formats/format.h"
#include "player/image/color_encoding.h"
#include "player/media/frame_cache.h"
#include "player/media/frame_loaders.h"
#include "player/media/layer_record.h"
#include "tests/scratch_folder.h"

#include <gtest/gtest.h>

#include <chrono>

namespace {

constexpr auto full = cache_resolution_type::full;
constexpr auto half = cache_resolution_type::half;

// Memory in use, in percent of a machine so large that our frames don't count.
void pretend_load(unsigned percent)
{
    const platform::memory_state machine{std::uint64_t{100} << 40, std::uint64_t{100 - percent} << 40};
    pretend_memory(&machine);
}

cached_frame make_frame(int width = 4, int height = 4)
{
    return std::make_shared<img::image>(img::construct_image("BGR", 8, width, height));
}

class frame_cache : public testing::Test
{
  protected:
    frame_cache()
    {
        pretend_load(0);
        flush_frame_cache();
    }
    ~frame_cache() override
    {
        flush_frame_cache();
        set_preload_free_memory_percent(40);
        pretend_memory(nullptr);
    }

    // Only the cache holds such a frame.
    static void keep(const std::string& name)
    {
        const cached_frame frame = make_frame();
        store_cached_frame({.name = name}, frame);
        touch_cached_frame({.name = name}, frame);
    }
    static bool has(const std::string& name) { return is_frame_cached({.name = name}); }
};

TEST_F(frame_cache, tells_frames_apart_by_all_that_changes_their_pixels)
{
    const cached_frame frame = make_frame();
    const cache_key key{.name = "a.exr"};
    store_cached_frame(key, frame);
    EXPECT_EQ(find_cached_frame(key), frame);
    const auto other = [&](auto change) {
        cache_key changed = key;
        change(changed);
        return is_frame_cached(changed);
    };
    EXPECT_FALSE(other([](cache_key& k) { k.name = "b.exr"; }));
    EXPECT_FALSE(other([](cache_key& k) { k.layer.name = "diffuse"; }));
    EXPECT_FALSE(other([](cache_key& k) { k.rcs.iso = 800; }));
    EXPECT_FALSE(other([](cache_key& k) { k.resolution = half; }));
    EXPECT_FALSE(other([](cache_key& k) { k.lut3d_hash = 1; }));
}

TEST_F(frame_cache, gives_up_the_oldest_frames_when_memory_is_short)
{
    struct {
        int free_percent;
        unsigned load;
        int left; // of 30, after one more was touched
    } const cases[] = {{40, 60, 31}, {40, 61, 30}, {40, 66, 20}, {10, 91, 30}, {10, 97, 20}};
    for (const auto& c : cases) {
        flush_frame_cache();
        pretend_load(0);
        set_preload_free_memory_percent(c.free_percent);
        for (int i = 0; i < 30; ++i)
            keep(std::to_string(i));
        promote_cached_frame({.name = "0"});
        pretend_load(c.load);
        keep("new");
        int left = 0;
        for (int i = 0; i < 30; ++i)
            left += has(std::to_string(i));
        EXPECT_EQ(left + has("new"), c.left) << c.load;
        EXPECT_TRUE(has("0") && has("new") && has("29")) << c.load;
    }
    pretend_load(99);
    trim_frame_cache_idle();
    EXPECT_TRUE(has("new")); // what is on screen
    EXPECT_FALSE(has("29"));
}

TEST_F(frame_cache, makes_room_for_allocations_and_survives_their_failure)
{
    const auto keep_large = [](const std::string& name) {
        const cached_frame frame = make_frame(2000, 1000);
        store_cached_frame({.name = name}, frame);
        touch_cached_frame({.name = name}, frame);
    };
    static bool cleared;
    cleared = false;
    cache_notices.cleared = [] { cleared = true; };
    keep_large("a");
    keep_large("b");
    const platform::memory_state full_machine{1 << 30, 34 << 20}; // and 32 are kept for others
    pretend_memory(&full_machine);
    const img::byte_plane plane(4 << 20);
    EXPECT_FALSE(has("a"));
    EXPECT_TRUE(has("b"));
    EXPECT_TRUE(cleared);
    EXPECT_THROW(img::byte_plane(500 << 20), std::bad_alloc);
    EXPECT_FALSE(has("b"));
    cache_notices.cleared = nullptr;
}

TEST_F(frame_cache, forgotten_frames_are_not_found_even_while_a_layer_shows_them)
{
    static std::string changed;
    cache_notices.frame_changed = [](const std::string& name) { changed = name; };
    const cached_frame shown = make_frame();
    for (const char* name : {"/s/a.png", "/s/b.png", "/s/deeper/a.png", "/s2/a.png", "/m.mov\\F,7"}) {
        store_cached_frame({.name = name}, shown);
        touch_cached_frame({.name = name}, shown);
    }
    forget_cached_file("/s/a.png");
    EXPECT_EQ(changed, "/s/a.png");
    EXPECT_FALSE(has("/s/a.png"));
    forget_cached_folder("/s/");
    EXPECT_FALSE(has("/s/b.png"));
    EXPECT_TRUE(has("/s/deeper/a.png"));
    EXPECT_TRUE(has("/s2/a.png"));
    forget_cached_folder("/s2");
    EXPECT_FALSE(has("/s2/a.png"));
    forget_cached_folder("/m.mov");
    EXPECT_FALSE(has("/m.mov\\F,7"));
    cache_notices.frame_changed = nullptr;
}

TEST_F(frame_cache, a_file_forgotten_while_it_is_read_is_not_stored)
{
    const cache_key a{.name = "/s/a.png"}, b{.name = "/s/b.png"};
    const cached_frame frame = make_frame();
    frame_reading reading_a(a), reading_b(b);
    forget_cached_file("/s/a.png");
    reading_a.store(frame);
    reading_b.store(frame);
    touch_cached_frame(a, frame);
    EXPECT_FALSE(is_frame_cached(a));
    EXPECT_TRUE(is_frame_cached(b));
}

// --- Loading

struct frame_loaders : frame_cache {
    scratch_folder scratch;
    img::transfer colors;
    std::shared_ptr<img::image> spare;
    layer_record still;

    frame_loaders() { still.source_type = ti_source_type::image; }
    cache_key save(const std::string& name, int width, int height, std::uint8_t grey, int age = 1000) const
    {
        img::image picture = img::construct_image("BGR", 8, width, height);
        img::fill_image(picture, grey, grey, grey, 0);
        img::save_image(picture, scratch / name);
        set_age(name, age);
        return {.name = scratch / name};
    }
    void set_age(const std::string& name, int seconds) const
    {
        const auto now = std::filesystem::file_time_type::clock::now();
        std::filesystem::last_write_time(scratch / name, now - std::chrono::seconds(seconds));
    }
    cached_frame load(const cache_key& key, bool check_stale = false) const
    {
        return cache_fetch_frame(key, still, 0, check_stale, colors);
    }
    std::shared_ptr<const img::image> shown(const cached_frame& frame)
    {
        return make_byte_picture(*frame, colors, channel_view::rgb, spare);
    }
};

TEST_F(frame_loaders, frames_are_shared_and_pictures_made_in_spare_memory)
{
    const cache_key key = save("a.png", 6, 5, 100);
    const cached_frame frame = load(key);
    ASSERT_TRUE(frame);
    EXPECT_EQ(frame->source_path, key.name);
    EXPECT_EQ(load(key), frame);

    colors.set_gain(0, 50);
    spare = std::make_shared<img::image>();
    const img::image* const memory = spare.get();
    const auto graded = shown(frame);
    EXPECT_EQ(graded.get(), memory);
    EXPECT_LT(graded->planes[0][0], 100);
    EXPECT_EQ(frame->planes[0][0], 100);

    spare = std::const_pointer_cast<img::image>(graded); // somebody shows it
    EXPECT_NE(shown(frame), graded);

    std::shared_ptr<img::image_fp> spare_fp;
    const auto linear = make_float_picture(*frame, {}, channel_view::b_color, spare_fp);
    ASSERT_TRUE(linear);
    EXPECT_NEAR(linear->planes[0][0], 0.127, 0.001);
    EXPECT_EQ(linear->planes[1][0], 0);
}

TEST_F(frame_loaders, reduced_frames_take_every_second_or_fourth_pixel)
{
    cache_key key{.name = scratch / "a.png"};
    img::image picture = img::construct_image("BGR", 8, 1001, 3);
    for (int x = 0; x < 1001; ++x)
        for (auto& plane : picture.planes)
            if (!plane.empty()) plane[x] = plane[2002 + x] = static_cast<std::uint8_t>(x);
    img::save_image(picture, key.name);
    key.resolution = half;
    const cached_frame reduced = load(key);
    ASSERT_TRUE(reduced);
    EXPECT_EQ(reduced->width, 501);
    EXPECT_EQ(reduced->height, 2);
    EXPECT_EQ(reduced->attributes[0], 250); // the middle, 500
    EXPECT_EQ(reduced->planes[1][501 + 3], 6);
    key.resolution = full;
    EXPECT_FALSE(is_frame_cached(key));
    key.resolution = cache_resolution_type::quarter;
    EXPECT_EQ(load(key)->width, 251);
}

TEST_F(frame_loaders, follow_files_that_change_vanish_and_come_back)
{
    const cache_key key = save("a.png", 2, 2, 10);
    const auto shows = [&](bool check_stale) {
        const cached_frame frame = load(key, check_stale);
        return frame ? frame->planes[0][0] : -1;
    };
    EXPECT_EQ(shows(true), 10);
    save("a.png", 2, 2, 20, 500);
    EXPECT_EQ(shows(false), 10);
    EXPECT_EQ(shows(true), 20);
    std::filesystem::remove(key.name);
    EXPECT_EQ(shows(true), 20); // it is all there is left
    forget_stale_cached_frames({key.name});
    EXPECT_EQ(shows(true), 20);
    forget_stale_cached_frames({key.name}, true);
    EXPECT_EQ(shows(true), -1);
    save("a.png", 2, 2, 30, 200);
    EXPECT_EQ(shows(false), 30);
    save("a.png", 2, 2, 40, 100);
    forget_stale_cached_frames({key.name});
    EXPECT_EQ(shows(false), 40);

    // Half of a file that is just being written has the same time as the whole.
    save("a.png", 2, 2, 50, 0);
    EXPECT_EQ(shows(true), 50);
    const cached_frame written = find_cached_frame(key);
    EXPECT_TRUE(cached_frame_is_stale(*written, key.name));

    EXPECT_EQ(load({.name = scratch.write("damaged.png", "no picture")}), nullptr);
    EXPECT_EQ(load({.name = scratch.write("a.txt")}), nullptr);
}

TEST_F(frame_loaders, a_3d_table_is_applied_once)
{
    std::vector<std::uint16_t> cube(img::lookup_table::size_3d, img::to_fixed_4_12(0.5));
    colors.set_lookup_table("grey", img::make_lookup_table_3d(cube, false));
    cache_key key = save("a.png", 2, 2, 10);
    key.has_lut3d = true;
    key.lut3d_hash = colors.lut3d_hash();
    const cached_frame frame = load(key);
    ASSERT_TRUE(frame);
    EXPECT_EQ(frame->names[0], 'W');
    EXPECT_EQ(frame->source_path, key.name);
    EXPECT_NEAR(shown(frame)->planes[0][0], 188, 2);
}

} // namespace
