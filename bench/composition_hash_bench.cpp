#include "player/document/state.h"

#include <benchmark/benchmark.h>

// The autosave asks on the interface thread whether there is something to save.

namespace {

void painted_frames(benchmark::State& run)
{
    jiv::state document;
    track_info layer;
    layer.source_type = ti_source_type::brush_sequence;
    constexpr int frames = 50;
    img::image painted = img::construct_image("BGRA", 8, 1920, 1080);
    img::fill_image(painted, 1, 2, 3, 4);
    for (int i = 0; i < frames; i++)
        layer.brush_frames[i] = painted;
    document.tracks_.push_back(layer);
    for (auto _ : run)
        benchmark::DoNotOptimize(document.composition_hash());
    run.SetBytesProcessed(run.iterations() * frames * 1920 * 1080 * 4);
}
BENCHMARK(painted_frames)->Unit(benchmark::kMillisecond);

void long_sequences(benchmark::State& run)
{
    jiv::state document;
    track_info layer;
    layer.source_type = ti_source_type::sequence;
    for (int i = 0; i < 100000; i++)
        layer.names.edit().push_back("beauty_v012." + std::to_string(100000 + i) + ".exr");
    document.tracks_.assign(10, layer);
    for (auto _ : run)
        benchmark::DoNotOptimize(document.composition_hash());
}
BENCHMARK(long_sequences)->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
