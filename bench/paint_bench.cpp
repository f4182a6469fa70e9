#include "player/base/parallel.h"
#include "player/movies/wave_context.h"
#include "player/views/composition_testing.h"
#include "player/views/preview_picture.h"
#include "player/views/timeline_area.h"
#include "player/views/track_area.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <memory>

// What the window paints below the preview, at every frame of playback: six rows, two of them with sound, in
// a window of 1920 x 1080. Together with the bars it has to stay under 2 ms.

namespace {

void timeline_and_rows(benchmark::State& state)
{
    views::need_fonts();
    jiv::state document;
    document.tm_n_ = document.tm_l_ = 250;
    for (int i = 0; i < 6; ++i) {
        track_info layer;
        layer.source_type = ti_source_type::sequence;
        layer.path = "/in/memory/" + std::to_string(i) + "/";
        layer.frames = 250;
        layer.fpcs = 2500;
        layer.visible = true;
        for (int n = 0; n < layer.frames; ++n)
            layer.names.edit().push_back("shot_v012." + std::to_string(1000 + n) + ".exr");
        if (i < 2)
            layer.audio_clip =
                make_wave_context(output_wave_format, std::vector<unsigned char>(48000 * 4 * 10, 33));
        layer.finish_reading();
        document.tracks_.push_back(std::move(layer));
    }
    document.select_layer(2);

    timeline_area timeline(document);
    track_area tracks(document);
    img::image window = img::construct_image("BGRA", 8, 1920, 1080);
    const ui::point middle{960, 1080 - 75 - 6 * 20};
    for (auto _ : state) {
        document.tm_t_ = static_cast<int>(document.tm_t_ + 1) % 250;
        if (state.range(0))
            for (track_info& layer : document.tracks_)
                layer.clear_frame_states();
        timeline.hit_test({500, 900}, middle, {1920, 1080});
        tracks.hit_test({500, 900}, middle, {1920, 1080});
        timeline.draw(window, middle);
        tracks.draw(window, middle);
    }
}
BENCHMARK(timeline_and_rows)->ArgName("frames_changed")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

// Somebody writes on a 4K frame with three layers below it, in a preview of this width. Between two pictures
// a busy window gets several of the pointer's moves.
void stroke(benchmark::State& state)
{
    views::need_fonts();
    jiv::state document;
    for (int i = 0; i < 3; ++i)
        document.insert_layer_at(0, views::cached_layer(views::plain_layer(4096, 2160, views::red)));
    document.add_brush_layer(4096, 2160, 250);
    if (state.range(1)) document.selected_layer()->set_exposure_rgb({0.5, 0.5, 0.5});
    document.set_brush_size(20);
    const int width = static_cast<int>(state.range(0)), height = width * 2160 / 4096;
    document.set_zoom(width / 4096.0);
    views::preview_picture preview;
    img::image window = img::construct_image("BGRA", 8, width, height);
    const std::unique_ptr<TUtils::ThreadManager> threads(TUtils::createThreadManager());
    global_thread_manager = threads.get();
    double turn = 0;
    for (auto _ : state) {
        for (int move = 0; move < 8; ++move, turn += 0.03)
            document.paint_brush_at(300 * std::cos(turn), 300 * std::sin(turn), false);
        preview.draw(document, {width, height}, window);
    }
    global_thread_manager = nullptr;
}
BENCHMARK(stroke)
    ->ArgNames({"width", "graded"})
    ->ArgsProduct({{1360, 4096}, {0, 1}})
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

} // namespace

BENCHMARK_MAIN();
