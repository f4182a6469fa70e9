#pragma once

#include "player/image/image.h"
#include "player/media/cache_key.h"

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

// Decoded frames in memory, one store for all layers. Frames leave it, least recently used first, when the
// memory in use passes what the user allows, and when an allocation fails. Any thread may call all of this.
//
// Layers don't fill the store themselves: frame_loaders.h does.

// A frame in the cache never changes, and its memory never serves another frame while a layer holds it.
using cached_frame = std::shared_ptr<const img::image>;

std::int64_t frame_bytes(const img::image& frame); // what its pixels take

// --- One frame

// Null when the frame isn't in memory.
cached_frame find_cached_frame(const cache_key& key);
bool is_frame_cached(const cache_key& key);
// Makes a frame known for as long as a layer or a thread holds it. The one known before under this key is
// forgotten. For frames that were made elsewhere: those of files come through frame_reading below.
void store_cached_frame(const cache_key& key, const cached_frame& frame);
// Holds on to a stored frame as the one used last, and applies the memory rule.
void touch_cached_frame(const cache_key& key, const cached_frame& frame);
// Keeps a frame longer, if it is there. Thousands of calls in a row are fine.
void promote_cached_frame(const cache_key& key);

// Stands for a frame on its way into the cache. What is forgotten meanwhile may be the very file that is
// being read: then the frame isn't stored, and the next call reads the file again.
//
// While another thread reads the same frame this waits for it.
class frame_reading
{
  public:
    explicit frame_reading(const cache_key& key);
    ~frame_reading();
    frame_reading(const frame_reading&) = delete;
    frame_reading& operator=(const frame_reading&) = delete;
    void store(const cached_frame& frame);

    const cache_key& key;
    cached_frame found;     // what the other thread has read; null when there was none, or that failed
    bool forgotten = false; // the cache's
};

// --- Forgetting: layers that still show such a frame keep their picture, but it isn't found here again

// `path` is a frame's name: that of its file, or the reader's path with the frame's marker.
void forget_cached_file(const std::string& path);
// The same for those files that have changed on disk since they were read. One that isn't there may be on a
// server that is away, unless its folder has just been listed.
void forget_stale_cached_frames(std::vector<std::string> paths, bool is_listed = false);
// All files of a folder, or all frames of a movie; a separator at the end makes no difference.
void forget_cached_folder(const std::string& folder);
// False too when the file can't be asked: the frame is all there is left of it.
bool cached_frame_is_stale(const img::image& frame, const std::string& path);
// Empties the cache and the queue of the preload threads, and gives the memory back.
void flush_frame_cache();

// --- Memory

// How much of the machine's memory the cache leaves to others, in percent.
void set_preload_free_memory_percent(std::int32_t percent);
std::int32_t preload_free_memory_percent();

// The moment after the last use of any frame, as a number that grows with each.
std::uint64_t frame_use_time();
// Frees so many bytes by dropping frames last used before a moment. False when those wouldn't do: they stay.
bool drop_frames_used_before(std::uint64_t time, std::int64_t bytes);
// Drops the frame used least recently; false when there is none.
bool evict_cached_frame();
// Frees memory until no more than the rule allows is in use, within limits: a call takes little time.
void trim_frame_cache(std::int32_t free_percent);
void trim_frame_cache_idle();

// --- Notices

// For marks that show which frames are in memory. The shell sets these at start, before there are layers.
struct frame_cache_notices {
    // A frame of this name has come or gone. Called on any thread.
    void (*frame_changed)(const std::string& name) = nullptr;
    // The same for a file that was forgotten: layers that show it have an old picture.
    void (*file_forgotten)(const std::string& path) = nullptr;
    // Many have gone. This may come from the middle of an allocation that failed: it may set a flag, but
    // neither allocate nor lock.
    void (*cleared)() = nullptr;
};
inline frame_cache_notices cache_notices;
