#include "player/formats/qivf.h"
#include "player/media/track_info.h"
#include "player/movies/ffmpeg_context.h"
#include "player/movies/frame_rate.h"
#include "player/movies/quicktime_reader.h"
#include "player/movies/wave_context.h"

#include <algorithm>
#include <array>
#include <cmath>

// Frames a second at which the source's sound belongs to its pictures. A movie's own rate is exact where ours
// is rounded: after two hours that is more than a second.
static double sound_rate(const layer_record& layer)
{
    if (layer.fpcs == layer.fpcs2) {
        if (layer.ffmpeg_source) return layer.ffmpeg_source->frame_rate();
        if (layer.quicktime_source) return layer.quicktime_source->frame_rate();
        if (layer.qivf_source) {
            const img::qivf_header& header = img::qivf_get_header(*layer.qivf_source);
            return static_cast<double>(header.rate_num) / header.rate_den;
        }
    }
    return exact_frame_rate(layer.fpcs).per_second();
}

bool layer_record::read_audio(double time, std::int32_t composition_fpcs, double speed,
                              std::span<std::int16_t> samples, bool wait) const
{
    if (!audio_clip) return false;
    std::ranges::fill(samples, std::int16_t{0});
    const double position = source_frame_at(time);
    if (position < 0) return true;
    const double rate = sound_rate(*this);
    // A retimed layer shows its source's frames in more or less time, and sounds like that.
    const double source_frames = static_cast<double>(frames) / length();
    wave_context_read(*audio_clip, position / rate, composition_fpcs / 100.0 * speed * source_frames / rate,
                      samples, wait);
    return true;
}

int layer_record::peak_level_at(double source_position) const
{
    if (!audio_clip || !(source_position >= 0 && source_position <= frames)) return 0;
    std::array<std::int16_t, 32> samples{};
    wave_context_read(*audio_clip, source_position / sound_rate(*this), 1, samples, false);
    int peak = 0;
    for (const int sample : samples)
        peak = std::max(peak, std::abs(sample));
    return std::min(peak, 32767);
}

double layer_record::audio_load_progress() const
{
    const double duration = audio_clip ? wave_context_duration(*audio_clip) : 0;
    return duration > 0 ? wave_context_loaded_duration(*audio_clip) / duration : 1;
}

double level_to_db(int peak)
{
    return peak == 0 ? -96 : 20 * std::log10(peak / 32767.0);
}
