#include "player/document/state.h"

#include "player/movies/audio_output.h"
#include "player/movies/frame_rate.h"
#include "player/movies/wave_context.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace jiv {

namespace {

// Adds a layer's samples. Of a gain of 256 nothing is lost, and none is louder.
void mix(std::span<std::int16_t> into, std::span<const std::int16_t> layer, int gain)
{
    const auto add = [&](auto scaled) {
        for (std::size_t i = 0; i < into.size(); i++)
            into[i] = static_cast<std::int16_t>(std::clamp(into[i] + scaled(layer[i]), -32768, 32767));
    };
    if (gain >= 256)
        add([](int sample) { return sample; });
    else
        add([=](int sample) { return 2 * (sample * 128 * gain >> 16); });
}

void mix(std::span<std::int16_t> into, std::span<const track_info> layers, double time, int fpcs,
         double speed, int volume, bool wait)
{
    std::ranges::fill(into, std::int16_t{0});
    std::vector<std::int16_t> samples;
    for (const track_info& layer : layers) {
        const int level = layer.audible ? layer.volume_at(time) : 0;
        if (level <= 0 || !layer.has_audio()) continue;
        samples.resize(into.size());
        if (layer.read_audio(time, fpcs, speed, samples, wait))
            mix(into, samples, volume * level * 256 / 10000);
    }
}

} // namespace

void state::mix_layers(double time, int volume, std::span<std::int16_t> out, bool wait) const
{
    mix(out, tracks_, time, fpcs_, 1, volume, wait);
}

bool state::plays_sound() const
{
    return playing_forward() && audio_output_is_open() && has_audible_audio();
}

void state::mix_sound_ahead(std::span<std::int16_t> out) const
{
    std::ranges::fill(out, std::int16_t{0});
    if (!playing_forward() || tm_l_ <= tm_f_) return;
    const double frames_per_sample = fpcs_ / 100.0 / output_wave_format.rate;
    // Frame by frame, as layers begin, fade and end, and around the loop with the play head.
    double round_begin = tm_t_; // where the play head would be at sample 0 without coming around
    for (std::size_t done = 0; done < out.size() / 2;) {
        double time = round_begin + static_cast<double>(done) * frames_per_sample;
        if (time >= tm_l_) {
            if (repeat_ != repeat_type::loop) return;
            round_begin -= tm_l_ - tm_f_;
            time = std::max<double>(round_begin + static_cast<double>(done) * frames_per_sample, tm_f_);
        }
        const double next = std::min<double>(std::floor(time) + 1, tm_l_);
        const auto count =
            static_cast<std::size_t>(std::max(std::ceil((next - time) / frames_per_sample), 1.0));
        const std::size_t end = std::min(done + count, out.size() / 2);
        mix_layers(time, volume(), out.subspan(done * 2, (end - done) * 2), false);
        done = end;
    }
}

bool state::mix_audio_frame(int frame, std::vector<unsigned char>& out, bool wait) const
{
    try {
        const frame_rate rate = rounded_frame_rate(fpcs_);
        const std::int64_t count =
            frame_to_audio_sample(std::int64_t{frame} + 1, rate) - frame_to_audio_sample(frame, rate);
        std::vector<std::int16_t> samples(static_cast<std::size_t>(count) * 2);
        mix_layers(frame, 100, samples, wait);
        const auto* bytes = reinterpret_cast<const unsigned char*>(samples.data());
        out.assign(bytes, bytes + samples.size() * sizeof samples[0]);
        return true;
    } catch (const std::exception&) { // no memory
        return false;
    }
}

std::shared_ptr<wave_context> state::audio_clip_for_range(int first, int end, bool wait) const
{
    const frame_rate rate = exact_frame_rate(fpcs_);
    const double speed = rate.per_second() / rounded_frame_rate(fpcs_).per_second();
    const std::int64_t count = frame_to_audio_sample(std::int64_t{end} - first, rate);
    auto clip = make_wave_context_sized(output_wave_format, count * output_frame_bytes);
    if (!clip) return nullptr;
    const std::span<unsigned char> bytes = wave_context_samples(*clip);
    const std::span samples(reinterpret_cast<std::int16_t*>(bytes.data()), bytes.size() / 2);
    try {
        const double frames_per_sample = rate.per_second() / output_wave_format.rate;
        std::size_t done = 0;
        for (int frame = first; frame < end; frame++) {
            // Frames end between two samples, and the next one goes on where the last one ended.
            const double time =
                std::max<double>(first + static_cast<double>(done) * frames_per_sample, frame);
            const double next = std::ceil((std::int64_t{frame} + 1 - first) / frames_per_sample - 1e-6);
            const std::size_t part_end = std::min(static_cast<std::size_t>(next), samples.size() / 2);
            mix(samples.subspan(done * 2, (part_end - done) * 2), tracks_, time, fpcs_, speed, 100, wait);
            done = part_end;
        }
    } catch (const std::exception&) { // no memory
        return nullptr;
    }
    return clip;
}

} // namespace jiv
