#include "player/media/frame_cache.h"
#include "player/media/preload.h"
#include "player/media/track_info.h"

#include <algorithm>

void track_info::request_preload(bool caching_off, std::int32_t first, std::int32_t end, bool parallel,
                                 std::uint64_t makes_go) const
{
    if (caching_off || !can_preload()) return;
    const std::int64_t from = std::max<std::int64_t>(std::int64_t{first} - begin, in_point());
    const std::int64_t to = std::min<std::int64_t>(std::int64_t{end} - begin, out_point());
    if (from >= to) return;

    // The threads get a copy that nobody changes.
    const auto copy = std::make_shared<const layer_record>(*this);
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
