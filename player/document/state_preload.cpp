#include "player/document/state.h"

#include "player/document/opening_together.h"
#include "player/document/shell_services.h"
#include "player/media/frame_cache.h"
#include "player/media/preload.h"

#include <algorithm>
#include <utility>

namespace jiv {

void state::preload_frame(int frame)
{
    if (disable_caching_ || frame < tm_f_ || frame >= tm_l_) return;
    for (const track_info& layer : tracks_)
        if (layer.visible) layer.touch_cached_frame(frame, resolution_);
}

// The frame that comes up after so many others, the way playing goes around the work area.
int state::frame_ahead(int distance) const
{
    const std::int64_t length = tm_l_ - tm_f_;
    const std::int64_t steps = forward_ ? distance : -std::int64_t{distance};
    const std::int64_t place = (math::truncated(tm_t_) - tm_f_ + steps) % length;
    return static_cast<int>(tm_f_ + (place < 0 ? place + length : place));
}

// How far ahead frames are kept and read. No memory holds more than this, and timelines may be as long as
// people type.
int state::preload_distance() const
{
    return static_cast<int>(std::min<std::int64_t>(std::int64_t{3} * (tm_l_ - tm_f_) / 4, 100'000));
}

bool state::needs_preload(int frame) const
{
    return std::ranges::any_of(tracks_, [&](const track_info& layer) {
        return layer.visible && layer.needs_preload(frame, resolution_);
    });
}

// The cache drops what was asked for longest ago, so the frames farthest from the current one come first.
void state::request_preload()
{
    const int now = math::truncated(tm_t_);
    if (disable_caching_ || now < tm_f_ || now >= tm_l_) return;
    for (int ahead = preload_distance() - 1; ahead >= 0; ahead--) {
        preload_frame(frame_ahead(ahead));
        if (ahead > 0 && ahead % 3 == 0) preload_frame(forward_ ? now - ahead / 3 : now + ahead / 3);
    }
    if (playing_ && automatic_preload_) load_frames_ahead();
}

void state::load_frames_ahead()
{
    const int end = preload_distance();
    int next = 1; // the current frame is about to be read for the screen
    while (next < end && !needs_preload(frame_ahead(next)))
        next++;
    if (next >= end) return;
    // What isn't used from here on was passed, and makes room for what comes.
    // Several threads read: some frames behind the first that is missing are there already.
    const std::uint64_t passed = frame_use_time();
    for (int ahead = std::min(next + 100, end) - 1; ahead >= 0; ahead--)
        preload_frame(frame_ahead(ahead));

    stop_preload();
    // All layers get their next frames before any of them gets later ones.
    for (int count = 8; next < end; next += count, count *= 2) {
        int first = frame_ahead(next);
        int last = frame_ahead(std::min(next + count, end) - 1);
        if (!forward_) std::swap(first, last);
        for (const track_info& layer : tracks_) {
            if (!layer.visible) continue;
            layer.request_preload(false, first, first <= last ? last + 1 : tm_l_, parallel_preload_, passed);
            if (first > last) layer.request_preload(false, tm_f_, last + 1, parallel_preload_, passed);
        }
    }
}

// At every new frame, a few frames on the way around the loop are enough.
void state::keep_frames_ahead()
{
    if (disable_caching_) return;
    int ahead = (tm_l_ - tm_f_) / 3;
    for (int i = 0; i < 8 && ahead > 0; i++, ahead /= 2)
        preload_frame(frame_ahead(ahead));

    // Two seconds before playing comes to frames that aren't there, reading goes on.
    const int soon = std::min(preload_distance() - 1, fpcs_ / 50);
    if (automatic_preload_ && soon > 0 && needs_preload(frame_ahead(soon)) && is_preload_idle())
        load_frames_ahead();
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

void state::preload_opened_layer(const track_info& layer)
{
    if (!automatic_preload_) return;
    if (opening_together::is_going_on())
        waiting_layers_.push_back(layer.id);
    else
        preload_layer(layer);
}

void state::preload_opened_layers()
{
    const std::vector<std::int32_t> opened = std::exchange(waiting_layers_, {});
    if (!automatic_preload_) return;
    for (const track_info& layer : tracks_)
        if (std::ranges::find(opened, layer.id) != opened.end()) preload_layer(layer);
}

void state::stop_preload()
{
    waiting_layers_.clear();
    clear_preload_queue();
}

void state::refresh_preload()
{
    if (disable_caching_) return;
    stop_preload();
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
