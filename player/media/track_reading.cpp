#include "player/base/command_messages.h"
#include "player/base/paths.h"
#include "player/media/ffmpeg_context.h"
#include "player/media/frame_loaders.h"
#include "player/media/qivf_source.h"
#include "player/media/quicktime_reader.h"
#include "player/media/track_info.h"

#include <new>

bool track_info::read_source_frame(std::int32_t source_frame, img::image& out) const
{
    if (ffmpeg_source) return ffmpeg_source->read_frame(source_frame, out);
    if (qivf_source) return read_qivf_frame(*qivf_source, source_frame, out);
    if (quicktime_source) return quicktime_source->read_frame(source_frame, fpcs, out);
    return false;
}

// A file that is gone leaves its picture.
bool track_info::file_is_newer(const img::frame_source& held)
{
    const std::int32_t time = file_mtime(held.source_path);
    return time != 0 && time != held.file_time;
}

// The frame as it is decoded: any grading can be made from it.
cache_key track_info::direct_key(std::int32_t source_frame) const
{
    cache_key key = frame_cache_key(source_frame, cache_resolution_type::full, tf);
    key.has_lut3d = false;
    key.lut3d_hash = 0;
    return key;
}

bool track_info::decode(std::int32_t source_frame, const cache_key& key, img::image& out) const
{
    try {
        if (is_reader_kind(source_type)) {
            if (!read_source_frame(source_frame, out)) return false;
            out.source_path = key.name;
        } else {
            read_frame_file(out, key);
        }
        return true;
    } catch (const std::exception&) {
        report_current_exception(key.name);
    }
    return false;
}

std::shared_ptr<const img::image> track_info::read_directly(std::int32_t source_frame, bool from_memory)
{
    const cache_key key = direct_key(source_frame);
    if (from_memory) return held.direct_source_key == key ? held.direct_source_image : nullptr;
    if (held.direct_source_image && held.direct_source_key == key &&
        !(!is_reader_kind(source_type) && auto_update && file_is_newer(*held.direct_source_image)))
        return held.direct_source_image;

    std::shared_ptr<img::image> frame = std::move(held.direct_source_image);
    clear_direct_source();
    if (!frame || frame.use_count() > 1) frame = std::make_shared<img::image>();
    if (!decode(source_frame, key, *frame)) return nullptr;
    held.direct_source_image = frame;
    held.direct_source_key = key;
    return frame;
}
