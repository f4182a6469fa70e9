#pragma once

#include "player/media/cache_key.h"
#include "player/media/frame_cache.h"

#include <atomic>
#include <cstdint>

// A frame that somebody waits to see. The preload threads read it before everything else, and it stays in
// memory for as long as this lives.
struct awaited_frame {
    std::int32_t layer_id = 0;
    std::int32_t source_frame = 0;
    cache_key key;
    bool past_cache = false; // the layer doesn't use the cache
    // When set, nobody has to wait: the frame is shown already, and this is its file's time. Only a newer
    // file is read.
    std::int32_t shown_file_time = 0;

    cached_frame frame; // null when there is none; good once `arrived` is set
    std::atomic<bool> arrived = false;
};

// Told on a preload thread of each that arrives. The shell sets it at start.
inline void (*awaited_frame_arrived)() = nullptr;
