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

// Each key press moves the layer, and Ctrl+Z wants to know later whether that came last.
void nudges(benchmark::State& run)
{
    jiv::state document;
    track_info film;
    film.source_type = ti_source_type::sequence;
    for (int i = 0; i < run.range(0); i++)
        film.names.edit().push_back("beauty_v012." + std::to_string(100000 + i) + ".exr");
    film.frames = static_cast<int>(run.range(0));
    film.tf.set_lookup_table(
        "film", img::make_lookup_table_3d(std::vector<std::uint16_t>(img::lookup_table::size_3d, 9), true));
    document.tracks_.assign(50, film);
    document.set_selection({3});
    for (auto _ : run)
        document.nudge_selected_layers({1, 0});
}
BENCHMARK(nudges)->ArgName("frames")->Arg(10000)->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
