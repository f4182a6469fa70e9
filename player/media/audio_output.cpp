#include "player/media/audio_output.h"

#include "platform/system.h"
#include "player/media/wave_context.h"

#include <alsa/asoundlib.h>
#include <rtaudio/RtAudio.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <memory>
#include <mutex>

// The device asks for a tenth of a second at a time.
static constexpr int request_frames = output_wave_format.rate / 10;
static constexpr int buffers = 4; // with fewer, PulseAudio clicks
// From a request until it is heard, in nanoseconds. It comes when one buffer is empty, and the others are
// first.
static constexpr std::int64_t delay = (buffers - 1) * 100'000'000;

std::int64_t audio_clock::frame_for(std::int64_t count, bool has_starved, std::int64_t now)
{
    if (requests_ == 0 || has_starved) {
        begin_ = now;
        asked_ = requests_ = earliest_ = 0;
    }
    std::int64_t heard = begin_ + asked_ * 1'000'000 / 48;
    // Streams take their time to start, so the second second tells how far ahead they ask. Later only a
    // device whose clock isn't ours is corrected, as that is heard. A busy machine makes requests late, but
    // never early.
    constexpr int started = 8;
    constexpr int settled = 18;
    earliest_ = std::max(earliest_, heard - now);
    if (++requests_ == started) earliest_ = 0;
    if (requests_ == settled || requests_ % 100 == 0) {
        const std::int64_t off = delay - earliest_;
        if (requests_ == settled || std::abs(off) > 250'000'000) {
            begin_ += off;
            heard += off;
        }
        earliest_ = 0;
    }
    asked_ += count;
    if (heard < pushed_) { // what is heard begins now, and goes on from there
        begin_ += pushed_ - heard;
        heard = pushed_;
    }
    return std::llround(static_cast<double>(heard - pushed_) * output_wave_format.rate / 1e9);
}

namespace {

struct output_state {
    std::mutex mutex;
    std::array<std::int16_t, audio_output_samples> samples{}; // from the last push on
    audio_clock clock;
};
output_state output;

int play(void* out, void*, unsigned count, double, RtAudioStreamStatus status, void*)
{
    auto* const to = static_cast<std::int16_t*>(out);
    std::fill_n(to, std::size_t{count} * 2, std::int16_t{0});
    const std::lock_guard lock(output.mutex);
    const bool has_starved = (status & RTAUDIO_OUTPUT_UNDERFLOW) != 0;
    const std::int64_t first = output.clock.frame_for(count, has_starved, platform::clock_ns()) * 2;
    const std::int64_t left = audio_output_samples - first;
    if (left > 0) std::copy_n(output.samples.data() + first, std::min<std::int64_t>(left, count * 2), to);
    return 0;
}

// Without a sound card the library would tell of it in twenty lines.
void say_nothing(const char*, int, const char*, int, const char*, ...) {}

// Made for the first sound: it looks for devices, and many runs have none to play.
std::unique_ptr<RtAudio> device;

std::unique_ptr<RtAudio> find_device()
{
    snd_lib_error_set_handler(say_nothing);
    for (const RtAudio::Api api : {RtAudio::LINUX_PULSE, RtAudio::LINUX_ALSA}) {
        auto found = std::make_unique<RtAudio>(api);
        found->showWarnings(false);
        if (found->getCurrentApi() == api && found->getDeviceCount() > 0) return found;
    }
    return nullptr;
}

} // namespace

bool audio_output_open()
{
    if (audio_output_is_open()) return true;
    try {
        if (!device) device = find_device();
        if (!device) return false;
        RtAudio::StreamParameters where;
        where.deviceId = device->getDefaultOutputDevice();
        where.nChannels = 2;
        RtAudio::StreamOptions options;
        options.numberOfBuffers = buffers;
        unsigned frames = request_frames;
        device->openStream(&where, nullptr, RTAUDIO_SINT16, static_cast<unsigned>(output_wave_format.rate),
                           &frames, play, nullptr, &options, [](RtAudioError::Type, const std::string&) {});
        {
            const std::lock_guard lock(output.mutex);
            output.clock.restart();
        }
        device->startStream();
        return device->isStreamRunning();
    } catch (const RtAudioError&) {
        audio_output_close();
        return false;
    }
}

void audio_output_close()
{
    if (!device) return;
    try {
        if (device->isStreamRunning()) device->stopStream();
    } catch (const RtAudioError&) { // it's closed all the same
    }
    if (device->isStreamOpen()) device->closeStream();
}

bool audio_output_is_open()
{
    return device && device->isStreamOpen();
}

void audio_output_push(std::int64_t moment, std::span<const std::int16_t> samples)
{
    const std::lock_guard lock(output.mutex);
    output.clock.push(moment);
    std::copy_n(samples.data(), std::min(samples.size(), output.samples.size()), output.samples.data());
}
