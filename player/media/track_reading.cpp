#include "player/base/command_messages.h"
#include "player/base/paths.h"
#include "player/media/frame_loaders.h"
#include "player/media/track_info.h"

#include <new>

// Movies come with their readers.
bool track_info::read_source_frame(std::int32_t, img::image&) const
{
    return false;
}

// A file that is gone leaves its picture.
bool track_info::file_is_newer(const img::frame_source& held)
{
    const std::int32_t time = file_mtime(held.source_path);
    return time != 0 && time != held.file_time;
}

std::shared_ptr<const img::image> track_info::read_directly(std::int32_t source_frame)
{
    cache_key key = frame_cache_key(source_frame, cache_resolution_type::full, tf);
    key.has_lut3d = false; // the frame as it is decoded: any grading can be made from it
    key.lut3d_hash = 0;
    const bool from_file = !is_reader_kind(source_type);
    if (direct_source_image && direct_source_key == key &&
        !(from_file && auto_update && file_is_newer(*direct_source_image)))
        return direct_source_image;

    std::shared_ptr<img::image> frame = std::move(direct_source_image);
    clear_direct_source();
    if (!frame || frame.use_count() > 1) frame = std::make_shared<img::image>();
    try {
        if (from_file) {
            read_frame_file(*frame, key);
        } else {
            if (!read_source_frame(source_frame, *frame)) return nullptr;
            frame->source_path = key.name;
        }
    } catch (const std::exception&) {
        report_current_exception(key.name);
        return nullptr;
    }
    direct_source_image = frame;
    direct_source_key = key;
    return frame;
}
