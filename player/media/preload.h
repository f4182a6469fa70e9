#pragma once

#include "player/media/layer_types.h"

#include <cstdint>
#include <memory>

struct awaited_frame;
struct file_look;
struct layer_record;

// Threads that read frames into the frame cache before they are shown. Layers ask for ranges with
// track_info::request_preload; reading_order.h tells what is read first.
//
// There are four, and more while some hang on a disk.

int preload_thread_count();

// Reads source frames first, first + step, ... below `end` of a record that doesn't change any more. The
// threads start with the first request. Reading ends where memory does; frames last used before `makes_go`,
// on frame_use_time(), make room.
void start_preload(std::shared_ptr<const layer_record> layer, std::int32_t first, std::int32_t end,
                   std::int32_t step, std::uint64_t makes_go = 0);
// Reads one frame before all that was asked for above. It's left out if the layer has let go of the request
// by then.
void read_soon(std::shared_ptr<const layer_record> layer, std::shared_ptr<awaited_frame> frame);
void read_soon(std::shared_ptr<const layer_record> layer, std::shared_ptr<file_look> look);
// Drops what a layer has asked for; a frame that is being read is finished.
void cancel_preload(std::int32_t layer_id);
void clear_preload_queue();
// Nothing is left to read ahead, except from disks that hang. The queue also ends where memory does.
bool is_preload_idle();
// Ends the threads for good, at the end of the program. False when one still hangs on a disk after some
// seconds: then the program has to end without destructors, or the thread meets what they leave.
bool stop_preload_threads();

// The size at which frames are preloaded: the one that the composition shows.
void set_preload_cache_resolution(cache_resolution_type resolution);
