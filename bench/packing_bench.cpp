// Saving a painted 4K picture inside a composition, beside pigz doing the same with as many threads.

#include "player/base/packer.h"
#include "player/base/parallel.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <memory>

namespace {

// Soft shapes with a little noise: packs to about half, like a photograph's planes.
std::vector<unsigned char> picture()
{
    constexpr int width = 3840;
    std::vector<unsigned char> pixels(std::size_t{4} * width * 2160);
    unsigned noise = 1;
    for (std::size_t i = 0; i < pixels.size(); ++i) {
        noise = noise * 1'664'525u + 1'013'904'223u;
        const double x = static_cast<double>(i % width), y = static_cast<double>(i / width);
        pixels[i] =
            static_cast<unsigned char>(120 + 90 * std::sin(x / 190) * std::cos(y / 250) + (noise >> 30));
    }
    return pixels;
}

void pack(benchmark::State& state)
{
    const std::unique_ptr<TUtils::ThreadManager> manager(TUtils::createThreadManager());
    global_thread_manager = manager.get();
    const auto pixels = picture();
    std::size_t size = 0;
    for (auto _ : state) {
        io::memory_writer file;
        io::packer packer(file);
        packer.write(pixels.data(), static_cast<std::int64_t>(pixels.size()));
        packer.flush();
        size = file.bytes().size();
    }
    state.counters["packed MB"] = static_cast<double>(size) / 1e6;
    global_thread_manager = nullptr;
}
BENCHMARK(pack)->UseRealTime()->Unit(benchmark::kMillisecond);

void pigz(benchmark::State& state)
{
    const std::string path = std::filesystem::temp_directory_path() / "packing_bench.raw";
    const auto pixels = picture();
    io::file file(path, "wb");
    file.write(pixels.data(), static_cast<std::int64_t>(pixels.size()));
    file.close();
    for (auto _ : state)
        if (std::system(("pigz -z -c " + path + " > " + path + ".zz").c_str()) != 0)
            state.SkipWithError("no pigz");
    if (std::filesystem::exists(path + ".zz"))
        state.counters["packed MB"] = static_cast<double>(std::filesystem::file_size(path + ".zz")) / 1e6;
    std::filesystem::remove(path);
    std::filesystem::remove(path + ".zz");
}
BENCHMARK(pigz)->UseRealTime()->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
