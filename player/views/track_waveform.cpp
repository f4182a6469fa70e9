#include "player/views/track_waveform.h"

#include "player/document/shell_services.h"
#include "player/image/compositing.h"
#include "player/movies/wave_context.h"

#include <algorithm>

namespace {

// Reading sound takes longer than painting it. A layer that has moved keeps what is known of it; while its
// clip is loading, all is read anew after every ten seconds of sound.
void keep_peaks(held_media& held, const wave_context& clip, const body_columns& body)
{
    const auto first = static_cast<std::int64_t>(body.left - body.whole_left);
    const auto width = static_cast<std::int64_t>(body.whole_width);
    const std::int64_t count = body.right - body.left, known = std::ssize(held.waveform_peaks);
    const double loaded = wave_context_loaded_duration(clip);
    const bool has_grown = (loaded >= wave_context_duration(clip) && loaded != held.waveform_loaded) ||
                           loaded >= held.waveform_loaded + 10;
    const bool is_new = known == 0 || width != held.waveform_width || has_grown;
    if (!is_new && first == held.waveform_first && count == known) return;

    std::vector<std::int16_t> peaks(static_cast<std::size_t>(count), -1);
    if (is_new) {
        held.waveform_loaded = loaded;
        held.waveform_level = wave_context_peak_level(clip) / 32767.0;
    } else {
        const std::int64_t from = std::max(first, held.waveform_first);
        const std::int64_t to = std::min(first + count, held.waveform_first + known);
        if (from < to)
            std::copy_n(held.waveform_peaks.begin() + (from - held.waveform_first), to - from,
                        peaks.begin() + (from - first));
    }
    held.waveform_peaks = std::move(peaks);
    held.waveform_first = first;
    held.waveform_width = width;
}

} // namespace

void paint_waveform(img::image& target, track_info& layer, const body_columns& body, int row_top)
{
    const double s = jiv::shell.ui_scale();
    const int top = row_top + math::truncated(s), height = math::truncated(track_rows::height() - s);
    held_media& held = layer.held;
    keep_peaks(held, *layer.audio_clip, body);

    // Quiet clips are drawn larger.
    const double level = held.waveform_level;
    const double gain = level <= 0.2 ? 3 : ((level - 0.2) * 0.5 + 0.6) / level;
    const int scale = math::nearest(height * gain);
    constexpr lib::color played{255, 64, 64, 64}, repeated{255, 88, 100, 112}, silent{255, 120, 109, 97};
    for (int x = std::max(body.left, 0); x < std::min(body.right, target.width); ++x) {
        std::int16_t& peak = held.waveform_peaks[x - body.left];
        if (peak < 0) peak = static_cast<std::int16_t>(layer.peak_level_at(body.source_frame_at(x)));
        const int length = (peak * scale + 16383) / 32768;
        if (length <= 0) continue;
        const lib::color color = !body.plays_at(x) ? silent : x < body.cycle_end ? played : repeated;
        img::fill_rect(target, {x, top + (height - length) / 2, x + 1, top + (height + length) / 2}, color);
    }
}
