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
    // Nobody has to wait: the frame is shown already. Only a file of another time is read.
    bool is_shown = false;
    std::int32_t file_time = 0;

    cached_frame frame; // null when there is none; good once `arrived` is set
    std::atomic<bool> arrived = false;
};

// Told on a preload thread of each that arrives. The shell sets it at start.
inline void (*awaited_frame_arrived)() = nullptr;
