#include "player/document/state.h"

#include <algorithm>

namespace jiv {

void state::preload_frame(int frame)
{
    if (disable_caching_ || frame < tm_f_ || frame >= tm_l_) return;
}

// The cache drops what was asked for longest ago, so the frames farthest from the current one come first.
void state::request_preload()
{
    const int now = math::truncated(tm_t_);
    if (disable_caching_ || now < tm_f_ || now >= tm_l_) return;
    const int length = tm_l_ - tm_f_;
    for (int ahead = static_cast<int>(std::int64_t{3} * length / 4) - 1; ahead >= 0; ahead--) {
        // The last part of the way leads through the work area's beginning.
        preload_frame(ahead < tm_l_ - now ? now + ahead : now + ahead - length);
        if (ahead > 0 && ahead % 3 == 0) preload_frame(now - ahead / 3);
    }
}

// At every new frame, a few frames on the way around the loop are enough.
void state::keep_frames_ahead()
{
    if (disable_caching_) return;
    const int now = math::truncated(tm_t_);
    const int length = tm_l_ - tm_f_;
    int ahead = length / 3;
    for (int i = 0; i < 8 && ahead > 0; i++, ahead /= 2)
        preload_frame(ahead < tm_l_ - now ? now + ahead : now + ahead - length);
}

void state::cycle_cache_resolution()
{
    switch (resolution_) {
    case cache_resolution_type::full:
        set_cache_resolution(cache_resolution_type::half);
        break;
    case cache_resolution_type::half:
        set_cache_resolution(cache_resolution_type::quarter);
        break;
    default:
        set_cache_resolution(cache_resolution_type::full);
    }
}

void state::set_cache_resolution(cache_resolution_type resolution)
{
    resolution_ = resolution;
    for (track_info& layer : tracks_) {
        layer.clear_frame_states();
        layer.invalidate_source_images();
    }
}

} // namespace jiv
