#include "player/movies/audio_output.h"

#include "platform/system.h"
#include "player/movies/sound_device.h"
#include "player/movies/wave_context.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <mutex>

std::int64_t audio_clock::frame_for(std::int64_t count, std::int64_t heard)
{
    // Corrections are heard, and what PipeWire tells wanders by 45 ms in a stream's first seconds.
    constexpr std::int64_t tolerance = 60'000'000;
    std::int64_t next = begin_ + asked_ * 1'000'000 / 48;
    if (std::abs(heard - next) > tolerance || next < pushed_) {
        begin_ = next = std::max(heard, pushed_);
        asked_ = 0;
    }
    asked_ += count;
    return std::llround(static_cast<double>(next - pushed_) * output_wave_format.rate / 1e9);
}

namespace {

struct output_state {
    std::mutex mutex;
    std::array<std::int16_t, audio_output_samples> samples{}; // from the last push on
    audio_clock clock;
};
output_state output;

std::unique_ptr<sound_device> (*open_device)() = nullptr; // the kind that was found
std::unique_ptr<sound_device> device;
bool is_missing = false; // there was none when it was wanted

} // namespace

bool take_sound(std::int64_t heard, std::span<std::int16_t> out)
{
    std::ranges::fill(out, std::int16_t{0});
    const std::lock_guard lock(output.mutex);
    const auto first = static_cast<std::size_t>(
        output.clock.frame_for(static_cast<std::int64_t>(out.size() / 2), heard) * 2);
    if (first >= output.samples.size()) {
        output.clock = {}; // so what comes next begins on time
        return false;
    }
    std::copy_n(output.samples.data() + first, std::min(output.samples.size() - first, out.size()),
                out.data());
    return true;
}

bool audio_output_open()
{
    for (auto* const open : {open_sound_server, open_sound_card}) {
        if (device) break;
        open_device = open;
        device = open();
    }
    is_missing = !device;
    return !is_missing;
}

void audio_output_begin()
{
    if (is_missing) audio_output_open();
}

void audio_output_close()
{
    is_missing = false;
    device.reset();
}

bool audio_output_is_open()
{
    return device != nullptr;
}

void audio_output_renew()
{
    constexpr std::int64_t pause = 2'000'000'000;
    static std::int64_t last_try = 0;
    if (!device || !device->is_lost() || platform::clock_ns() - last_try < pause) return;
    // Without a sound server its card would be free, but taking that would keep the next server from it.
    if (auto found = open_device()) device = std::move(found);
    last_try = platform::clock_ns();
}

void audio_output_push(std::int64_t moment, std::span<const std::int16_t> samples)
{
    {
        const std::lock_guard lock(output.mutex);
        output.clock.push(moment);
        std::copy_n(samples.data(), std::min(samples.size(), output.samples.size()), output.samples.data());
    }
    if (device) device->wake();
}
