#include "player/media/frame_cache.h"

#include "platform/system.h"
#include "player/base/block_memory.h"
#include "player/base/heap.h"
#include "player/base/memory_load.h"
#include "player/base/paths.h"
#include "player/base/thread.h"
#include "player/image/image_pool.h"
#include "player/media/preload.h"

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <list>
#include <map>
#include <mutex>
#include <system_error>
#include <thread>
#include <utility>
#include <vector>

namespace {

struct entry {
    std::weak_ptr<const img::image> frame; // found as long as anybody holds it, such as a layer that shows it
    cached_frame held;                     // set while the frame is among the recent ones
    // This entry's place among those. It waits in `aside` otherwise, so that moving it never allocates.
    std::list<const cache_key*> aside;
    std::list<const cache_key*>::iterator place;
    std::uint64_t used = 0; // when it was last held, on frame_use_time()
};

using entries = std::map<cache_key, entry>; // ordered by name first

struct store {
    std::mutex mutex;
    entries frames;
    std::list<const cache_key*> recent; // the held frames, the one used last first
    std::size_t sweep_at = 1000;        // entries whose frames are gone leave when there are so many in all
    std::vector<frame_reading*> readings;
    std::condition_variable reading_ended;
    std::uint64_t uses = 0;
};

// Never destroyed: a preload thread may come back from a slow disk while the program ends.
store& cache = *new store;

thread_local bool holds_cache = false;

// An allocation that fails under this lock can't turn to the cache for memory.
//
// No frame is freed under it, as that takes milliseconds: what is taken out goes to an object that lives
// longer than the lock.
class cache_lock
{
  public:
    cache_lock() : lock_(cache.mutex) { holds_cache = true; }
    ~cache_lock() { holds_cache = false; }
    cache_lock(const cache_lock&) = delete;
    cache_lock& operator=(const cache_lock&) = delete;

    template <class Condition>
    void wait_until(Condition condition)
    {
        while (!condition()) {
            holds_cache = false;
            cache.reading_ended.wait(lock_);
            holds_cache = true;
        }
    }

  private:
    std::unique_lock<std::mutex> lock_;
};

std::atomic<std::int32_t> free_memory_percent{40};

void notify_changed(const std::string& name)
{
    if (const auto notify = cache_notices.frame_changed) notify(name);
}

void notify_cleared()
{
    if (const auto notify = cache_notices.cleared) notify();
}

// --- These are called under the lock.

void hold(entry& e, const cached_frame& frame)
{
    cache.recent.splice(cache.recent.begin(), e.held ? cache.recent : e.aside, e.place);
    e.held = frame;
    e.used = cache.uses++;
}

cached_frame let_go(entry& e)
{
    if (e.held) e.aside.splice(e.aside.begin(), cache.recent, e.place);
    return std::move(e.held);
}

// The frame used least recently, as long as there are more than `keep`.
cached_frame take_oldest(std::size_t keep, std::string* name)
{
    if (cache.recent.size() <= keep) return nullptr;
    const auto oldest = cache.frames.find(*cache.recent.back());
    if (name) *name = oldest->first.name;
    cached_frame frame = let_go(oldest->second);
    if (frame.use_count() == 1) cache.frames.erase(oldest);
    return frame;
}

// Returns the frame that was there before.
cached_frame put(const cache_key& key, const cached_frame& frame)
{
    if (cache.frames.size() >= cache.sweep_at) {
        std::erase_if(cache.frames, [](const auto& at) { return at.second.frame.expired(); });
        cache.sweep_at = std::max<std::size_t>(1000, 2 * cache.frames.size());
    }
    std::list<const cache_key*> place(1);
    const auto [at, is_new] = cache.frames.try_emplace(key);
    entry& e = at->second;
    if (is_new) {
        place.front() = &at->first;
        e.place = place.begin();
        e.aside.swap(place);
    }
    e.frame = frame;
    return let_go(e);
}

// Moves the frames whose names begin so, and fit, to `gone`. What is being read just now may be what the file
// held before: it is forgotten too.
template <class Fits>
void take_out(const std::string& beginning, Fits fits, entries& gone)
{
    for (auto at = cache.frames.lower_bound({.name = beginning});
         at != cache.frames.end() && at->first.name.starts_with(beginning);) {
        const auto next = std::next(at);
        if (fits(at->first.name, at->second.frame.lock())) {
            if (at->second.held)
                at->second.aside.splice(at->second.aside.begin(), cache.recent, at->second.place);
            gone.insert(cache.frames.extract(at));
        }
        at = next;
    }
    for (frame_reading* reading : cache.readings)
        if (reading->key.name.starts_with(beginning) && fits(reading->key.name, nullptr))
            reading->forgotten = true;
}

// --- Without it

std::int64_t bytes_in_heap(const img::image& frame)
{
    std::size_t bytes = 0;
    for (const auto& plane : frame.planes)
        if (plane.capacity() < lib::own_pages) bytes += plane.capacity();
    return static_cast<std::int64_t>(bytes);
}

// What small planes of frames have left in the heap, which keeps it. They count as leaving until it's
// trimmed.
std::atomic<std::int64_t> left_in_heap{0};

// What is worth a thread, in bytes.
constexpr std::int64_t much = 64 << 20;

// This can take long.
void trim_heap_after_much()
{
    static std::atomic<bool> trimming{false};
    if (left_in_heap < much || trimming.exchange(true)) return;
    const std::int64_t bytes = left_in_heap.exchange(0);
    platform::trim_heap();
    measure_memory_anew();
    count_leaving_memory(-bytes);
    trimming = false;
}

// Frames that leave together. They count as free from the first moment on. Gigabytes take the system long
// enough to be seen, so they are left to a thread of their own.
class leaving_frames
{
  public:
    leaving_frames() = default;
    ~leaving_frames()
    {
        if (frames_.empty()) return;
        if (bytes_ + left_in_heap < much) {
            free(frames_);
            return;
        }
        try {
            lib::thread([frames = std::move(frames_)]() mutable {
                free(frames);
                trim_heap_after_much();
            }).detach();
        } catch (const std::exception&) { // no such thread: they are gone already
            count_leaving_memory(-bytes_);
        }
    }
    leaving_frames(const leaving_frames&) = delete;
    leaving_frames& operator=(const leaving_frames&) = delete;

    void add(cached_frame&& frame)
    {
        const std::int64_t bytes = frame.use_count() == 1 ? frame_bytes(*frame) : 0;
        try {
            frames_.push_back({std::move(frame), bytes});
        } catch (const std::bad_alloc&) { // it's gone already
            return;
        }
        count_leaving_memory(bytes);
        bytes_ += bytes;
    }

    std::int64_t bytes() const { return bytes_; }

  private:
    struct leaving {
        cached_frame frame;
        std::int64_t bytes; // 0 while a layer or a thread holds it, too
    };

    static void free(std::vector<leaving>& frames)
    {
        for (leaving& gone : frames) {
            const std::int64_t small = gone.bytes > 0 ? bytes_in_heap(*gone.frame) : 0;
            gone.frame.reset();
            count_leaving_memory(small - gone.bytes);
            left_in_heap += small;
        }
        frames.clear();
    }

    std::vector<leaving> frames_;
    std::int64_t bytes_ = 0;
};

// Takes out up to `count` frames, those first that haven't been used for the longest time, but leaves `keep`.
bool evict(int count, std::size_t keep, leaving_frames& gone)
{
    std::string name;
    bool any = false;
    while (count-- > 0) {
        cached_frame frame;
        {
            const cache_lock lock;
            frame = take_oldest(keep, &name);
        }
        if (!frame) break;
        gone.add(std::move(frame));
        any = true;
        notify_changed(name);
    }
    return any;
}

// The bytes of those used longest ago, as long as only the cache holds them; no more than are asked for.
std::int64_t bytes_used_before(std::uint64_t time, std::int64_t bytes)
{
    std::int64_t found = 0;
    for (auto key = cache.recent.rbegin(); key != cache.recent.rend() && found < bytes; ++key) {
        const entry& e = cache.frames.find(**key)->second;
        if (e.used >= time) break;
        if (e.held.use_count() == 1) found += frame_bytes(*e.held);
    }
    return found;
}

// One frame leaves while more memory is in use than allowed, ten more when it is far more. The frame used
// last stays: it is on screen, and would be read again for every change of its colours.
bool apply_memory_rule(std::int32_t free_percent, leaving_frames& gone)
{
    const std::int32_t load = memory_load_percent();
    int count = load > 100 - free_percent ? 1 : 0;
    if (load > 105 - free_percent || load > 96) count += 10;
    // Where memory is small, a few frames are percents of it: no more leave than have to.
    const std::int32_t limit = std::min(100 - free_percent, 96);
    bool any = false;
    while (count-- > 0 && memory_load_percent() > limit && evict(1, 1, gone))
        any = true;
    return any;
}

// For allocations that fail.
bool release(std::size_t bytes)
{
    if (holds_cache) return false;
    img::empty_image_pools();
    std::int64_t freed = 0;
    bool any = false;
    while (!any || freed < static_cast<std::int64_t>(bytes)) {
        cached_frame frame;
        {
            const cache_lock lock;
            frame = take_oldest(0, nullptr);
        }
        if (!frame) break;
        if (frame.use_count() == 1) freed += frame_bytes(*frame);
        any = true;
    }
    if (any) notify_cleared();
    return any;
}

// The pools come first: whoever made them when no memory is left would wait for them himself.
const bool serves_allocations = (img::empty_image_pools(), lib::release_memory = release, true);

bool is_known(const std::string& name)
{
    const cache_lock lock;
    const auto at = cache.frames.lower_bound({.name = name});
    return (at != cache.frames.end() && at->first.name == name) || !cache.readings.empty();
}

template <class Fits>
void forget(const std::string& beginning, Fits fits)
{
    entries gone;
    {
        const cache_lock lock;
        take_out(beginning, fits, gone);
    }
    leaving_frames frames;
    for (auto& [key, e] : gone)
        if (e.held) frames.add(std::move(e.held));
}

} // namespace

std::int64_t frame_bytes(const img::image& frame)
{
    std::size_t bytes = 0;
    for (const auto& plane : frame.planes)
        bytes += plane.capacity();
    return static_cast<std::int64_t>(bytes);
}

cached_frame find_cached_frame(const cache_key& key)
{
    const cache_lock lock;
    const auto at = cache.frames.find(key);
    return at == cache.frames.end() ? nullptr : at->second.frame.lock();
}

bool is_frame_cached(const cache_key& key)
{
    return find_cached_frame(key) != nullptr;
}

void store_cached_frame(const cache_key& key, const cached_frame& frame)
{
    cached_frame before;
    const cache_lock lock;
    before = put(key, frame);
}

void touch_cached_frame(const cache_key& key, const cached_frame& frame)
{
    {
        const cache_lock lock;
        const auto at = cache.frames.find(key);
        if (at == cache.frames.end() || at->second.frame.lock() != frame) return;
        hold(at->second, frame);
    }
    notify_changed(key.name);
    leaving_frames gone;
    apply_memory_rule(free_memory_percent, gone);
}

void promote_cached_frame(const cache_key& key)
{
    const cache_lock lock;
    const auto at = cache.frames.find(key);
    if (at == cache.frames.end()) return;
    if (const cached_frame frame = at->second.frame.lock()) hold(at->second, frame);
}

frame_reading::frame_reading(const cache_key& of) : key(of)
{
    cache_lock lock;
    bool waited = false;
    lock.wait_until([&] {
        const bool others = std::ranges::any_of(cache.readings, [&](const frame_reading* other) {
            return !other->forgotten && other->key == key;
        });
        waited |= others;
        return !others;
    });
    if (waited) {
        const auto at = cache.frames.find(key);
        if (at != cache.frames.end()) found = at->second.frame.lock();
    }
    cache.readings.push_back(this);
}

frame_reading::~frame_reading()
{
    {
        const cache_lock lock;
        std::erase(cache.readings, this);
    }
    cache.reading_ended.notify_all();
}

void frame_reading::store(const cached_frame& frame)
{
    cached_frame before;
    const cache_lock lock;
    if (!forgotten) before = put(key, frame);
}

void forget_cached_file(const std::string& path)
{
    forget(path, [&](const std::string& name, const cached_frame&) { return name == path; });
    notify_changed(path);
    if (const auto notify = cache_notices.file_forgotten) notify(path);
}

static void forget_if_stale(const std::string& path, bool is_listed)
{
    const std::int32_t time = file_mtime(path);
    forget(path, [&](const std::string& name, const cached_frame& frame) {
        return name == path && (!frame || ((time != 0 || is_listed) && frame->file_time != time));
    });
}

void forget_stale_cached_frames(std::vector<std::string> paths, bool is_listed)
{
    // Thousands of files may be asked about, most of them never shown.
    std::erase_if(paths, [](const std::string& path) { return !is_known(path); });
    std::atomic<std::size_t> next = 0;
    const auto look = [&] {
        for (std::size_t i = next++; i < paths.size(); i = next++)
            forget_if_stale(paths[i], is_listed);
    };
    // A server answers many at once in the time of one.
    constexpr std::size_t most_threads = 16, files_each = 4;
    std::vector<std::jthread> others;
    try {
        while (others.size() < std::min(paths.size() / files_each, most_threads))
            others.emplace_back(look);
    } catch (const std::system_error&) { // there are too many threads already: this one does it
    }
    look();
    others.clear(); // once all are done
    notify_cleared();
}

void forget_cached_folder(const std::string& folder)
{
    const std::string inside = strip_trailing_separator(folder);
    forget(inside, [&](const std::string& name, const cached_frame&) {
        return strip_trailing_separator(path_directory(name)) == inside;
    });
    notify_cleared();
}

bool cached_frame_is_stale(const img::image& frame, const std::string& path)
{
    return frame.source_path != path || has_other_mtime(path, frame.file_time);
}

void flush_frame_cache()
{
    clear_preload_queue();
    forget("", [](const std::string&, const cached_frame&) { return true; });
    notify_cleared();
}

void set_preload_free_memory_percent(std::int32_t percent)
{
    free_memory_percent = percent;
}

std::int32_t preload_free_memory_percent()
{
    return free_memory_percent;
}

std::uint64_t frame_use_time()
{
    const cache_lock lock;
    return cache.uses;
}

bool drop_frames_used_before(std::uint64_t time, std::int64_t bytes)
{
    leaving_frames gone;
    {
        const cache_lock lock;
        if (bytes_used_before(time, bytes) < bytes) return false;
    }
    while (gone.bytes() < bytes && evict(1, 1, gone)) {
    }
    return true;
}

bool evict_cached_frame()
{
    leaving_frames gone;
    return evict(1, 0, gone);
}

void trim_frame_cache(std::int32_t free_percent)
{
    leaving_frames gone;
    for (int pass = 0; pass < 32 && apply_memory_rule(free_percent, gone); ++pass) {
    }
}

void trim_frame_cache_idle()
{
    trim_frame_cache(free_memory_percent);
}
