#include "player/base/parallel.h"
#include "player/media/frame_cache.h"
#include "player/media/track_info.h"
#include "tests/scratch_folder.h"

#include <benchmark/benchmark.h>

#include <memory>

// What a layer does for every frame of playback once its frames are in the cache: the float picture that the
// preview composites.

namespace {

track_info sequence_in_memory(const scratch_folder& scratch, int bits, int frames)
{
    img::image frame = img::construct_image("BGR", bits, 1920, 1080);
    for (auto& plane : frame.planes)
        for (std::size_t i = 0; i < plane.size(); i += 2)
            plane[i] = static_cast<std::uint8_t>(i >> 8);
    track_info layer;
    layer.source_type = ti_source_type::sequence;
    layer.path = scratch / "";
    layer.frames = frames;
    for (int i = 0; i < frames; i++) {
        layer.names.edit().push_back("f." + std::to_string(i) + (bits == 8 ? ".bmp" : ".exr"));
        frame.source_path = scratch / layer.names->back();
        const auto cached = std::make_shared<const img::image>(frame);
        const cache_key key = layer.frame_cache_key(i, cache_resolution_type::full, layer.tf);
        store_cached_frame(key, cached);
        touch_cached_frame(key, cached);
    }
    return layer;
}

void cached_frames(benchmark::State& state)
{
    const scratch_folder scratch;
    track_info layer = sequence_in_memory(scratch, static_cast<int>(state.range(0)), 24);
    if (state.range(1)) layer.set_exposure_rgb({0.5, 0.5, 0.5});
    int frame = 0;
    for (auto _ : state) {
        const img::image_fp* picture = layer.load_frame_fp(frame++ % layer.frames, {});
        if (!picture) state.SkipWithError("no picture");
    }
    state.counters["fps"] =
        benchmark::Counter(static_cast<double>(state.iterations()), benchmark::Counter::kIsRate);
    flush_frame_cache();
}
BENCHMARK(cached_frames)
    ->ArgNames({"bits", "graded"})
    ->ArgsProduct({{8, 16}, {0, 1}})
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

// At every start of playback, the frames of the work area that are in memory are kept for longer.
void keep_frames_ahead(benchmark::State& state)
{
    const scratch_folder scratch;
    track_info layer;
    layer.source_type = ti_source_type::sequence;
    layer.path = scratch / "";
    layer.frames = 10000;
    const auto pixel = img::construct_image("BGR", 8, 1, 1);
    for (int i = 0; i < layer.frames; i++) {
        layer.names.edit().push_back("shot_v012.0" + std::to_string(10000 + i) + ".exr");
        if (i % 3) continue;
        const cache_key key = layer.frame_cache_key(i, cache_resolution_type::full, layer.tf);
        const auto cached = std::make_shared<const img::image>(pixel);
        store_cached_frame(key, cached);
        touch_cached_frame(key, cached);
    }
    for (auto _ : state)
        for (int i = 0; i < layer.frames; i++)
            layer.touch_cached_frame(i, cache_resolution_type::full);
    flush_frame_cache();
}
BENCHMARK(keep_frames_ahead)->Unit(benchmark::kMillisecond);

} // namespace

int main(int argc, char** argv)
{
    const std::unique_ptr<TUtils::ThreadManager> manager(TUtils::createThreadManager());
    global_thread_manager = manager.get();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    global_thread_manager = nullptr;
}
