#pragma once

#include "player/media/cache_key.h"
#include "player/media/frame_cache.h"

#include <atomic>
#include <cstdint>
#include <string>

// What a layer asks the preload threads for. They do this before they read ahead.
struct frame_request {
    std::int32_t source_frame = 0;
    cache_key key;
    bool past_cache = false; // the layer doesn't use the cache

    // Good once `arrived` is set.
    cached_frame frame; // null when there is none
    std::string fault;  // why
    std::atomic<bool> arrived = false;
};

// A frame that the window waits for. It stays in memory for as long as this lives.
struct awaited_frame : frame_request {
    std::int32_t layer_id = 0;
};

// A look whether the file of a frame that is shown has changed. The window doesn't wait for it, and only a
// file of another time is read.
struct file_look : frame_request {
    std::int32_t file_time = 0;
};

// Told of each request that is done, of frames that turn out to be unreadable, and of files that have been
// looked at: on the thread that did it, a preload thread or the look's own. So it may only wake the interface
// thread.
inline void (*awaited_frame_arrived)() = [] {};

// Whether there is a window, which comes back for what threads have found. Without one, files are looked at
// at once, and a sound's peaks wait for all of it.
inline bool window_fetches_results = false;
