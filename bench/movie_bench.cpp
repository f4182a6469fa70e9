// Frames of a movie a second that reach the frame cache through the preload threads, beside those that the
// ffmpeg program decodes and converts in the same run. Backwards they are asked for as playing does.
//
//     movie_bench [FILE]      a movie of its own without one
#include "bench/processor_time.h"
#include "platform/system.h"
#include "player/base/parallel.h"
#include "player/media/frame_cache.h"
#include "player/media/preload.h"
#include "player/media/source_opening.h"
#include "player/media/track_info.h"
#include "tests/scratch_folder.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <string>
#include <utility>

namespace {

constexpr int frames = 250;

struct speed {
    double rate = 0;
    double work = 1e9; // ms of processors for each frame: it tells more while other programs run
};

template <class Read>
void measure(speed& best, int whose, Read read)
{
    const double work = processor_milliseconds(whose);
    const std::int64_t start = platform::clock_ns();
    if (!read()) return;
    best.rate = std::max(best.rate, frames * 1e9 / static_cast<double>(platform::clock_ns() - start));
    best.work = std::min(best.work, (processor_milliseconds(whose) - work) / frames);
}

bool read_with_ffmpeg(const std::string& movie)
{
    const std::string command = "ffmpeg -v error -i '" + movie + "' -map 0:v -frames:v " +
                                std::to_string(frames) + " -pix_fmt bgr24 -f null -";
    return std::system(command.c_str()) == 0;
}

bool read_with_player(const std::string& movie, bool backwards)
{
    track_info layer;
    if (!open_reader_source(layer, ti_source_type::ffmpeg, movie, 2500)) return false;
    if (backwards) {
        for (int end = frames, count = 8; end > 0; end -= count, count *= 2)
            layer.request_preload(false, std::max(end - count, 0), end, false);
    } else {
        layer.request_preload(false, 0, frames, false);
    }
    while (!is_preload_idle())
        platform::sleep_ms(1);
    int cached = 0;
    for (int i = 0; i < frames; i++)
        cached += layer.frame_state(i, cache_resolution_type::full) == frame_state_type::available;
    if (cached < frames) std::printf("only %d of %d frames are in memory\n", cached, frames);
    flush_frame_cache();
    return cached == frames;
}

} // namespace

int main(int argc, char** argv)
{
    const std::unique_ptr<TUtils::ThreadManager> threads(TUtils::createThreadManager());
    global_thread_manager = threads.get();
    set_preload_free_memory_percent(5);
    const scratch_folder scratch;
    const std::string movie = argc > 1 ? argv[1] : scratch / "movie.mp4";
    if (argc < 2 &&
        std::system(("ffmpeg -v error -f lavfi -i testsrc2=s=1920x1080:r=25:d=10 -vf "
                     "noise=alls=8:allf=t -c:v libx264 -preset veryfast -g 250 -pix_fmt yuv420p " +
                     movie)
                        .c_str()) != 0)
        return 1;
    speed reference, forwards, backwards;
    for (int run = 0; run < 3; run++) {
        measure(reference, RUSAGE_CHILDREN, [&] { return read_with_ffmpeg(movie); });
        measure(forwards, RUSAGE_SELF, [&] { return read_with_player(movie, false); });
        measure(backwards, RUSAGE_SELF, [&] { return read_with_player(movie, true); });
    }
    const auto print = [&](const char* what, const speed& s) {
        std::printf("%-10s %4.0f frames a second (%.2f), %5.1f ms of work each\n", what, s.rate,
                    s.rate / reference.rate, s.work);
    };
    print("ffmpeg", reference);
    print("forwards", forwards);
    print("backwards", backwards);
    stop_preload_threads();
    global_thread_manager = nullptr;
    return 0;
}
