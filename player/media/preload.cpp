#include "player/media/preload.h"

#include "platform/thread.h"
#include "player/media/awaited_frame.h"
#include "player/media/frame_cache.h"
#include "player/media/layer_record.h"
#include "player/media/reading_order.h"

#include <chrono>
#include <condition_variable>
#include <exception>
#include <list>
#include <mutex>
#include <string>
#include <thread>
#include <utility>

namespace {

constexpr int threads = 4;
// With those that hang on disks.
constexpr int most_threads = 24;
// How long somebody waits for a frame that no thread has begun to read, in milliseconds. Then there is
// another thread.
constexpr std::int64_t patience = 500;

struct preloader {
    std::mutex mutex;
    reading_order order;
    std::condition_variable wake;
    std::condition_variable wake_watch;
    std::condition_variable ended;
    int running = 0; // readers that have started and not ended
    bool watching = false;
    bool stop = false;
    cache_resolution_type resolution = cache_resolution_type::full;
};

// Never destroyed: a thread may come back from a slow disk while the program ends.
preloader& preload = *new preloader;

void serve(const reading_order::task& task)
{
    frame_request& request = *task.request;
    if (task.request.use_count() == 1) return; // nobody waits any more
    try {
        if (task.is_look)
            task.layer->read_if_newer(static_cast<file_look&>(request));
        else
            task.layer->read_request(request);
    } catch (const std::exception&) { // no memory: there is no frame
    }
    request.arrived = true;
    awaited_frame_arrived();
}

// Returns the frame's size in memory.
std::int64_t read_ahead(const reading_order::task& task, std::int64_t bytes, cache_resolution_type resolution)
{
    try {
        if (!reading_order::make_room(task, bytes)) {
            clear_preload_queue();
            return 0;
        }
        const cached_frame frame = task.layer->preload_frame(task.frame, resolution);
        if (frame) return frame_bytes(*frame);
        awaited_frame_arrived();      // its mark is to be seen
    } catch (const std::exception&) { // no memory, not even for its name
    }
    return 0;
}

void read_frames()
{
    platform::name_thread("preload");
    platform::lower_thread_priority(platform::thread_priority::below_normal);
    std::unique_lock lock(preload.mutex);
    while (!preload.stop) {
        reading_order::place task;
        if (!preload.order.next(task)) {
            // Those that hung on a disk may have come back.
            if (preload.running - preload.order.hanging_threads() > threads) break;
            preload.wake.wait(lock);
            continue;
        }
        const cache_resolution_type resolution = preload.resolution;
        const std::int64_t bytes = preload.order.bytes_ahead();
        lock.unlock();
        std::int64_t read = 0;
        if (task->request)
            serve(*task);
        else
            read = read_ahead(*task, bytes, resolution);
        // The last to hold a layer closes its files, which may take time.
        std::exchange(task->layer, nullptr).reset();
        lock.lock();
        if (preload.order.hanging_threads() > 0) preload.wake.notify_all(); // its folder may answer again
        preload.order.done(task, read);
    }
    --preload.running;
    preload.ended.notify_all();
}

// Called under the lock, like the next. Without a thread now, the next request tries again.
bool start_reader()
{
    try {
        std::thread(read_frames).detach();
    } catch (const std::exception&) {
        return false;
    }
    ++preload.running;
    return true;
}

// Sees to it that others are never short of readers because some hang on a disk.
void watch_readers()
{
    platform::name_thread("preload watch");
    std::unique_lock lock(preload.mutex);
    while (!preload.stop) {
        if (preload.order.is_empty()) {
            preload.wake_watch.wait(lock);
            continue;
        }
        preload.wake_watch.wait_for(lock, std::chrono::milliseconds(patience / 2));
        const bool some_hang = preload.running - preload.order.hanging_threads() < threads;
        if (preload.running < most_threads && (some_hang || preload.order.longest_wait() > patience))
            start_reader();
    }
    preload.watching = false;
    preload.ended.notify_all();
}

void start_threads()
{
    while (preload.running < threads && start_reader()) {
    }
    if (preload.watching) return;
    try {
        std::thread(watch_readers).detach();
        preload.watching = true;
    } catch (const std::exception&) {
    }
}

template <class Task>
void add(Task task)
{
    {
        const std::lock_guard lock(preload.mutex);
        if (preload.stop) return;
        preload.order.add(std::move(task));
        start_threads();
    }
    preload.wake.notify_one();
    preload.wake_watch.notify_one();
}

template <class Fits>
void drop_ranges(Fits fits)
{
    std::list<std::shared_ptr<reading_order::range>> gone;
    const std::lock_guard lock(preload.mutex);
    gone = preload.order.remove(fits);
}

} // namespace

int preload_thread_count()
{
    return threads;
}

void start_preload(std::shared_ptr<const layer_record> layer, std::int32_t first, std::int32_t end,
                   std::int32_t step, std::uint64_t makes_go)
{
    add(reading_order::range{
        .layer = std::move(layer), .next = first, .end = end, .step = step, .makes_go = makes_go});
}

void read_soon(std::shared_ptr<const layer_record> layer, std::shared_ptr<awaited_frame> frame)
{
    add(reading_order::task{.layer = std::move(layer), .request = std::move(frame)});
}

void read_soon(std::shared_ptr<const layer_record> layer, std::shared_ptr<file_look> look)
{
    add(reading_order::task{.layer = std::move(layer), .request = std::move(look), .is_look = true});
}

void cancel_preload(std::int32_t layer_id)
{
    drop_ranges([=](const layer_record& layer) { return layer.id == layer_id; });
}

void clear_preload_queue()
{
    drop_ranges([](const layer_record&) { return true; });
}

bool is_preload_idle()
{
    const std::lock_guard lock(preload.mutex);
    return preload.order.is_idle();
}

bool stop_preload_threads()
{
    {
        const std::lock_guard lock(preload.mutex);
        preload.stop = true;
    }
    clear_preload_queue();
    preload.wake.notify_all();
    preload.wake_watch.notify_all();
    std::unique_lock lock(preload.mutex);
    return preload.ended.wait_for(lock, std::chrono::seconds(4),
                                  [] { return preload.running == 0 && !preload.watching; });
}

void set_preload_cache_resolution(cache_resolution_type resolution)
{
    const std::lock_guard lock(preload.mutex);
    preload.resolution = resolution;
}
