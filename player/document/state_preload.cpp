#include "player/document/state.h"

#include "player/document/shell_services.h"
#include "player/media/frame_cache.h"
#include "player/media/preload.h"

#include <algorithm>

namespace jiv {

void state::preload_frame(int frame)
{
    if (disable_caching_ || frame < tm_f_ || frame >= tm_l_) return;
    for (const track_info& layer : tracks_)
        if (layer.visible) layer.touch_cached_frame(frame, resolution_);
}

// The cache drops what was asked for longest ago, so the frames farthest from the current one come first.
void state::request_preload()
{
    const int now = math::truncated(tm_t_);
    if (disable_caching_ || now < tm_f_ || now >= tm_l_) return;
    const int length = tm_l_ - tm_f_;
    // No memory holds more frames than this, and timelines may be as long as people type.
    constexpr std::int64_t most = 100'000;
    const std::int64_t count = std::min(std::int64_t{3} * length / 4, most);
    for (int ahead = static_cast<int>(count) - 1; ahead >= 0; ahead--) {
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

void state::preload_all_layers()
{
    for (const track_info& layer : tracks_)
        layer.request_preload(disable_caching_, tm_f_, tm_l_, false);
}

// The layer's part of the work area, from the current frame on and around.
void state::preload_layer(const track_info& layer) const
{
    const int now = std::clamp(math::truncated(tm_t_), tm_f_, tm_l_);
    layer.cancel_preload();
    layer.request_preload(disable_caching_, now, tm_l_, parallel_preload_);
    layer.request_preload(disable_caching_, tm_f_, now, parallel_preload_);
}

void state::refresh_preload()
{
    if (disable_caching_) return;
    clear_preload_queue();
    request_preload();
    // Preloading stops where memory ends: make room by dropping what was used longest ago.
    trim_frame_cache(preload_free_memory_percent() + 30);
    const int begin = std::max(tm_f_, math::truncated(tm_t_));
    for (const track_info& layer : tracks_)
        if (layer.visible && begin < tm_l_) layer.request_preload(false, begin, tm_l_, false);
}

void state::set_disable_caching(bool off)
{
    disable_caching_ = off;
    flush_frame_cache();
    for (track_info& layer : tracks_)
        layer.invalidate_source_images();
    shell.caching_switched(!off);
}

bool state::set_memory_preset(int preset)
{
    if (preset < 0 || preset > 4) return false;
    memory_preset_ = preset;
    set_preload_free_memory_percent(10 * (preset + 1));
    return true;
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
