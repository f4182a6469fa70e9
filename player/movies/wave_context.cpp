#include "player/movies/wave_context.h"

#include "platform/thread.h"
#include "player/base/block_memory.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cmath>
#include <condition_variable>
#include <cstdlib>
#include <cstring>
#include <exception>
#include <mutex>
#include <new>
#include <thread>
#include <utility>

class wave_context
{
  public:
    wave_format format;
    lib::plane<unsigned char> samples; // keeps its size once others know of the clip
    // Readers keep to the bytes below `loaded`; the loader writes above.
    std::atomic<std::int64_t> loaded = 0;
    mutable std::atomic<int> peak = -1; // of what is loaded; -1: not looked for yet

    std::int64_t size() const { return static_cast<std::int64_t>(samples.size()); }
    void set_loaded(std::int64_t bytes)
    {
        loaded = bytes;
        loaded.notify_all();
    }
    void wait_for(std::int64_t bytes) const
    {
        for (std::int64_t now; (now = loaded) < bytes;)
            loaded.wait(now);
    }
};

namespace {

int from_byte(const unsigned char* sample)
{
    const int value = *sample - 128;
    return value * 256 + (value & 255);
}

int from_high_bytes(const unsigned char* last_two)
{
    return static_cast<std::int16_t>(last_two[0] | last_two[1] << 8);
}

// Calls with(to_16_bits, offset): how a sample of so many bytes becomes 16 bits, and from which byte on.
template <class With>
auto by_sample_size(int bytes, With with)
{
    return bytes == 1 ? with(from_byte, 0) : with(from_high_bytes, bytes - 2);
}

int peak_of(const wave_format& format, const unsigned char* samples, std::int64_t bytes)
{
    const int step = format.bits / 8;
    return by_sample_size(step, [=](auto to_16_bits, int offset) {
        int peak = 0;
        for (std::int64_t at = 0; at + step <= bytes; at += step)
            peak = std::max(peak, std::abs(to_16_bits(samples + at + offset)));
        return peak;
    });
}

std::shared_ptr<wave_context> make_clip(const wave_format& format, std::int64_t bytes)
{
    if (!is_valid(format) || bytes < 0) return nullptr;
    try {
        auto clip = std::make_shared<wave_context>();
        clip->format = format;
        clip->samples.resize(static_cast<std::size_t>(bytes));
        clip->loaded = bytes;
        return clip;
    } catch (const std::bad_alloc&) {
        return nullptr;
    }
}

struct loader_threads {
    std::mutex mutex;
    std::condition_variable ended;
    int running = 0;
    std::atomic<bool> stop = false;
};
// Never destroyed: a thread may come back from a slow disk while the program ends.
loader_threads& loaders = *new loader_threads;

void load(const std::weak_ptr<wave_context>& clip, const wave_loader& loader)
{
    platform::name_thread("sound");
    platform::lower_thread_priority(platform::thread_priority::below_normal);
    try {
        loader(clip);
    } catch (const std::exception&) { // the rest stays silent
    }
    if (const auto held = clip.lock()) held->set_loaded(held->size());
}

} // namespace

bool is_valid(const wave_format& format)
{
    return format.rate > 0 && format.bits >= 8 && format.channels > 0;
}

std::shared_ptr<wave_context> make_wave_context(const wave_format& format,
                                                std::span<const unsigned char> samples)
{
    auto clip = make_clip(format, static_cast<std::int64_t>(samples.size()));
    if (clip && !samples.empty()) std::memcpy(clip->samples.data(), samples.data(), samples.size());
    return clip;
}

std::shared_ptr<wave_context> make_wave_context_sized(const wave_format& format, std::int64_t bytes)
{
    auto clip = make_clip(format, bytes);
    if (clip && format.bits < 16 && bytes > 0)
        std::memset(clip->samples.data(), 128, clip->samples.size()); // what silence is in unsigned bytes
    return clip;
}

wave_format wave_context_format(const wave_context& clip)
{
    return clip.format;
}

std::span<unsigned char> wave_context_samples(wave_context& clip)
{
    return {clip.samples.data(), clip.samples.size()};
}

std::span<const unsigned char> wave_context_samples(const wave_context& clip)
{
    return {clip.samples.data(), clip.samples.size()};
}

double wave_context_duration(const wave_context& clip)
{
    return static_cast<double>(clip.size()) /
           (static_cast<double>(clip.format.frame_bytes()) * clip.format.rate);
}

std::size_t wave_context_loaded_size(const wave_context& clip)
{
    return static_cast<std::size_t>(clip.loaded);
}

double wave_context_loaded_duration(const wave_context& clip)
{
    return static_cast<double>(clip.loaded) /
           (static_cast<double>(clip.format.frame_bytes()) * clip.format.rate);
}

int wave_context_peak_level(const wave_context& clip)
{
    if (clip.peak < 0) clip.peak = peak_of(clip.format, clip.samples.data(), clip.loaded);
    return clip.peak;
}

void wave_context_read(const wave_context& clip, double start, double speed, std::span<std::int16_t> output,
                       bool wait)
{
    if (!(start >= 0)) return;
    const std::int64_t frame_bytes = clip.format.frame_bytes();
    const double rate = clip.format.rate;
    const std::size_t count = output.size() / 2;
    const auto frame_at = [&](std::size_t i) {
        return std::round((static_cast<double>(i) * speed / output_wave_format.rate + start) * rate);
    };
    if (wait) {
        const double end = frame_at(count) * static_cast<double>(frame_bytes);
        clip.wait_for(end < static_cast<double>(clip.size()) ? static_cast<std::int64_t>(end) : clip.size());
    }
    const double frames = static_cast<double>(clip.loaded / frame_bytes);
    const unsigned char* samples = clip.samples.data();
    const int sample_bytes = clip.format.bits / 8;
    const int second = clip.format.channels > 1 ? sample_bytes : 0;
    by_sample_size(sample_bytes, [&](auto to_16_bits, int offset) {
        for (std::size_t i = 0; i < count; ++i) {
            const double frame = frame_at(i);
            if (!(frame < frames)) break;
            const unsigned char* sample = samples + static_cast<std::int64_t>(frame) * frame_bytes + offset;
            output[i * 2] = static_cast<std::int16_t>(to_16_bits(sample));
            output[i * 2 + 1] = static_cast<std::int16_t>(to_16_bits(sample + second));
        }
    });
}

void wave_context_start_load(const std::shared_ptr<wave_context>& clip, wave_loader loader)
{
    clip->loaded = 0;
    clip->peak = 0;
    {
        const std::lock_guard lock(loaders.mutex);
        ++loaders.running;
    }
    const auto end = [] {
        const std::lock_guard lock(loaders.mutex);
        --loaders.running;
        loaders.ended.notify_all();
    };
    try {
        std::thread([weak = std::weak_ptr(clip), loader = std::move(loader), end]() mutable {
            load(weak, loader);
            loader = nullptr; // closes its files
            end();
        }).detach();
    } catch (const std::exception&) { // no thread, no sound; but nobody waits for it
        clip->set_loaded(clip->size());
        end();
    }
}

bool wave_context_write_block(const std::weak_ptr<wave_context>& clip, std::int64_t position,
                              std::span<const unsigned char> block)
{
    const auto held = clip.lock();
    if (!held || loaders.stop) return false;
    position = std::clamp(position, held->loaded.load(), held->size());
    const std::int64_t bytes = std::min(held->size() - position, static_cast<std::int64_t>(block.size()));
    if (bytes > 0)
        std::memcpy(held->samples.data() + position, block.data(), static_cast<std::size_t>(bytes));
    const std::int64_t from = position - position % (held->format.bits / 8);
    const int peak = peak_of(held->format, held->samples.data() + from, position + bytes - from);
    if (peak > held->peak) held->peak = peak;
    held->set_loaded(position + bytes);
    return true;
}

void wave_context_wait(const wave_context& clip)
{
    clip.wait_for(clip.size());
}

bool stop_wave_loaders()
{
    loaders.stop = true;
    std::unique_lock lock(loaders.mutex);
    return loaders.ended.wait_for(lock, std::chrono::milliseconds(100), [] { return loaders.running == 0; });
}
