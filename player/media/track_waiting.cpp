#include "platform/system.h"
#include "player/base/paths.h"
#include "player/media/awaited_frame.h"
#include "player/media/frame_loaders.h"
#include "player/media/preload.h"
#include "player/media/track_info.h"

std::shared_ptr<awaited_frame> track_info::describe_frame(std::int32_t source_frame,
                                                          const composition_context& at) const
{
    const auto frame = std::make_shared<awaited_frame>();
    frame->layer_id = id;
    frame->source_frame = source_frame;
    frame->past_cache = reads_directly(at);
    frame->key = frame->past_cache ? direct_key(source_frame)
                                   : frame_cache_key(source_frame, at.resolution, load_transfer());
    return frame;
}

std::shared_ptr<const img::image> track_info::ask_for_frame(std::int32_t source_frame,
                                                            const composition_context& at) const
{
    const auto frame = describe_frame(source_frame, at);
    if (!held.asked_frame || held.asked_frame->key != frame->key ||
        held.asked_frame->past_cache != frame->past_cache) {
        held.asked_frame = frame;
        start_reading(frame);
    }
    return held.asked_frame->arrived ? held.asked_frame->frame : nullptr;
}

std::shared_ptr<awaited_frame> track_info::await_frame(std::int32_t source_frame,
                                                       const composition_context& at)
{
    if (source_frame < 0 || !is_image_like(source_type)) return nullptr;
    const shown_source wanted = wanted_source(source_frame, at);
    if (wanted.name.empty() || failed_lately(source_frame)) return nullptr;
    const bool shown = held.decoded_frame && held.current_source_fp == wanted;
    if (shown && !is_file_check_due(held.last_check_time_fp)) return nullptr;

    const auto frame = describe_frame(source_frame, at);
    if (shown) {
        frame->is_shown = true;
        frame->file_time = held.decoded_frame->file_time;
    } else if (!frame->past_cache) {
        frame->frame = find_frame_in_memory(frame->key);
    } else if (held.direct_source_key == frame->key) {
        frame->frame = held.direct_source_image;
    }
    frame->arrived = frame->frame != nullptr;
    return frame;
}

void track_info::start_reading(const std::shared_ptr<awaited_frame>& frame) const
{
    const layer_record& record = *this;
    preload_awaited_frame(std::make_shared<track_info>(record), frame);
}

void track_info::read_awaited_frame(awaited_frame& frame) const
{
    if (frame.is_shown) {
        const std::int32_t time = file_mtime(frame.key.name);
        if (time == 0 || time == frame.file_time) return; // a file that is gone leaves its picture
    }
    if (!frame.past_cache) {
        frame.frame =
            cache_fetch_frame(frame.key, *this, frame.source_frame, frame.is_shown, load_transfer());
        return;
    }
    const auto image = std::make_shared<img::image>();
    if (decode(frame.source_frame, frame.key, *image)) frame.frame = image;
}

void track_info::take_awaited_frame(const awaited_frame& frame)
{
    if (frame.is_shown) {
        if (!frame.frame) return;
        if (held.current_source_fp.frame == frame.source_frame) invalidate_images();
    } else if (!frame.frame) {
        note_result(frame.source_frame, false);
    }
    if (frame.past_cache && frame.frame) {
        held.direct_source_image = std::const_pointer_cast<img::image>(frame.frame);
        held.direct_source_key = frame.key;
    }
}
