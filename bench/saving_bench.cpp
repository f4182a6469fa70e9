// Frames of a layer a second that are saved, beside what ffmpeg and eight oiiotool at once make of the same
// files in the same run. The sources are 1920 x 1080 half ZIP EXR frames.
//
//     saving_bench [FRAMES]
#include "bench/processor_time.h"
#include "platform/system.h"
#include "player/base/parallel.h"
#include "player/document/state.h"
#include "player/export/saves.h"
#include "player/formats/exr_format.h"
#include "player/media/frame_cache.h"
#include "player/media/preload.h"
#include "tests/scratch_folder.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>

namespace {

int frames = 48;

// Slopes, edges and grain, as rendered and filmed frames have them.
void make_frame(const std::string& path, int number)
{
    img::image_fp frame = img::construct_image_fp(1920, 1080, false);
    auto noise = static_cast<unsigned>(number) + 1;
    for (std::size_t i = 0; i < frame.pixel_count(); i++) {
        const auto x = static_cast<int>(i % 1920) + 8 * number, y = static_cast<int>(i / 1920);
        for (int c = 0; c < 3; c++) {
            noise = noise * 1664525 + 1013904223;
            const float slope = 0.3f + 0.25f * std::sin(static_cast<float>(x * (c + 1)) / 900) *
                                           std::cos(static_cast<float>(y) / 700);
            const float edge = (x / 300 + y / 200) % 5 == c ? 0.15f : 0;
            frame.planes[c][i] = slope - edge + static_cast<float>(noise >> 24) / 255 * 0.02f;
        }
    }
    img::save_image_fp(frame, path, {}, {.compression = 3});
}

struct speed {
    double rate = 0; // frames a second
    double work = 0; // ms of processors for each frame: it tells more while other programs run
};

template <class Save>
speed measure(int whose, Save save)
{
    flush_frame_cache();
    const double work = processor_milliseconds(whose);
    const std::int64_t start = platform::clock_ns();
    if (!save()) return {};
    return {frames * 1e9 / static_cast<double>(platform::clock_ns() - start),
            (processor_milliseconds(whose) - work) / frames};
}

bool run(const std::string& command)
{
    return std::system(command.c_str()) == 0;
}

struct kind {
    const char* extension;
    const char* ffmpeg;   // how it writes the same
    const char* oiiotool; // null: it writes no movies
    double wanted;        // times the better of the two
};
const kind kinds[] = {
    {"png", "-pix_fmt rgb24", "-d uint8", 2},
    {"jpg", "-pix_fmt yuvj444p -q:v 3", "-d uint8 --compression jpeg:90", 3},
    {"exr", "-compression zip16 -format half", "-d half --compression zip", 2},
    {"mp4", "-c:v libx264 -crf 18 -g 12 -bf 3 -pix_fmt yuv420p", nullptr, 1.5},
};

} // namespace

int main(int argc, char** argv)
{
    if (argc > 1) frames = std::max(std::atoi(argv[1]), 1);
    const std::unique_ptr<TUtils::ThreadManager> threads(TUtils::createThreadManager());
    global_thread_manager = threads.get();
    img::exr_set_thread_count(TUtils::getNumThreads());
    const scratch_folder folder;
    char name[32];
    for (int i = 0; i < frames; i++) {
        std::snprintf(name, sizeof name, "in.%04d.exr", i);
        make_frame(folder / name, i);
    }
    jiv::state& document = jiv::document();
    document.automatic_preload_ = false;
    if (!document.open_file_as_layer(folder / "in.0000.exr", false, false, false)) return 1;

    for (const kind& to : kinds) {
        const std::string extension = std::string(".") + to.extension;
        const std::string number = to.oiiotool ? ".%04d" : "";
        const speed ffmpeg = measure(RUSAGE_CHILDREN, [&] {
            return run("ffmpeg -v error -y -apply_trc iec61966_2_1 -r 25 -i " + (folder / "in.%04d.exr") +
                       " " + to.ffmpeg + " " + (folder / ("ffmpeg" + number + extension)));
        });
        speed oiiotool;
        if (to.oiiotool)
            oiiotool = measure(RUSAGE_CHILDREN, [&] {
                return run("seq -f %04g 0 " + std::to_string(frames - 1) +
                           " | xargs -P 8 -I{} oiiotool --threads 1 " + (folder / "in.{}.exr") + " " +
                           to.oiiotool + " -o " + (folder / ("tool.{}" + extension)));
            });
        save_target target{.path = folder / ("own.0000" + extension)};
        if (!to.oiiotool) {
            target.what = save_target::kind::movie;
            target.movie = {.kind = movie_kind::ffmpeg, .container = to.extension};
        }
        const speed own = measure(RUSAGE_SELF, [&] {
            return make_layer_save(document, *document.selected_layer(), target)->run();
        });

        std::printf("%s:", to.extension);
        const auto print = [](const char* what, const speed& s) {
            if (s.rate > 0)
                std::printf("  %s %.1f frames a second, %.0f ms of work each;", what, s.rate, s.work);
        };
        print("ffmpeg", ffmpeg);
        print("oiiotool", oiiotool);
        print("player", own);
        std::printf("  %.1f times, %.1f wanted", own.rate / std::max(ffmpeg.rate, oiiotool.rate), to.wanted);
        const auto size = [&](const std::string& name) {
            return static_cast<double>(std::filesystem::file_size(folder / (name + ".0000" + extension)));
        };
        if (to.oiiotool) std::printf("; %.2f times the size of oiiotool's", size("own") / size("tool"));
        std::printf("\n");
        std::fflush(stdout);
    }
    stop_preload_threads();
    global_thread_manager = nullptr;
    return 0;
}
