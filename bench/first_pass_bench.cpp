// Plays a sequence that nobody has read yet, at 25 frames a second, and tells what the interface thread does
// meanwhile: how many frames it finds in memory, and for how long a frame keeps it busy. A frame that isn't
// in memory when it has its turn is late. Without a path, 1080p EXR files are made for it.
//
//     first_pass_bench [PATH or FRAMES [MEGABYTES OF MEMORY]]

#include "platform/system.h"
#include "player/base/memory_load.h"
#include "player/base/parallel.h"
#include "player/base/paths.h"
#include "player/document/state.h"
#include "player/media/frame_cache.h"
#include "player/media/preload.h"
#include "tests/scratch_folder.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>

namespace {

constexpr int width = 1920;
constexpr int height = 1080;

// Soft shapes with grain, as renders have them.
void write_frames(const scratch_folder& scratch, int frames)
{
    img::image_fp picture = img::construct_image_fp(width, height, false);
    for (std::size_t k = 0; k < 3; k++)
        for (int i = 0; i < width * height; i++) {
            const double shape = std::sin(i % width * 0.004 + double(k)) * std::cos(i / width * 0.006) + 1;
            picture.planes[k][i] = static_cast<float>(shape * 0.4 + std::rand() % 256 * 0.0005);
        }
    img::save_image_fp(picture, scratch / "frame.exr");
    for (int i = 0; i < frames; i++) {
        char name[32];
        std::snprintf(name, sizeof name, "f.%04d.exr", i);
        std::filesystem::copy(scratch / "frame.exr", scratch / name);
    }
}

// A machine of another size that only this program uses.
std::uint64_t machine_bytes = 0;
platform::memory_state small_machine()
{
    std::uint64_t pages = 0;
    std::ifstream("/proc/self/statm").ignore(64, ' ') >> pages;
    return {machine_bytes, machine_bytes - std::min(machine_bytes, pages * 4096)};
}

double ms_since(std::int64_t begin)
{
    return static_cast<double>(platform::clock_ns() - begin) / 1e6;
}

} // namespace

int main(int count, char** arguments)
{
    int frames = count > 1 ? std::atoi(arguments[1]) : 250;
    const bool given = count > 1 && frames < 1;
    machine_bytes = count > 2 ? std::strtoull(arguments[2], nullptr, 10) << 20 : 0;
    if (machine_bytes) measure_memory_with(small_machine);
    const std::unique_ptr<TUtils::ThreadManager> threads(TUtils::createThreadManager());
    global_thread_manager = threads.get();
    const scratch_folder scratch;
    if (!given) write_frames(scratch, frames);
    const std::string path = given ? full_path(arguments[1]) : scratch / "f.0000.exr";

    jiv::state document;
    std::int64_t begin = platform::clock_ns();
    if (!document.open_file_as_layer(path, false, false, false)) {
        std::fprintf(stderr, "%s can't be opened\n", path.c_str());
        return 1;
    }
    frames = document.timeline_length();
    std::printf("%d frames of %.1f MB, opened in %.0f ms; %d%% of the memory in use\n", frames,
                static_cast<double>(std::filesystem::file_size(document.layer_at(0).source_file())) / 1e6,
                ms_since(begin), memory_load_percent());
    flush_frame_cache(); // as after a composition was read
    begin = platform::clock_ns();
    document.toggle_play_forward();
    std::printf("play began in %.1f ms\n", ms_since(begin));

    track_info& layer = document.layer_at(0);
    int in_memory = 0;
    int late = 0;
    std::vector<double> busy;
    begin = platform::clock_ns();
    std::int64_t last = begin;
    for (int shown = 0; shown < 2 * frames;) {
        const std::int64_t now = platform::clock_ns();
        const int frame = static_cast<int>(document.time());
        document.advance_playback(static_cast<double>(now - std::exchange(last, now)) / 1e9, false);
        const int next = static_cast<int>(document.time());
        if (next != frame) {
            const bool found = is_frame_cached(layer.frame_cache_key(next, {}, layer.tf));
            in_memory += found;
            composition_context at = document.context();
            at.from_memory = true; // as the window does, which shows a missing frame when it arrives
            layer.frame_image_fp_at(at);
            busy.push_back(ms_since(now));
            late += !found || busy.back() > 40;
            if (++shown % frames == 0) {
                std::ranges::sort(busy);
                std::printf("pass %d: %.1f fps, %d of %d frames in memory, %d late; busy for %.1f ms in the "
                            "middle, %.1f ms at most\n",
                            shown / frames, frames * 1e3 / ms_since(begin), in_memory, frames, late,
                            busy[busy.size() / 2], busy.back());
                in_memory = late = 0;
                busy.clear();
                begin = platform::clock_ns();
            }
        }
        platform::sleep_ms(1);
    }
    stop_preload_threads();
    global_thread_manager = nullptr;
}
