// How many frames a second the player's own movies give and take, with all threads, from the page cache.
// Reading is one frame after the other, as somebody does who steps through a movie; four readers are the
// player's four preload threads while it plays.
#include "player/base/parallel.h"
#include "player/formats/qivf.h"
#include "tests/scratch_folder.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <memory>

namespace {

constexpr int batch = 25;

img::qivf_header header_of(const benchmark::State& state)
{
    img::qivf_header header;
    header.width = static_cast<std::uint32_t>(state.range(0));
    header.height = static_cast<std::uint32_t>(state.range(1));
    header.tile_width = 480;
    header.tile_height = 288;
    header.rate_num = 2400;
    header.rate_den = 100;
    return header;
}

// Slopes and edges with a little grain.
img::qivf_frame drawn_frame(const img::qivf_header& header)
{
    img::qivf_frame frame;
    frame.width = static_cast<int>(header.width);
    frame.height = static_cast<int>(header.height);
    unsigned noise = 1;
    for (int c = 0; c < 3; c++) {
        img::byte_plane& plane = frame.planes[c];
        plane.resize(std::size_t{header.width} * header.height);
        std::uint8_t* to = plane.data();
        for (int y = 0; y < frame.height; y++)
            for (int x = 0; x < frame.width; x++) {
                noise = noise * 1664525 + 1013904223;
                const double slope = 110 + 90 * std::sin(x * (c + 1) / 900.0) * std::cos(y / 700.0);
                *to++ = static_cast<std::uint8_t>(slope + ((x / 300 + y / 200) % 5 == c ? 40 : 0) +
                                                  (noise >> 29));
            }
    }
    return frame;
}

int write_batch(const std::string& path, const img::qivf_header& header, const img::qivf_frame& frame)
{
    int result = 0;
    const auto writer = img::qivf_create(path, header, {}, result);
    if (result) return result;
    const std::vector<img::qivf_write_item> items(batch, {&frame, {}});
    img::qivf_write_frames(*writer, items);
    return img::qivf_finish(*writer);
}

void write_movie(benchmark::State& state)
{
    const scratch_folder scratch;
    const img::qivf_header header = header_of(state);
    const img::qivf_frame frame = drawn_frame(header);
    for (auto _ : state)
        if (write_batch(scratch / "x.qivf", header, frame)) state.SkipWithError("not written");
    state.counters["frames"] =
        benchmark::Counter(static_cast<double>(state.iterations() * batch), benchmark::Counter::kIsRate);
}

std::shared_ptr<const img::qivf_load_context> shared_movie;

void read_movie(benchmark::State& state)
{
    static std::unique_ptr<scratch_folder> scratch;
    if (state.thread_index() == 0) {
        scratch = std::make_unique<scratch_folder>();
        const img::qivf_header header = header_of(state);
        int result = write_batch(*scratch / "x.qivf", header, drawn_frame(header));
        shared_movie = img::qivf_open(*scratch / "x.qivf", result);
    }
    img::qivf_frame frame;
    int number = state.thread_index();
    for (auto _ : state) {
        if (img::qivf_read_frame(*shared_movie, number, frame)) state.SkipWithError("not read");
        number = (number + state.threads()) % batch;
    }
    state.counters["frames"] =
        benchmark::Counter(static_cast<double>(state.iterations()), benchmark::Counter::kIsRate);
    if (state.thread_index() == 0) scratch.reset();
}

BENCHMARK(write_movie)
    ->Args({1920, 1080})
    ->Args({4096, 2160})
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime();
BENCHMARK(read_movie)
    ->Args({1920, 1080})
    ->Args({4096, 2160})
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime()
    ->Threads(1)
    ->Threads(4);

} // namespace

int main(int argc, char** argv)
{
    const std::unique_ptr<TUtils::ThreadManager> manager(TUtils::createThreadManager());
    global_thread_manager = manager.get();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    global_thread_manager = nullptr;
}
