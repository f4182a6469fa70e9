/*
 * Asks the preload threads for ranges and single frames of small picture sequences, then polls the
 * frame cache, as the reading goes on in other threads. The cache, the queue, the preload
 * resolution and the pretended memory load belong to the whole process. So the fixture sets the
 * load and empties the cache around each test, and a test that changes the resolution puts it
 * back. Stopping the threads is final, which is why that test runs in a child process.
 */
#include "platform/system.h"
#include "player/base/memory_load.h"
#include "player/base/parallel.h"
#include "player/formats/format.h"
#include "player/media/awaited_frame.h"
#include "player/media/frame_cache.h"
#include "player/media/preload.h"
#include "player/media/track_info.h"
#include "player/media/unreadable_frames.h"
#include "tests/scratch_folder.h"

#include <gtest/gtest.h>

#include <atomic>

namespace {

// A sequence of so many small frames.
struct sequence : track_info {
    scratch_folder scratch;

    // File i is named i.bmp and stands at place i, so frame numbers and file names agree. The path
    // needs its closing slash, as names are appended to it directly.
    explicit sequence(int count)
    {
        source_type = ti_source_type::sequence;
        path = scratch.path() + "/";
        frames = count;
        const img::image picture = img::construct_image("BGR", 8, 100, 100); // enough for several threads
        for (int i = 0; i < count; ++i) {
            names.edit().push_back(std::to_string(i) + ".bmp");
            img::save_image(picture, path + names->back());
        }
    }
    bool has(int frame) const
    {
        return is_frame_cached(frame_cache_key(frame, cache_resolution_type::full, tf));
    }
    int cached() const
    {
        int count = 0;
        for (int i = 0; i < frames; ++i)
            count += has(i);
        return count;
    }
};

// Polls up to 5000 times, 2 ms apart, so it gives up after ten seconds or more. The condition is
// evaluated once more for the result, so it has to stay true once it holds.
template <class Condition>
bool comes_true(Condition condition)
{
    for (int i = 0; i < 5000 && !condition(); ++i)
        platform::sleep_ms(2);
    return condition();
}

// One percent is 1 TiB here: 60 gives a machine of 100 TiB with 40 left. Above 100 the unsigned
// difference would wrap around.
void pretend_load(unsigned percent)
{
    const platform::memory_state machine{std::uint64_t{100} << 40, std::uint64_t{100 - percent} << 40};
    pretend_memory(&machine);
}

class preloading : public testing::Test
{
  protected:
    preloading()
    {
        // It stays: a frame may be on its way when a test ends.
        static TUtils::ThreadManager* const pool = TUtils::createThreadManager();
        global_thread_manager = pool;
        pretend_load(0);
        flush_frame_cache();
    }
    ~preloading() override
    {
        flush_frame_cache();
        pretend_memory(nullptr);
    }
};

TEST_F(preloading, reads_the_range_and_leaves_what_is_cancelled)
{
    const sequence first(20), second(20);
    first.request_preload(false, 5, 15, true);
    // The end is exclusive: 5 to 15 gives ten frames, the last of them 14.
    EXPECT_TRUE(comes_true([&] { return first.cached() == 10; }));
    EXPECT_TRUE(first.has(5) && first.has(14));

    // Both wait behind the lock of nobody: at most the frames begun already are read.
    first.request_preload(false, 0, 20, false);
    second.request_preload(false, 0, 20, false);
    // Ranges are dropped by layer id, so the second layer's stays. How many frames of the first
    // were read by now is up to the threads, and isn't checked.
    first.cancel_preload();
    EXPECT_TRUE(comes_true([&] { return second.cached() == 20; }));

    set_preload_cache_resolution(cache_resolution_type::half);
    second.request_preload(false, 3, 4, false);
    const cache_key half = second.frame_cache_key(3, cache_resolution_type::half, second.tf);
    EXPECT_TRUE(comes_true([&] { return is_frame_cached(half); }));
    // Only after the wait: a thread takes the resolution when it picks up a task, not when the
    // range is asked for.
    set_preload_cache_resolution(cache_resolution_type::full);
}

TEST_F(preloading, marks_frames_that_cannot_be_read)
{
    sequence layer(4);
    const std::string file = layer.path + layer.names->at(2);
    layer.scratch.write("2.bmp", "no picture");
    layer.held.frame_states.resize(4);
    layer.request_preload(false, 0, 4, false);
    ASSERT_TRUE(comes_true([&] { return layer.cached() == 3 && is_unreadable_frame(file); }));
    EXPECT_NE(layer.frame_fault(2).find(file), std::string::npos);
    EXPECT_EQ(layer.frame_fault(1), "");
    EXPECT_EQ(layer.frame_state(2, cache_resolution_type::full), frame_state_type::absent)
        << "nobody has asked for it";

    img::save_image(img::construct_image("BGR", 8, 4, 4), file);
    layer.reload_files();
    // The test makes no new request: reloading has to bring the frame and clear its mark.
    EXPECT_TRUE(comes_true([&] { return layer.has(2) && !is_unreadable_frame(file); }));
}

TEST_F(preloading, full_memory_ends_all_requests)
{
    const sequence layer(20);
    pretend_load(60);
    layer.request_preload(false, 0, 20, true);
    EXPECT_TRUE(comes_true(is_preload_idle));
    // With room again, a range left in the queue would now be read. The count of 0 shows that the
    // failed attempt emptied it.
    pretend_load(59);
    platform::sleep_ms(20);
    EXPECT_EQ(layer.cached(), 0);
    layer.request_preload(false, 0, 20, true);
    EXPECT_TRUE(comes_true([&] { return layer.cached() == 20; }));
}

// Files of this kind lie on a disk that hangs.
std::atomic<bool> hanging;
struct hanging_fmt final : img::format {
    const char* name() const override { return "hanging"; }
    void load(img::image& out, const std::string&, const img::layer&) const override
    {
        // Holds the reader's thread until the test clears the flag. No file is opened, so the
        // folder needn't exist.
        while (hanging)
            platform::sleep_ms(1);
        out = img::construct_image("BGR", 8, 4, 4);
    }
} const hanging_files;
const img::format_registration registration(hanging_files, {"hanging"});

TEST_F(preloading, only_layers_on_a_disk_that_hangs_wait_for_it)
{
    hanging = true;
    track_info slow;
    slow.source_type = ti_source_type::sequence;
    slow.path = "/nowhere/";
    slow.frames = 8;
    for (int i = 0; i < slow.frames; ++i)
        slow.names.edit().push_back(std::to_string(i) + ".hanging");
    const sequence fast(2);
    slow.request_preload(false, 0, 8, true);
    const auto await = [](track_info layer, int frame) {
        const auto awaited = layer.await_frame(frame, {});
        layer.start_reading(awaited);
        // The caller has to keep this pointer: a request that only the queue still holds is passed
        // over.
        return awaited;
    };
    const auto late = await(slow, 7);
    platform::sleep_ms(50);
    const auto wanted = await(fast, 0);
    // The watching thread looks every 250 ms and adds a reader when fewer than four are free of
    // hanging disks, or a wait exceeds 500 ms.
    EXPECT_TRUE(comes_true([&] { return wanted->arrived.load(); }));
    EXPECT_TRUE(wanted->frame);
    EXPECT_FALSE(late->arrived);
    fast.request_preload(false, 1, 2, false);
    EXPECT_TRUE(comes_true([&] { return fast.has(1); }));
    hanging = false;
    EXPECT_TRUE(comes_true([&] { return late->arrived.load(); }));
}

// Where the cache holds few frames, only those that were passed make room for the next.
TEST_F(preloading, frames_that_come_up_soon_stay)
{
    const sequence layer(10);
    layer.request_preload(false, 0, 6, false);
    ASSERT_TRUE(comes_true([&] { return layer.cached() == 6 && is_preload_idle(); }));
    const std::uint64_t passed = frame_use_time();
    // Touches 5, 4, 3 and 2 after the mark, which leaves only 0 and 1 as passed.
    for (int i = 5; i > 1; --i)
        layer.touch_cached_frame(i, cache_resolution_type::full);
    pretend_load(60);
    layer.request_preload(false, 6, 7, false, passed);
    EXPECT_TRUE(comes_true(is_preload_idle));
    EXPECT_EQ(layer.cached(), 6) << "others have taken the memory: no frame would make room enough";
    // Each call that succeeds gives up one frame: 0, then 1. The third finds none older than the
    // mark, so four of six remain.
    EXPECT_TRUE(drop_frames_used_before(passed, 1));
    EXPECT_FALSE(layer.has(0));
    EXPECT_TRUE(drop_frames_used_before(passed, 1));
    EXPECT_FALSE(drop_frames_used_before(passed, 1));
    EXPECT_EQ(layer.cached(), 4);
}

TEST_F(preloading, starts_and_stops_a_thousand_times)
{
    sequence layer(8);
    for (int i = 0; i < 1000; ++i) {
        layer.request_preload(false, 0, 8, i % 2);
        const int frame = i % 8;
        if (i % 3 == 0) layer.cancel_preload();
        if (i % 7 == 0) forget_cached_folder(layer.path);
        if (i % 50 == 0) clear_preload_queue();
        layer.load_frame(frame, {});
        // Frame 7 borrows the file of another frame while readers may be at work. The last round,
        // 999, has frame 7 and so restores its own name.
        layer.names.edit()[7] = std::to_string(frame) + ".bmp"; // the threads keep theirs
    }
    layer.request_preload(false, 0, 8, true);
    EXPECT_TRUE(comes_true([&] { return layer.cached() == 8; }));
}

// In a process of its own, as the threads never start again.
TEST_F(preloading, ends_with_the_program)
{
    // The child starts the program afresh instead of forking a process whose preload threads
    // already run.
    testing::GTEST_FLAG(death_test_style) = "threadsafe";
    const auto stop = [] {
        const sequence layer(8);
        layer.request_preload(false, 0, 8, true);
        const bool ended = stop_preload_threads();
        flush_frame_cache();
        // Requests after the stop are ignored, so the cache flushed above has to stay empty.
        layer.request_preload(false, 0, 8, true);
        platform::sleep_ms(50);
        std::exit(ended && layer.cached() == 0 ? 0 : 1);
    };
    EXPECT_EXIT(stop(), testing::ExitedWithCode(0), "");
}

} // namespace
