// Where no sound server runs.
#include "platform/system.h"
#include "player/movies/sound_device.h"
#include "player/movies/wave_context.h"

#include <alsa/asoundlib.h>
#include <rtaudio/RtAudio.h>

#include <algorithm>
#include <atomic>
#include <exception>
#include <string>
#include <utility>

namespace {

// When the card goes, nothing tells; it only begins to ask for sound without a pause, faster than time
// passes.
class card final : public sound_device
{
  public:
    card();
    ~card() override;
    bool open();
    bool is_lost() override { return is_lost_; }

  private:
    static int play(void* out, void*, unsigned frames, double, RtAudioStreamStatus, void* user);
    bool is_faster_than_time(unsigned frames, std::int64_t now);

    RtAudio library_;
    std::atomic<bool> is_lost_ = false;
    std::int64_t asked_ = 0; // in sample frames
    std::int64_t since_ = platform::clock_ns();
};

card::card() : library_(RtAudio::LINUX_ALSA)
{
    library_.showWarnings(false);
#if RTAUDIO_VERSION_MAJOR >= 6 // which prints errors, where older ones throw them
    library_.setErrorCallback([](RtAudioErrorType, const std::string&) {});
#endif
}

card::~card()
{
    try {
        if (library_.isStreamRunning()) library_.abortStream();
    } catch (const std::exception&) { // it's closed all the same
    }
    if (library_.isStreamOpen()) library_.closeStream();
}

bool card::open()
{
    if (library_.getDeviceCount() == 0) return false;
    RtAudio::StreamParameters where;
    where.deviceId = library_.getDefaultOutputDevice();
    where.nChannels = 2;
    RtAudio::StreamOptions options;
    options.numberOfBuffers = 4;
    unsigned frames = output_wave_format.rate / 10 / options.numberOfBuffers;
    library_.openStream(&where, nullptr, RTAUDIO_SINT16, static_cast<unsigned>(output_wave_format.rate),
                        &frames, play, this, &options);
    library_.startStream();
    return library_.isStreamRunning();
}

bool card::is_faster_than_time(unsigned frames, std::int64_t now)
{
    constexpr std::int64_t seconds = 10; // far more than any device asks for ahead
    asked_ += frames;
    if (asked_ < seconds * output_wave_format.rate) return false;
    asked_ = 0;
    return now - std::exchange(since_, now) < seconds * 1'000'000'000 / 2;
}

int card::play(void* out, void*, unsigned frames, double, RtAudioStreamStatus, void* user)
{
    auto& self = *static_cast<card*>(user);
    const std::int64_t now = platform::clock_ns();
    if (self.is_lost_ || self.is_faster_than_time(frames, now)) {
        self.is_lost_ = true;
        std::fill_n(static_cast<std::int16_t*>(out), std::size_t{frames} * 2, std::int16_t{0});
        platform::sleep_ms(10); // until the player closes it
        return 0;
    }
    const std::int64_t ahead = self.library_.getStreamLatency() * std::int64_t{1'000'000} / 48;
    take_sound(now + ahead, {static_cast<std::int16_t*>(out), std::size_t{frames} * 2});
    return 0;
}

// Without a sound card the library would tell of it in twenty lines.
void say_nothing(const char*, int, const char*, int, const char*, ...) {}

} // namespace

std::unique_ptr<sound_device> open_sound_card()
{
    snd_lib_error_set_handler(say_nothing);
    try {
        auto found = std::make_unique<card>();
        if (found->open()) return found;
    } catch (const std::exception&) { // as good as none
    }
    return nullptr;
}
