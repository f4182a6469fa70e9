#include "player/base/command_messages.h"
#include "player/base/paths.h"
#include "player/media/awaited_frame.h"
#include "player/media/frame_loaders.h"
#include "player/media/track_info.h"
#include "player/media/unreadable_frames.h"
#include "player/movies/ffmpeg_context.h"
#include "player/movies/movie_file.h"
#include "player/movies/qivf_source.h"
#include "player/movies/quicktime_reader.h"

#include <algorithm>

bool layer_record::read_frame(std::int32_t source_frame, const cache_key& key, img::image& out) const
{
    if (!is_reader_kind(source_type)) {
        read_frame_file(out, key);
        return true;
    }
    const bool found = ffmpeg_source      ? ffmpeg_source->read_frame(source_frame, out)
                       : qivf_source      ? read_qivf_frame(*qivf_source, source_frame, out)
                       : quicktime_source ? quicktime_source->read_frame(source_frame, fpcs, out)
                                          : false;
    if (found) out.source_path = key.name;
    return found;
}

std::uint64_t layer_record::movie_stamp() const
{
    if (ffmpeg_source) return ffmpeg_source->file().stamp();
    return qivf_source ? img::qivf_file_stamp(*qivf_source) : 0;
}

cache_key layer_record::frame_cache_key(std::int32_t source_frame, cache_resolution_type resolution,
                                        const img::transfer& colors) const
{
    return {frame_source_name(source_frame),
            layer,
            rds,
            rcs,
            resolution,
            colors.has_lut3d(),
            colors.lut3d_hash(),
            movie_stamp()};
}

// A still is there as soon as it is shown.
bool layer_record::can_preload() const
{
    return !disable_cache && is_image_like(source_type) && source_type != ti_source_type::image;
}

std::shared_ptr<const img::image> layer_record::preload_frame(std::int32_t source_frame,
                                                              cache_resolution_type resolution) const
{
    if (source_frame < 0 || disable_cache || !is_image_like(source_type)) return nullptr;
    const cache_key key = frame_cache_key(source_frame, resolution, tf);
    if (key.name.empty()) return nullptr;
    return cache_preload_frame(key, *this, source_frame, tf);
}

const img::layer* layer_record::chosen_among(const std::vector<img::layer>& others) const
{
    // Several may have its name, such as the channels of a tvimg file.
    auto same = std::ranges::find(others, layer);
    if (same == others.end())
        same = std::ranges::find_if(
            others, [this](const img::layer& one) { return one.key == layer.key && one.name == layer.name; });
    return same == others.end() ? nullptr : &*same;
}

source_facts layer_record::read_facts() const
{
    layer_record shown = *this;
    for (std::int32_t i = 0; i < frames; i++) {
        source_facts facts;
        try {
            facts.layers = img::read_layers(frame_source_name(i));
            const img::layer* const chosen = chosen_among(facts.layers);
            shown.layer = chosen ? *chosen : img::layer();
            cached_frame picture = shown.preload_frame(i, cache_resolution_type::full);
            if (!picture && disable_cache) {
                const auto direct = std::make_shared<img::image>();
                read_frame_file(*direct, shown.frame_cache_key(i, cache_resolution_type::full, tf));
                picture = direct;
            }
            if (!picture) continue;
            facts.width = picture->width;
            facts.height = picture->height;
            return facts;
        } catch (const std::exception&) { // the next one may be there
        }
    }
    return {};
}

bool layer_record::decode(std::int32_t source_frame, const cache_key& key, img::image& out) const
{
    try {
        if (!read_frame(source_frame, key, out)) return false;
        forget_unreadable_frame(key.name);
        report_fault(out);
        return true;
    } catch (const std::exception&) {
        report_current_exception(key.name);
    }
    return false;
}

void layer_record::read_request(frame_request& frame, bool check_stale) const
{
    message_lines told;
    {
        const command_messages_kept kept;
        const auto image = frame.past_cache ? std::make_shared<img::image>() : nullptr;
        if (!image)
            frame.frame =
                cache_fetch_frame(frame.key, *this, frame.source_frame, check_stale, load_transfer());
        else if (decode(frame.source_frame, frame.key, *image))
            frame.frame = image;
        told = kept.lines;
    }
    frame.fault = told.shown;
    if (!told.empty()) report_lines(told);
}

void layer_record::read_if_newer(file_look& look) const
{
    if (has_other_mtime(look.key.name, look.file_time)) read_request(look, true);
}

bool layer_record::still_shows(const awaited_frame& frame) const
{
    return frame_source_name(frame.source_frame) == frame.key.name && layer == frame.key.layer;
}

// --- Frames that the layer reads itself, past the cache

// A file that is gone leaves its picture.
bool track_info::file_is_newer(const img::frame_source& held)
{
    return has_other_mtime(held.source_path, held.file_time);
}

// The frame as it is decoded: any grading can be made from it.
cache_key track_info::direct_key(std::int32_t source_frame) const
{
    cache_key key = frame_cache_key(source_frame, cache_resolution_type::full, tf);
    key.has_lut3d = false;
    key.lut3d_hash = 0;
    return key;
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
