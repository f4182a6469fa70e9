#include "player/base/parallel.h"
#include "player/image/tables.h"
#include "player/image/text_drawing.h"
#include "player/media/frame_cache.h"
#include "player/views/composition_testing.h"
#include "player/views/preview_picture.h"

#include <benchmark/benchmark.h>

// What the preview does for every frame of playback once the frames are in memory, from there to the bytes of
// the window. The time that counts on a busy machine is the processor's, summed over all threads.

namespace {

struct format {
    int width, height;
};
constexpr format formats[] = {{1920, 1080}, {3840, 2160}};
constexpr int frames = 3;

// A sequence of which all frames are in the cache, as they come from OpenEXR files.
track_info sequence(format size, int number, bool with_alpha)
{
    img::image frame = img::construct_image(with_alpha ? "BGRA" : "BGR", 16, size.width, size.height);
    frame.attributes[0] = size.width / 2;
    frame.attributes[1] = size.height / 2;
    for (int k = 0; k < (with_alpha ? 4 : 3); ++k) {
        auto* const halves = reinterpret_cast<std::uint16_t*>(frame.planes[k].data());
        for (std::size_t i = 0; i < frame.pixel_count(); ++i)
            halves[i] = img::float_table_index(static_cast<float>(i % 3571) / 3571 * (k == 3 ? 1.0f : 0.7f));
    }
    track_info layer;
    layer.source_type = ti_source_type::sequence;
    layer.visible = true;
    layer.width = size.width;
    layer.height = size.height;
    layer.frames = frames;
    layer.path = "/in/memory" + std::to_string(number) + "/";
    for (int i = 0; i < frames; ++i) {
        layer.names.edit().push_back(std::to_string(i) + ".exr");
        frame.source_path = layer.path + layer.names->back();
        const auto cached = std::make_shared<const img::image>(frame);
        const cache_key key = layer.frame_cache_key(i, cache_resolution_type::full, layer.tf);
        store_cached_frame(key, cached);
        touch_cached_frame(key, cached);
    }
    return layer;
}

void play(benchmark::State& run, bool with_alpha, format window_size, double zoom, bool stands_still = false)
{
    jiv::state document;
    for (int i = 0; i < run.range(1); ++i)
        document.tracks_.push_back(sequence(formats[run.range(0)], i, with_alpha));
    document.set_zoom(zoom);
    img::image window = img::construct_image("BGRA", 8, window_size.width, window_size.height);
    views::preview_picture picture;
    int frame = 0;
    const auto paint = [&] {
        document.set_time(frame);
        if (!stands_still) frame = (frame + 1) % frames;
        picture.draw(document, {window.width, window.height, false, {}}, window);
    };
    paint();
    for (auto _ : run)
        paint();
    flush_frame_cache();
}

void arguments(benchmark::internal::Benchmark* bench)
{
    bench->ArgNames({"4K", "layers"})->Unit(benchmark::kMillisecond)->UseRealTime()->MeasureProcessCPUTime();
    for (const int format : {0, 1})
        for (const int layers : {1, 2, 3})
            bench->Args({format, layers});
}

void layers_with_alpha(benchmark::State& run)
{
    play(run, true, formats[run.range(0)], 1);
}
BENCHMARK(layers_with_alpha)->Apply(arguments);

void layers_without_alpha(benchmark::State& run)
{
    play(run, false, formats[run.range(0)], 1);
}
BENCHMARK(layers_without_alpha)->Apply(arguments);

void fitted_into_a_window(benchmark::State& run)
{
    play(run, true, {1600, 900}, 1600.0 / formats[run.range(0)].width);
}
BENCHMARK(fitted_into_a_window)->Apply(arguments);

void nothing_has_changed(benchmark::State& run)
{
    play(run, true, formats[run.range(0)], 1, true);
}
BENCHMARK(nothing_has_changed)->Apply(arguments);

// What the info bar, the timeline and the rows of ten layers write at each repaint.
void texts_of_the_window(benchmark::State& run)
{
    views::need_fonts();
    img::image window = img::construct_image("BGRA", 8, 1920, 1080);
    for (auto _ : run)
        for (int i = 0; i < 40; ++i)
            img::draw_text(u"beauty_v012." + std::u16string(1, char16_t(u'0' + i)), 0, "default", window,
                           {300, 20 * i}, {255, 194, 197, 201}, 0, 0);
}
BENCHMARK(texts_of_the_window)->Unit(benchmark::kMillisecond);

} // namespace

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    global_thread_manager = TUtils::createThreadManager();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
