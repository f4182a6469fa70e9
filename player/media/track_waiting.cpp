#include "player/media/awaited_frame.h"
#include "player/media/frame_loaders.h"
#include "player/media/preload.h"
#include "player/media/track_info.h"
#include "player/media/unreadable_frames.h"

#include <utility>

void track_info::describe_frame(frame_request& frame, std::int32_t source_frame,
                                const composition_context& at) const
{
    frame.source_frame = source_frame;
    frame.past_cache = reads_directly(at);
    frame.key = frame.past_cache ? direct_key(source_frame)
                                 : frame_cache_key(source_frame, at.resolution, load_transfer());
}

std::shared_ptr<const img::image> track_info::ask_for_frame(std::int32_t source_frame,
                                                            const composition_context& at) const
{
    const auto frame = std::make_shared<awaited_frame>();
    frame->layer_id = id;
    describe_frame(*frame, source_frame, at);
    std::shared_ptr<awaited_frame>& asked = held.asked_frame;
    if (!asked || asked->key != frame->key || asked->past_cache != frame->past_cache) {
        asked = frame;
        start_reading(frame);
    }
    return asked->arrived ? asked->frame : nullptr;
}

std::shared_ptr<awaited_frame> track_info::await_frame(std::int32_t source_frame,
                                                       const composition_context& at)
{
    if (source_frame < 0 || !is_image_like(source_type)) return nullptr;
    take_newer_frame();
    const shown_source wanted = wanted_source(source_frame, at);
    if (wanted.name.empty() || failed_lately(source_frame)) return nullptr;
    if (held.decoded_frame && held.decoded_source == wanted) {
        look_for_newer_frame(source_frame, at);
        return nullptr;
    }

    const auto frame = std::make_shared<awaited_frame>();
    frame->layer_id = id;
    describe_frame(*frame, source_frame, at);
    if (!frame->past_cache)
        frame->frame = find_frame_in_memory(frame->key);
    else if (held.direct_source_key == frame->key)
        frame->frame = held.direct_source_image;
    frame->arrived = frame->frame != nullptr;
    return frame;
}

void track_info::start_reading(const std::shared_ptr<awaited_frame>& frame) const
{
    read_soon(std::make_shared<const layer_record>(*this), frame);
}

void track_info::take_awaited_frame(const awaited_frame& frame)
{
    if (!frame.frame) {
        note_result(frame.source_frame, nullptr);
        held.frame_faults[frame.source_frame] = frame.fault;
    } else if (frame.past_cache) {
        hold_direct_source(frame);
    }
}

std::string track_info::frame_fault(std::int32_t source_frame) const
{
    const auto found = held.frame_faults.find(source_frame);
    const auto i = static_cast<std::size_t>(source_frame);
    const frame_state_type state =
        i < held.frame_states.size() ? held.frame_states[i] : frame_state_type::unknown;
    const bool is_marked = state == frame_state_type::no_image || state == frame_state_type::damaged;
    return is_marked && found != held.frame_faults.end()
               ? found->second
               : unreadable_frame_fault(frame_source_name(source_frame));
}

// --- Files that change while they are shown

// One look at a time: a server that doesn't answer costs one thread, however long it takes.
void track_info::look_for_newer_frame(std::int32_t source_frame, const composition_context& at)
{
    if (held.look || !is_file_check_due()) return;
    const auto look = std::make_shared<file_look>();
    describe_frame(*look, source_frame, at);
    look->file_time = held.decoded_frame->file_time;
    held.look = look;
    read_soon(std::make_shared<const layer_record>(*this), look);
}

void track_info::take_newer_frame()
{
    if (!held.look || !held.look->arrived) return;
    const std::shared_ptr<file_look> look = std::exchange(held.look, nullptr);
    if (!look->frame) return;
    if (held.decoded_source.frame == look->source_frame) invalidate_images();
    if (look->past_cache) hold_direct_source(*look);
    held.has_stored_size = true;
}

void track_info::hold_direct_source(const frame_request& frame)
{
    held.direct_source_image = std::const_pointer_cast<img::image>(frame.frame);
    held.direct_source_key = frame.key;
}

void track_info::source_changed()
{
    cancel_preload();
    held.look.reset();
    held.files.reset();
    held.next_look = files_look_type::none;
    held.asked_frame.reset();
}
