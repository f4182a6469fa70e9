#include "player/base/paths.h"
#include "player/document/opening_together.h"
#include "player/document/shell_services.h"
#include "player/document/state.h"
#include "player/media/frame_cache.h"
#include "player/media/preload.h"
#include "tests/scratch_folder.h"

#include <gtest/gtest.h>

namespace {

using jiv::state;

void wait_for_preload()
{
    for (int tries = 0; tries < 2000 && !is_preload_idle(); tries++)
        sleep_ms(5);
}

// One layer of twelve frames, all in memory.
struct preloading : testing::Test {
    preloading()
    {
        set_preload_free_memory_percent(0); // however little this machine has left
        track_info layer;
        layer.source_type = ti_source_type::sequence;
        layer.visible = true;
        for (int i = 0; i < 12; i++)
            layer.names.edit().push_back("shot." + std::to_string(i) + ".png");
        layer.frames = 12;
        document.tracks_ = {layer};
        document.set_work_area_end(12);
        for (int i = 0; i < 12; i++) {
            const auto frame = std::make_shared<const img::image>(img::construct_image("BGR", 8, 4, 4));
            store_cached_frame(key(i), frame);
            touch_cached_frame(key(i), frame);
        }
    }
    ~preloading() override
    {
        flush_frame_cache();
        set_preload_free_memory_percent(40);
        jiv::shell = {};
    }

    cache_key key(int frame) const
    {
        const track_info& layer = document.layer_at(0);
        return layer.frame_cache_key(frame, document.cache_resolution(), layer.tf);
    }
    std::string cached() const
    {
        std::string frames;
        for (int i = 0; i < 12; i++)
            if (is_frame_cached(key(i))) frames += std::to_string(i) + ' ';
        return frames;
    }

    state document;
};

TEST_F(preloading, keeps_the_frames_around_the_current_one_longest)
{
    document.set_time(6.5);
    document.toggle_play_forward();
    ASSERT_EQ(cached(), "0 1 2 3 4 5 6 7 8 9 10 11 ");
    evict_cached_frame();
    EXPECT_EQ(cached(), "0 1 2 4 5 6 7 8 9 10 11 ");
    for (int i = 0; i < 7; i++)
        evict_cached_frame();
    EXPECT_EQ(cached(), "5 6 7 8 ");
}

// Playing reads what comes up, three quarters of the way around, and goes on before it gets there.
TEST_F(preloading, playing_reads_the_frames_ahead)
{
    const scratch_folder scratch;
    track_info& layer = document.layer_at(0);
    layer.path = scratch / "";
    for (const std::string& name : *layer.names)
        img::save_image(img::construct_image("BGR", 8, 4, 4), scratch / name);
    const auto read = [&] {
        wait_for_preload();
        return cached();
    };

    document.automatic_preload_ = false;
    document.toggle_pause();
    EXPECT_EQ(read(), "");
    document.set_time(0);
    document.automatic_preload_ = true;
    document.toggle_play_forward();
    EXPECT_EQ(read(), "1 2 3 4 5 6 7 8 ");
    document.set_fpcs(200);
    const auto play = [&](int frames) {
        while (frames-- > 0)
            document.advance_playback(0.5, false);
        return read();
    };
    EXPECT_EQ(play(4), "1 2 3 4 5 6 7 8 ");
    EXPECT_EQ(play(1), "0 1 2 3 4 5 6 7 8 9 10 11 "); // 9 was two seconds away

    flush_frame_cache();
    document.set_time(3);
    document.toggle_play_backward();
    EXPECT_EQ(read(), "0 1 2 7 8 9 10 11 ");
}

TEST_F(preloading, begins_when_all_layers_are_open)
{
    const scratch_folder scratch;
    for (const char* name : {"a.0.png", "a.1.png", "b.0.png", "b.1.png"})
        img::save_image(img::construct_image("BGR", 8, 4, 4), scratch / name);
    state& opened = jiv::document();
    const auto missing = [&] {
        int count = 0;
        for (const track_info& layer : opened.tracks_)
            count += layer.needs_preload(1, opened.cache_resolution());
        return count;
    };
    {
        const jiv::opening_together files;
        for (const char* name : {"a.0.png", "b.0.png"})
            ASSERT_TRUE(opened.open_file_as_layer(scratch / name, false, false, false));
        EXPECT_TRUE(is_preload_idle());
        EXPECT_EQ(missing(), 2);
    }
    wait_for_preload();
    EXPECT_EQ(missing(), 0);
    opened = state();
}

TEST_F(preloading, without_caching_nothing_is_kept)
{
    static bool button_shown;
    button_shown = true;
    jiv::shell.caching_switched = [](bool on) { button_shown = on; };
    document.toggle_disable_caching();
    EXPECT_EQ(cached(), "");
    EXPECT_FALSE(button_shown);
    document.toggle_disable_caching();
    EXPECT_TRUE(button_shown);

    EXPECT_FALSE(document.set_memory_preset(5));
    EXPECT_TRUE(document.set_memory_preset(0));
    EXPECT_EQ(preload_free_memory_percent(), 10);
}

} // namespace
