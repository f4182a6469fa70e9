// Frames a second that reach the frame cache through the preload threads, beside what the same format gives
// to so many readers that keep one buffer each. Meanwhile this thread does what a window does every 5 ms, and
// the longest time that it had to wait is printed.
//
//     preload_bench [FORMAT...]      exr, dpx, jpg, png; all of them without one
#include "bench/processor_time.h"
#include "platform/system.h"
#include "player/base/parallel.h"
#include "player/formats/exr_format.h"
#include "player/media/frame_cache.h"
#include "player/media/preload.h"
#include "player/media/track_info.h"
#include "tests/scratch_folder.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstdio>
#include <memory>
#include <thread>
#include <vector>

namespace {

constexpr int width = 4096;
constexpr int height = 2160;
constexpr int frames = 60;

double milliseconds_since(std::int64_t start)
{
    return static_cast<double>(platform::clock_ns() - start) / 1e6;
}

// Slopes, edges and grain, as rendered and filmed frames have them.
img::image_fp picture()
{
    img::image_fp made = img::construct_image_fp(width, height, false);
    unsigned noise = 1;
    std::size_t at = 0;
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++, at++)
            for (int c = 0; c < 3; c++) {
                noise = noise * 1664525 + 1013904223;
                const float slope = 0.5f + 0.4f * std::sin(static_cast<float>(x * (c + 1)) / 900) *
                                               std::cos(static_cast<float>(y) / 700);
                const float edge = (x / 300 + y / 200) % 5 == c ? 0.15f : 0;
                const float grain = static_cast<float>(noise >> 24) / 255 * 0.02f;
                made.planes[c][at] = std::clamp(slope - edge + grain, 0.0f, 1.0f);
            }
    return made;
}

struct speed {
    double rate = 0;
    double work = 1e9; // ms of processors for each frame
    void keep_best(const speed& other)
    {
        rate = std::max(rate, other.rate);
        work = std::min(work, other.work);
    }
};

speed format_speed(const std::string& file, int readers)
{
    const double work = processor_milliseconds(RUSAGE_SELF);
    std::atomic<int> read{0};
    const std::int64_t start = platform::clock_ns();
    std::vector<std::thread> threads;
    for (int i = 0; i < readers; i++)
        threads.emplace_back([&] {
            img::image buffer;
            while (read++ < frames)
                img::load_image(buffer, file);
        });
    for (std::thread& thread : threads)
        thread.join();
    return {1000 * frames / milliseconds_since(start), (processor_milliseconds(RUSAGE_SELF) - work) / frames};
}

struct waiting {
    double longest_call = 0; // ms that the cache kept this thread
    double longest_late = 0; // ms that this thread woke up too late
};

speed preload_speed(const track_info& layer, waiting& result)
{
    const double work = processor_milliseconds(RUSAGE_SELF);
    const std::int64_t start = platform::clock_ns();
    layer.request_preload(false, 0, frames, true);
    int cached = 0;
    while (cached < frames && milliseconds_since(start) < 60000) {
        std::int64_t now = platform::clock_ns();
        platform::sleep_ms(5);
        result.longest_late = std::max(result.longest_late, milliseconds_since(now) - 5);
        now = platform::clock_ns();
        cached = 0;
        for (int i = 0; i < frames; i++)
            cached += is_frame_cached(layer.frame_cache_key(i, cache_resolution_type::full, layer.tf));
        trim_frame_cache_idle();
        result.longest_call = std::max(result.longest_call, milliseconds_since(now));
    }
    return {1000 * cached / milliseconds_since(start), (processor_milliseconds(RUSAGE_SELF) - work) / cached};
}

// Virtual machines give memory that nobody uses back to their host, and getting it again takes them longer
// than decoding a frame. So take it beforehand.
void warm_memory_up(std::size_t bytes)
{
    std::vector<img::byte_plane> planes;
    for (std::size_t step = 64 << 20, taken = 0; taken < bytes; taken += step)
        img::fill_plane(planes.emplace_back(step), 1);
}

std::size_t bytes_of_frame(const std::string& file)
{
    img::image frame;
    img::load_image(frame, file);
    std::size_t bytes = 0;
    for (const auto& plane : frame.planes)
        bytes += plane.size();
    return bytes;
}

void measure(const std::string& extension, const img::image_fp& pixels)
{
    const scratch_folder scratch;
    const std::string file = scratch / ("frame." + extension);
    img::save_image_fp(pixels, file, {}, {});
    track_info layer;
    layer.source_type = ti_source_type::sequence;
    layer.path = scratch.path() + "/";
    layer.frames = frames;
    for (int i = 0; i < frames; i++) {
        layer.names.edit().push_back(std::to_string(i) + "." + extension);
        std::filesystem::create_hard_link(file, scratch / layer.names->back());
    }

    // In turns, and the best of each: other programs run meanwhile.
    speed alone, ahead;
    waiting waited;
    for (int round = 0; round < 3; round++) {
        alone.keep_best(format_speed(file, preload_thread_count()));
        warm_memory_up((frames + 10) * bytes_of_frame(file));
        ahead.keep_best(preload_speed(layer, waited));
        flush_frame_cache();
        platform::sleep_ms(500);
    }
    std::printf("%-5s %8.1f %8.1f %6.2f %9.1f %8.1f %6.2f %11.1f %8.1f\n", extension.c_str(), alone.rate,
                ahead.rate, ahead.rate / alone.rate, alone.work, ahead.work, alone.work / ahead.work,
                waited.longest_call, waited.longest_late);
    std::fflush(stdout);
}

} // namespace

int main(int argc, char** argv)
{
    const std::unique_ptr<TUtils::ThreadManager> manager(TUtils::createThreadManager());
    global_thread_manager = manager.get();
    img::exr_set_thread_count(TUtils::getNumThreads());

    const img::image_fp pixels = picture();
    std::printf(
        "%d x %d: frames a second, ms of processors for each, ms that a window waits or wakes too late\n",
        width, height);
    std::printf("%-5s %8s %8s %6s %9s %8s %6s %11s %8s\n", "", "readers", "preload", "ratio", "readers",
                "preload", "ratio", "waits", "late");
    for (const std::string extension : {"exr", "dpx", "jpg", "png"})
        if (argc == 1 || std::find(argv + 1, argv + argc, extension) != argv + argc)
            measure(extension, pixels);
    stop_preload_threads();
    global_thread_manager = nullptr;
}
