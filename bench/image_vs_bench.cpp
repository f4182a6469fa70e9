// The player's image work beside OpenImageIO's, on the same pictures and with as many threads.
#include "player/base/parallel.h"
#include "player/image/blend_images.h"
#include "player/image/resize.h"

#include <OpenImageIO/imagebuf.h>
#include <OpenImageIO/imagebufalgo.h>
#include <benchmark/benchmark.h>

#include <memory>

namespace {

constexpr int width = 3840;
constexpr int height = 2160;

float value(int x, int y, int channel)
{
    return static_cast<float>((x * 7 + y * 13 + channel * 29) % 256) / 255;
}

img::image_fp planar()
{
    img::image_fp made = img::construct_image_fp(width, height, true);
    for (int c = 0; c < 4; ++c)
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                made.planes[c][static_cast<std::size_t>(y) * width + x] = value(x, y, c);
    return made;
}

OIIO::ImageBuf interleaved(OIIO::TypeDesc type)
{
    OIIO::ImageBuf made(OIIO::ImageSpec(width, height, 4, OIIO::TypeDesc::FLOAT));
    for (OIIO::ImageBuf::Iterator<float> pixel(made); !pixel.done(); ++pixel)
        for (int c = 0; c < 4; ++c)
            pixel[c] = value(pixel.x(), pixel.y(), c);
    return made.copy(type);
}

void over_float_4k(benchmark::State& state)
{
    const img::image_fp source = planar();
    img::image_fp target = planar();
    for (auto _ : state)
        img::blend_images(target, source, {width / 2, height / 2}, img::alpha_type::pm,
                          img::blend_type::normal);
}

void over_float_4k_oiio(benchmark::State& state)
{
    const OIIO::ImageBuf a = interleaved(OIIO::TypeDesc::FLOAT);
    const OIIO::ImageBuf b = interleaved(OIIO::TypeDesc::FLOAT);
    OIIO::ImageBuf out(a.spec());
    for (auto _ : state)
        OIIO::ImageBufAlgo::over(out, a, b);
}

void resize_4k_to_hd(benchmark::State& state)
{
    img::image source = img::construct_image("BGRA", 8, width, height);
    for (int c = 0; c < 4; ++c)
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                source.planes[c][static_cast<std::size_t>(y) * width + x] =
                    static_cast<std::uint8_t>(value(x, y, c) * 255);
    for (auto _ : state) {
        state.PauseTiming();
        img::image target = source;
        state.ResumeTiming();
        img::resize_image(target, width / 2, height / 2);
    }
}

void resize_4k_to_hd_oiio(benchmark::State& state, OIIO::TypeDesc type)
{
    const OIIO::ImageBuf source = interleaved(type);
    OIIO::ImageBuf out(OIIO::ImageSpec(width / 2, height / 2, 4, type));
    for (auto _ : state)
        OIIO::ImageBufAlgo::resize(out, source, "lanczos3");
}

BENCHMARK(over_float_4k)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(over_float_4k_oiio)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(resize_4k_to_hd)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(resize_4k_to_hd_oiio, bytes, OIIO::TypeDesc::UINT8)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();
BENCHMARK_CAPTURE(resize_4k_to_hd_oiio, floats, OIIO::TypeDesc::FLOAT)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

} // namespace

int main(int argc, char** argv)
{
    const std::unique_ptr<TUtils::ThreadManager> threads(TUtils::createThreadManager());
    global_thread_manager = threads.get();
    OIIO::attribute("threads", TUtils::getNumThreads());
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    global_thread_manager = nullptr;
}
