#include "player/document/state.h"
#include "player/media/frame_cache.h"
#include "tests/scratch_folder.h"

#include <benchmark/benchmark.h>

#include <cstdio>

// Long renders open on the interface thread: a folder of 100,000 frames has to be there before anybody
// notices.

namespace {

// The first frame is read when a sequence opens; nobody looks into the others.
struct long_render {
    scratch_folder scratch;
    explicit long_render(const char* pattern)
    {
        char name[64];
        for (int i = 0; i < 100'000; i++) {
            std::snprintf(name, sizeof name, pattern, i);
            if (i == 0)
                img::save_image(img::construct_image("BGR", 8, 1920, 1080), scratch / name);
            else
                scratch.write(name);
        }
    }
};

template <class Open>
void measure(benchmark::State& run, Open open)
{
    for (auto _ : run) {
        jiv::state document;
        document.automatic_preload_ = false;
        if (!open(document)) run.SkipWithError("nothing opened");
        run.PauseTiming();
        flush_frame_cache();
        run.ResumeTiming();
    }
}

void padded_frame(benchmark::State& run)
{
    const long_render render("beauty_v012.%06d.png");
    measure(run, [&](jiv::state& document) {
        return document.open_file_as_layer(render.scratch / "beauty_v012.050000.png", false, false, false);
    });
}
BENCHMARK(padded_frame)->Unit(benchmark::kMillisecond);

void plain_frame(benchmark::State& run)
{
    const long_render render("beauty_v012.%d.png");
    measure(run, [&](jiv::state& document) {
        return document.open_file_as_layer(render.scratch / "beauty_v012.50000.png", false, false, false);
    });
}
BENCHMARK(plain_frame)->Unit(benchmark::kMillisecond);

void folder(benchmark::State& run)
{
    const long_render render("beauty_v012.%d.png");
    measure(run, [&](jiv::state& document) {
        return document.open_file_as_layer(render.scratch.path(), false, false, false);
    });
}
BENCHMARK(folder)->Unit(benchmark::kMillisecond);

void rescan(benchmark::State& run)
{
    const long_render render("beauty_v012.%06d.png");
    jiv::state document;
    document.automatic_preload_ = false;
    document.open_file_as_layer(render.scratch / "beauty_v012.050000.png", false, false, false);
    for (auto _ : run)
        document.rescan_sequence_layer(0);
}
BENCHMARK(rescan)->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
