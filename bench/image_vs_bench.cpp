// The player's image work beside OpenImageIO's, on the same pictures and with as many threads.
#include "player/base/parallel.h"
#include "player/image/blend_images.h"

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
    OIIO::ImageBuf made(OIIO::ImageSpec(width, height, 4, type));
    for (OIIO::ImageBuf::Iterator<float> pixel(made); !pixel.done(); ++pixel)
        for (int c = 0; c < 4; ++c)
            pixel[c] = value(pixel.x(), pixel.y(), c);
    return made;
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

BENCHMARK(over_float_4k)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(over_float_4k_oiio)->Unit(benchmark::kMillisecond)->UseRealTime();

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
