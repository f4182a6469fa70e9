#include "player/base/parallel.h"
#include "player/image/text_drawing.h"
#include "player/views/composition_testing.h"
#include "player/views/preview_picture.h"
#include "player/views/render_frame.h"

#include <benchmark/benchmark.h>

// A frame of the preview, from the layers' pictures to the bytes of the window. The time that counts on a busy
// machine is the processor's, summed over all threads.

namespace {

struct format {
    int width, height;
};
constexpr format formats[] = {{1920, 1080}, {3840, 2160}};

jiv::state composition(format size, int layers, bool with_alpha)
{
    jiv::state document;
    const auto soft = [&](int x, int y) {
        const auto level = static_cast<std::uint8_t>((x + y) * 200 / (size.width + size.height));
        return views::bgra{level, static_cast<std::uint8_t>(level / 2), level, 220};
    };
    for (int i = 0; i < layers; ++i)
        document.tracks_.push_back(views::picture_layer(size.width, size.height, soft, with_alpha));
    return document;
}

void paint(benchmark::State& run, jiv::state& document, format window_size, bool changes)
{
    img::image window = img::construct_image("BGRA", 8, window_size.width, window_size.height);
    views::preview_picture picture;
    picture.draw(document, {window.width, window.height, false, {}}, window); // makes the layers' pictures
    for (auto _ : run) {
        if (changes) document.tracks_.back().image_fp_serial++; // as playback does
        picture.draw(document, {window.width, window.height, false, {}}, window);
    }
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
    const format size = formats[run.range(0)];
    jiv::state document = composition(size, static_cast<int>(run.range(1)), true);
    paint(run, document, size, true);
}
BENCHMARK(layers_with_alpha)->Apply(arguments);

void layers_without_alpha(benchmark::State& run)
{
    const format size = formats[run.range(0)];
    jiv::state document = composition(size, static_cast<int>(run.range(1)), false);
    paint(run, document, size, true);
}
BENCHMARK(layers_without_alpha)->Apply(arguments);

void fitted_into_a_window(benchmark::State& run)
{
    const format size = formats[run.range(0)];
    jiv::state document = composition(size, static_cast<int>(run.range(1)), true);
    document.set_zoom(1600.0 / size.width);
    paint(run, document, {1600, 900}, true);
}
BENCHMARK(fitted_into_a_window)->Apply(arguments);

void nothing_has_changed(benchmark::State& run)
{
    const format size = formats[run.range(0)];
    jiv::state document = composition(size, static_cast<int>(run.range(1)), true);
    paint(run, document, size, false);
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
