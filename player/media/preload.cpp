#include "player/media/preload.h"

#include "platform/thread.h"
#include "player/base/memory_load.h"
#include "player/media/awaited_frame.h"
#include "player/media/frame_cache.h"
#include "player/media/track_info.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <condition_variable>
#include <deque>
#include <exception>
#include <iterator>
#include <mutex>
#include <string>
#include <thread>
#include <utility>

namespace {

constexpr int threads = 4;

struct preload_task {
    std::shared_ptr<const track_info> layer; // null: nothing to do
    std::int64_t next = 0;
    std::int64_t end = 0;
    std::int32_t step = 1;
};

struct awaited_task {
    std::shared_ptr<const track_info> layer; // null: nothing to do
    std::shared_ptr<awaited_frame> frame;
};

struct preloader {
    std::mutex mutex;
    std::deque<awaited_task> awaited; // these come before all others
    std::condition_variable wake;
    std::condition_variable ended;
    std::deque<preload_task> waiting;         // the oldest first
    std::array<preload_task, threads> active; // one for each thread
    int running = 0;                          // threads that have started and not ended
    int reading = 0;                          // those that have a frame in hand
    bool stop = false;
    cache_resolution_type resolution = cache_resolution_type::full;
};

// Never destroyed: a thread may come back from a slow disk while the program ends.
preloader& preload = *new preloader;

// Takes a thread's next frame, if there is one. Called under the lock.
struct frame_to_read {
    std::shared_ptr<const track_info> layer;
    std::int32_t frame = 0;
    cache_resolution_type resolution = cache_resolution_type::full;
};
frame_to_read next_frame(preload_task& task)
{
    if (!task.layer && !preload.waiting.empty()) {
        task = std::move(preload.waiting.front());
        preload.waiting.pop_front();
    }
    if (!task.layer) return {};
    const frame_to_read read{task.layer, static_cast<std::int32_t>(task.next), preload.resolution};
    task.next += task.step;
    if (task.next >= task.end) task = {};
    return read;
}

// The same for frames that somebody waits for.
awaited_task next_awaited()
{
    if (preload.awaited.empty()) return {};
    awaited_task task = std::move(preload.awaited.front());
    preload.awaited.pop_front();
    return task;
}

void read(const awaited_task& task)
{
    if (task.frame.use_count() == 1) return; // nobody waits any more
    try {
        task.layer->read_awaited_frame(*task.frame);
    } catch (const std::exception&) { // no memory: there is no frame
    }
    task.frame->arrived = true;
    if (awaited_frame_arrived) awaited_frame_arrived();
}

void read_ahead(const frame_to_read& task)
{
    try {
        if (memory_load_percent() < 100 - preload_free_memory_percent())
            task.layer->preload_frame(task.frame, task.resolution);
        else
            clear_preload_queue();
    } catch (const std::exception&) { // no memory, not even for its name
    }
}

void work(int index)
{
    platform::name_thread(("preload " + std::to_string(index + 1)).c_str());
    platform::lower_thread_priority(platform::thread_priority::below_normal);
    std::unique_lock lock(preload.mutex);
    while (!preload.stop) {
        if (awaited_task task = next_awaited(); task.layer) {
            lock.unlock();
            read(task);
            task = {};
            lock.lock();
            continue;
        }
        frame_to_read read = next_frame(preload.active[index]);
        if (!read.layer) {
            preload.wake.wait(lock);
            continue;
        }
        ++preload.reading;
        lock.unlock();
        read_ahead(read);
        read = {}; // the last to hold a layer closes its files, which may take time
        lock.lock();
        --preload.reading;
    }
    --preload.running;
    preload.ended.notify_all();
}

// Called under the lock. Threads that can't be started now are tried again with the next request.
void start_threads()
{
    for (; preload.running < threads; ++preload.running) {
        try {
            std::thread(work, preload.running).detach();
        } catch (const std::exception&) {
            return;
        }
    }
}

// Takes out the tasks that fit. What they hold is let go after the lock.
template <class Fits>
void drop_tasks(Fits fits)
{
    std::deque<preload_task> gone;
    const std::lock_guard lock(preload.mutex);
    const auto kept = std::stable_partition(preload.waiting.begin(), preload.waiting.end(),
                                            [&](const preload_task& task) { return !fits(*task.layer); });
    std::move(kept, preload.waiting.end(), std::back_inserter(gone));
    preload.waiting.erase(kept, preload.waiting.end());
    for (preload_task& task : preload.active)
        if (task.layer && fits(*task.layer)) gone.push_back(std::exchange(task, {}));
}

} // namespace

int preload_thread_count()
{
    return threads;
}

void start_preload(std::shared_ptr<const track_info> layer, std::int32_t first, std::int32_t end,
                   std::int32_t step)
{
    {
        const std::lock_guard lock(preload.mutex);
        if (preload.stop) return;
        preload.waiting.push_back({std::move(layer), first, end, step});
        start_threads();
    }
    preload.wake.notify_one();
}

void preload_awaited_frame(std::shared_ptr<const track_info> layer, std::shared_ptr<awaited_frame> frame)
{
    {
        const std::lock_guard lock(preload.mutex);
        if (preload.stop) return;
        preload.awaited.push_back({std::move(layer), std::move(frame)});
        start_threads();
    }
    preload.wake.notify_one();
}

void cancel_preload(std::int32_t layer_id)
{
    drop_tasks([=](const track_info& layer) { return layer.id == layer_id; });
}

void clear_preload_queue()
{
    drop_tasks([](const track_info&) { return true; });
}

bool is_preload_idle()
{
    const std::lock_guard lock(preload.mutex);
    return preload.waiting.empty() && preload.reading == 0 &&
           std::ranges::all_of(preload.active, [](const preload_task& task) { return !task.layer; });
}

bool stop_preload_threads()
{
    {
        const std::lock_guard lock(preload.mutex);
        preload.stop = true;
    }
    clear_preload_queue();
    preload.wake.notify_all();
    std::unique_lock lock(preload.mutex);
    return preload.ended.wait_for(lock, std::chrono::seconds(4), [] { return preload.running == 0; });
}

void set_preload_cache_resolution(cache_resolution_type resolution)
{
    const std::lock_guard lock(preload.mutex);
    preload.resolution = resolution;
}
