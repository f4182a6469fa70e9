#include "player/media/frame_cache.h"
#include "player/media/frame_loaders.h"
#include "player/media/preload.h"
#include "player/media/track_info.h"

#include <algorithm>

cache_key track_info::frame_cache_key(std::int32_t source_frame, cache_resolution_type resolution,
                                      const img::transfer& colors) const
{
    return {frame_source_name(source_frame),
            layer,
            rds,
            rcs,
            resolution,
            colors.has_lut3d(),
            colors.lut3d_hash()};
}

// A still is there as soon as it is shown.
bool track_info::can_preload() const
{
    return !disable_cache && is_image_like(source_type) && source_type != ti_source_type::image;
}

void track_info::request_preload(bool caching_off, std::int32_t first, std::int32_t end, bool parallel,
                                 std::uint64_t makes_go) const
{
    if (caching_off || !can_preload()) return;
    const std::int64_t from = std::max<std::int64_t>(std::int64_t{first} - begin, in_point());
    const std::int64_t to = std::min<std::int64_t>(std::int64_t{end} - begin, out_point());
    if (from >= to) return;

    // The threads get a copy that holds no pictures and that nobody changes.
    const layer_record& record = *this;
    const auto copy = std::make_shared<track_info>(record);
    const std::int64_t cycle = length();
    const auto request = [&](std::int64_t from_in_cycle, std::int64_t to_in_cycle) {
        auto frame = static_cast<std::int32_t>(from_in_cycle * frames / cycle);
        const auto end_frame = static_cast<std::int32_t>((to_in_cycle - 1) * frames / cycle + 1);
        // While one thread converts a movie's frame, the other has the next one decoded.
        const int tasks = is_reader_kind(source_type) ? 2 : parallel ? preload_thread_count() : 1;
        for (int i = 0; i < tasks && frame < end_frame; i++)
            start_preload(copy, frame++, end_frame, tasks, makes_go);
    };
    // Where the layer repeats, its first frames follow the last.
    const std::int64_t start = from % cycle;
    const std::int64_t stop = start + std::min(to - from, cycle);
    request(start, std::min(stop, cycle));
    if (stop > cycle) request(0, stop - cycle);
}

void track_info::cancel_preload() const
{
    ::cancel_preload(id);
}

std::shared_ptr<const img::image> track_info::preload_frame(std::int32_t source_frame,
                                                            cache_resolution_type resolution) const
{
    if (source_frame < 0 || disable_cache || !is_image_like(source_type)) return nullptr;
    const cache_key key = frame_cache_key(source_frame, resolution, tf);
    if (key.name.empty()) return nullptr;
    return is_reader_kind(source_type) ? cache_preload_layer_frame(key, *this, source_frame, tf)
                                       : cache_preload_file_frame(key, tf);
}

void track_info::touch_cached_frame(double time, cache_resolution_type resolution) const
{
    if (disable_cache || !is_image_like(source_type)) return;
    const std::int32_t frame = source_frame_index_at(time);
    if (frame >= 0 && frame < frames) promote_cached_frame(frame_cache_key(frame, resolution, tf));
}

bool track_info::needs_preload(double time, cache_resolution_type resolution) const
{
    if (!can_preload()) return false;
    const std::int32_t frame = source_frame_index_at(time);
    const auto i = static_cast<std::size_t>(frame);
    if (frame >= 0 && i < held.frame_states.size() && held.frame_states[i] == frame_state_type::no_image)
        return false;
    return frame >= 0 && frame < frames && !is_frame_cached(frame_cache_key(frame, resolution, tf));
}
