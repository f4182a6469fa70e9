// Reads the same 4096 x 2160 files as OpenImageIO, which has eight threads too: one frame after the other, as
// somebody does who steps through a sequence, and several frames side by side, as the player's four preload
// threads do while it plays.
//
//     formats_vs_bench [FORMAT...]      jpg, png, ...; all of them without one
#include "player/base/parallel.h"
#include "player/formats/exr_format.h"
#include "tests/scratch_folder.h"

#include <OpenImageIO/imageio.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <functional>
#include <memory>
#include <thread>
#include <vector>

namespace {

constexpr int width = 4096;
constexpr int height = 2160;
constexpr int threads = 8;

struct kind {
    const char* extension;
    OIIO::TypeDesc type;
    const char* attribute = nullptr; // of the file written, with its value
    const char* value = nullptr;
    int bits = 0; // where the type has more
    int tile = 0; // width and height; 0 for scan lines
};

const kind kinds[] = {
    {"exr", OIIO::TypeDesc::HALF, "Compression", "zip"},
    {"exr", OIIO::TypeDesc::HALF, "Compression", "zip", 0, 64},
    {"dpx", OIIO::TypeDesc::UINT16, nullptr, nullptr, 10},
    {"jpg", OIIO::TypeDesc::UINT8, "Compression", "jpeg:90"},
    {"png", OIIO::TypeDesc::UINT8},
    {"tif", OIIO::TypeDesc::UINT8, "Compression", "lzw"},
};

// Slopes, edges and grain, as rendered and filmed frames have them.
std::vector<float> picture()
{
    std::vector<float> pixels(std::size_t{3} * width * height);
    unsigned noise = 1;
    float* to = pixels.data();
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++)
            for (int c = 0; c < 3; c++) {
                noise = noise * 1664525 + 1013904223;
                const float slope = 0.5f + 0.4f * std::sin(static_cast<float>(x * (c + 1)) / 900) *
                                               std::cos(static_cast<float>(y) / 700);
                const float edge = (x / 300 + y / 200) % 5 == c ? 0.15f : 0;
                const float grain = static_cast<float>(noise >> 24) / 255 * 0.02f;
                *to++ = std::clamp(slope - edge + grain, 0.0f, 1.0f);
            }
    return pixels;
}

// Frames a second that so many readers get together.
double measure(int count, const std::function<void(int reader)>& read_frame)
{
    using clock = std::chrono::steady_clock;
    std::atomic<int> frames{0};
    const auto start = clock::now();
    std::vector<std::thread> readers;
    for (int i = 0; i < count; i++)
        readers.emplace_back([&, i] {
            do {
                read_frame(i);
                frames++;
            } while (clock::now() - start < std::chrono::milliseconds(1000));
        });
    for (std::thread& reader : readers)
        reader.join();
    return frames / std::chrono::duration<double>(clock::now() - start).count();
}

void compare(const kind& k, const std::vector<float>& pixels, const scratch_folder& scratch)
{
    const std::string file = scratch / ("frame." + std::string(k.extension));
    OIIO::ImageSpec spec(width, height, 3, k.type);
    if (k.bits) spec.attribute("oiio:BitsPerSample", k.bits);
    spec.tile_width = spec.tile_height = k.tile;
    if (k.attribute) spec.attribute(k.attribute, k.value);
    const auto out = OIIO::ImageOutput::create(file);
    if (!out || !out->open(file, spec) || !out->write_image(OIIO::TypeDesc::FLOAT, pixels.data()) ||
        !out->close()) {
        std::printf("%s can't be written\n", k.extension);
        return;
    }

    std::vector<img::image> frames(threads);
    std::vector<std::vector<unsigned char>> buffers(threads);
    const auto ours = [&](int thread) { img::load_image(frames[thread], file); };
    const auto theirs = [&](int thread) {
        auto& buffer = buffers[thread];
        const auto in = OIIO::ImageInput::open(file);
        const OIIO::ImageSpec& found = in->spec();
        buffer.resize(found.image_bytes(true));
        in->read_image(0, 0, 0, found.nchannels, found.format, buffer.data());
    };
    for (const int readers : {1, 4, threads}) {
        // In turns, and the best of each: other programs run meanwhile.
        double best[2] = {};
        for (int round = 0; round < 3; round++) {
            best[0] = std::max(best[0], measure(readers, ours));
            best[1] = std::max(best[1], measure(readers, theirs));
        }
        std::printf("%-5s %7d %8.1f %12.1f %8.2f%s\n", k.extension, readers, best[0], best[1],
                    best[0] / best[1], k.tile ? "  tiles" : "");
        std::fflush(stdout);
    }
}

} // namespace

int main(int argc, char** argv)
{
    const std::unique_ptr<TUtils::ThreadManager> manager(TUtils::createThreadManager());
    global_thread_manager = manager.get();
    img::exr_set_thread_count(threads);
    OIIO::attribute("threads", threads);

    const scratch_folder scratch;
    const std::vector<float> pixels = picture();
    std::printf("frames a second, %d x %d, %d threads\n%-5s %7s %8s %12s %8s\n", width, height, threads, "",
                "readers", "player", "OpenImageIO", "ratio");
    for (const kind& k : kinds)
        if (argc == 1 || std::find(argv + 1, argv + argc, std::string(k.extension)) != argv + argc)
            compare(k, pixels, scratch);
    global_thread_manager = nullptr;
}
