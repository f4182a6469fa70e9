#include "player/movies/audio_output.h"

#include "platform/system.h"
#include "player/movies/wave_context.h"

#include <alsa/asoundlib.h>
#include <pulse/simple.h>
#include <rtaudio/RtAudio.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>
#include <cstdlib>
#include <exception>
#include <initializer_list>
#include <limits>
#include <memory>
#include <mutex>
#include <string>
#include <utility>

// The device asks for a tenth of a second at a time.
static constexpr int request_frames = output_wave_format.rate / 10;
static constexpr int buffers = 4; // with fewer, PulseAudio clicks
// From a request until it is heard, in nanoseconds. It comes when one buffer is empty, and the others are
// first.
static constexpr std::int64_t delay = (buffers - 1) * 100'000'000;

std::int64_t audio_clock::frame_for(std::int64_t count, bool has_starved, std::int64_t now)
{
    constexpr std::int64_t none = std::numeric_limits<std::int64_t>::min(); // late ones are below 0
    if (requests_ == 0 || has_starved) {
        begin_ = now;
        asked_ = requests_ = 0;
        earliest_ = none;
    }
    std::int64_t heard = begin_ + asked_ * 1'000'000 / 48;
    // Streams take their time to start, so the second second tells how far ahead they ask. Later only a
    // device whose clock isn't ours is corrected, as that is heard. A busy machine makes requests late, but
    // never early.
    constexpr int started = 8;
    constexpr int settled = 18;
    earliest_ = std::max(earliest_, heard - now);
    if (++requests_ == started) earliest_ = none;
    if (requests_ == settled || requests_ % 100 == 0) {
        const std::int64_t off = delay - earliest_;
        if (requests_ == settled || std::abs(off) > 250'000'000) {
            begin_ += off;
            heard += off;
        }
        earliest_ = none;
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

// A device with its stream. When the sound server goes, nothing tells; the stream only begins to ask for
// sound without a pause, faster than time passes.
struct sound_device {
    explicit sound_device(RtAudio::Api api);
    void begin();
    bool is_faster_than_time(unsigned frames, std::int64_t now);

    RtAudio library;
    std::atomic<bool> is_lost = false;

  private:
    std::int64_t asked_ = 0; // in sample frames
    std::int64_t since_ = 0;
};

sound_device::sound_device(RtAudio::Api api) : library(api)
{
    library.showWarnings(false);
#if RTAUDIO_VERSION_MAJOR >= 6 // which prints errors, where older ones throw them
    library.setErrorCallback([](RtAudioErrorType, const std::string&) {});
#endif
}

void sound_device::begin()
{
    is_lost = false;
    asked_ = 0;
    since_ = platform::clock_ns();
}

bool sound_device::is_faster_than_time(unsigned frames, std::int64_t now)
{
    constexpr std::int64_t seconds = 10; // far more than any device asks for ahead
    asked_ += frames;
    if (asked_ < seconds * output_wave_format.rate) return false;
    asked_ = 0;
    return now - std::exchange(since_, now) < seconds * 1'000'000'000 / 2;
}

int play(void* out, void*, unsigned count, double, RtAudioStreamStatus status, void* user)
{
    auto* const to = static_cast<std::int16_t*>(out);
    std::fill_n(to, std::size_t{count} * 2, std::int16_t{0});
    auto& device = *static_cast<sound_device*>(user);
    const std::int64_t now = platform::clock_ns();
    if (device.is_lost || device.is_faster_than_time(count, now)) {
        device.is_lost = true;
        platform::sleep_ms(10); // until somebody closes it
        return 0;
    }
    const std::lock_guard lock(output.mutex);
    const bool has_starved = (status & RTAUDIO_OUTPUT_UNDERFLOW) != 0;
    const std::int64_t first = output.clock.frame_for(count, has_starved, now) * 2;
    const std::int64_t left = audio_output_samples - first;
    if (left > 0) std::copy_n(output.samples.data() + first, std::min<std::int64_t>(left, count * 2), to);
    return 0;
}

// Without a sound card the library would tell of it in twenty lines.
void say_nothing(const char*, int, const char*, int, const char*, ...) {}

// Made for the first sound: it looks for devices, and many runs have none to play.
std::unique_ptr<sound_device> device;
bool is_missing = false; // there was none when it was wanted

// RtAudio 5 crashes where a sound server has no card, as after the only one was unplugged.
bool has_server_with_card()
{
    constexpr pa_sample_spec format{PA_SAMPLE_S16LE, output_wave_format.rate, 2};
    pa_simple* const stream = pa_simple_new(nullptr, "zantorplayer", PA_STREAM_PLAYBACK, nullptr,
                                            "zantorplayer", &format, nullptr, nullptr, nullptr);
    if (stream) pa_simple_free(stream);
    return stream;
}

std::unique_ptr<sound_device> find_device(std::initializer_list<RtAudio::Api> apis)
{
    snd_lib_error_set_handler(say_nothing);
    try {
        for (const RtAudio::Api api : apis) {
            if (api == RtAudio::LINUX_PULSE && !has_server_with_card()) continue;
            auto found = std::make_unique<sound_device>(api);
            if (found->library.getCurrentApi() == api && found->library.getDeviceCount() > 0) return found;
        }
    } catch (const std::exception&) { // as good as none
    }
    return nullptr;
}

void stop(RtAudio& library)
{
    try {
        if (library.isStreamRunning()) library.stopStream();
    } catch (const std::exception&) { // it's closed all the same
    }
    if (library.isStreamOpen()) library.closeStream();
}

bool start(sound_device& on)
{
    RtAudio& library = on.library;
    try {
        RtAudio::StreamParameters where;
        where.deviceId = library.getDefaultOutputDevice();
        where.nChannels = 2;
        RtAudio::StreamOptions options;
        options.numberOfBuffers = buffers;
        options.streamName = "Zantor Player"; // in the desktop's volume control
        unsigned frames = request_frames;
        library.openStream(&where, nullptr, RTAUDIO_SINT16, static_cast<unsigned>(output_wave_format.rate),
                           &frames, play, &on, &options);
        on.begin();
        {
            const std::lock_guard lock(output.mutex);
            output.clock.restart();
        }
        library.startStream();
        if (library.isStreamRunning()) return true;
    } catch (const std::exception&) { // it doesn't run either
    }
    stop(library);
    return false;
}

} // namespace

bool audio_output_open()
{
    if (audio_output_is_open()) return true;
    if (!device || is_missing) device = find_device({RtAudio::LINUX_PULSE, RtAudio::LINUX_ALSA});
    is_missing = !device || !start(*device);
    return !is_missing;
}

void audio_output_begin()
{
    if (is_missing) audio_output_open();
}

void audio_output_close()
{
    is_missing = false;
    if (device) stop(device->library);
}

bool audio_output_is_open()
{
    return device && device->library.isStreamOpen();
}

void audio_output_renew()
{
    constexpr std::int64_t pause = 2'000'000'000;
    static std::int64_t last_try = 0;
    if (!audio_output_is_open() || !device->is_lost || platform::clock_ns() - last_try < pause) return;
    // Without a sound server its card would be free, but taking that would keep the next server from it.
    auto found = find_device({device->library.getCurrentApi()});
    if (found && start(*found)) {
        stop(device->library);
        device = std::move(found);
    }
    last_try = platform::clock_ns();
}

void audio_output_push(std::int64_t moment, std::span<const std::int16_t> samples)
{
    const std::lock_guard lock(output.mutex);
    output.clock.push(moment);
    std::copy_n(samples.data(), std::min(samples.size(), output.samples.size()), output.samples.data());
}
