#include "player/movies/audio_output.h"

#include "platform/system.h"
#include "player/base/thread.h"
#include "player/movies/sound_device.h"
#include "player/movies/wave_context.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <future>
#include <mutex>
#include <utility>
#include <vector>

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

using device_opener = std::unique_ptr<sound_device> (*)();

struct found_device {
    device_opener open = nullptr; // its kind
    std::unique_ptr<sound_device> device;
};
found_device found;
std::future<found_device> search; // aside, as a server that hangs says nothing for half a minute
bool is_wanted = false;

void look_for(std::vector<device_opener> kinds)
{
    search = lib::begin_aside([kinds = std::move(kinds)]() -> found_device {
        for (const device_opener open : kinds)
            if (auto device = open()) return {open, std::move(device)};
        return {};
    });
}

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

void audio_output_open()
{
    is_wanted = true;
    if (!audio_output_is_open() && !search.valid()) look_for({open_sound_server, open_sound_card});
}

void audio_output_begin()
{
    if (is_wanted) audio_output_open();
}

void audio_output_close()
{
    is_wanted = false;
    search = {};
    found = {};
}

bool audio_output_is_open()
{
    if (search.valid() && lib::is_there(search, 0))
        if (found_device next = search.get(); next.device) found = std::move(next);
    return found.device != nullptr;
}

void audio_output_renew()
{
    constexpr std::int64_t pause = 2'000'000'000;
    static std::int64_t last_try = 0;
    if (!audio_output_is_open() || search.valid() || !found.device->is_lost() ||
        platform::clock_ns() - last_try < pause)
        return;
    // Without a sound server its card would be free, but taking that would keep the next server from it.
    look_for({found.open});
    last_try = platform::clock_ns();
}

void audio_output_push(std::int64_t moment, std::span<const std::int16_t> samples)
{
    {
        const std::lock_guard lock(output.mutex);
        output.clock.push(moment);
        std::copy_n(samples.data(), std::min(samples.size(), output.samples.size()), output.samples.data());
    }
    if (found.device) found.device->wake();
}
