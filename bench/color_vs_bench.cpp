// A 4K frame on its way to the screen, beside OpenImageIO's colour conversion of the same pixels.

#include "player/base/parallel.h"
#include "player/image/color_encoding.h"
#include "player/image/conversions.h"
#include "player/image/tables.h"

#include <OpenImageIO/imagebuf.h>
#include <OpenImageIO/imagebufalgo.h>
#include <benchmark/benchmark.h>

#include <cmath>
#include <cstring>

namespace {

constexpr int width = 3840, height = 2160;

// Soft shapes with grain, as renders have them.
float light(int x, int y, int channel)
{
    const double shape = std::sin(x * 0.004 + channel) * std::cos(y * 0.006 - channel) + 1;
    const unsigned grain =
        (static_cast<unsigned>(x) * 73856093u ^ static_cast<unsigned>(y) * 19349663u) % 1000u;
    return static_cast<float>(shape * 0.45 + grain * 0.00005);
}

img::image frame(const char* names, int bits)
{
    img::image made = img::construct_image(names, bits, width, height);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const std::size_t i = static_cast<std::size_t>(y) * width + static_cast<std::size_t>(x);
            std::uint32_t word = 0;
            for (int k = 0; k < 3; ++k) {
                const float value = light(x, y, k);
                word |= static_cast<std::uint32_t>(img::linear_to_cineon_code(value)) << (2 + 10 * k);
                if (bits == 8)
                    made.planes[k][i] = static_cast<std::uint8_t>(img::linear_to_srgb(value) * 255);
                const std::uint16_t half = img::float_table_index(value);
                if (bits == 16) std::memcpy(made.planes[k].data() + 2 * i, &half, 2);
            }
            if (bits == 32) std::memcpy(made.planes[0].data() + 4 * i, &word, 4);
        }
    return made;
}

img::transfer graded()
{
    img::transfer tf;
    for (int k = 0; k < 3; ++k) {
        tf.set_exposure(k, 30 + k);
        tf.set_contrast(k, 20);
    }
    return tf;
}

img::transfer with_cube()
{
    std::vector<std::uint16_t> values;
    for (int node = 0; node < 17 * 17 * 17; ++node) {
        for (int axis : {node / 289, node / 17 % 17, node % 17})
            values.push_back(img::to_fixed_4_12(img::cineon_code_to_linear(std::min(axis * 64, 1023)) * 0.8));
        values.push_back(0);
    }
    img::transfer tf;
    tf.set_lookup_table("cube", img::make_lookup_table_3d(std::move(values), false));
    return tf;
}

img::transfer saturated()
{
    img::transfer tf;
    tf.set_saturation(0, 130);
    return tf;
}

void to_display(benchmark::State& state, const char* names, int bits, const img::transfer& tf)
{
    const img::image source = frame(names, bits);
    img::image out;
    for (auto _ : state)
        img::transfer_image(out, source, tf);
}

void to_floats(benchmark::State& state, const char* names, int bits, const img::transfer& tf, bool srgb)
{
    const img::image source = frame(names, bits);
    img::image_fp out;
    for (auto _ : state)
        img::image_to_image_fp_via_transfer(out, source, tf, srgb);
}

void floats_to_display(benchmark::State& state)
{
    img::image_fp source;
    img::image out;
    img::image_to_image_fp_via_transfer(source, frame("BGR", 16), {}, false);
    for (auto _ : state)
        img::image_fp_to_image(source, out, true);
}

// What a slider's move costs before the first pixel.
void rebuild_tables(benchmark::State& state)
{
    img::transfer tf = graded();
    for (auto _ : state) {
        tf.update_channel_gains();
        benchmark::DoNotOptimize(tf.half_byte_table());
    }
}

void oiio_half_to_display(benchmark::State& state)
{
    using namespace OIIO;
    ImageBuf floats(ImageSpec(width, height, 3, TypeDesc::FLOAT));
    for (ImageBuf::Iterator<float> pixel(floats); !pixel.done(); ++pixel)
        for (int k = 0; k < 3; ++k)
            pixel[k] = light(pixel.x(), pixel.y(), 2 - k);
    const ImageBuf source = floats.copy(TypeDesc::HALF);
    ImageBuf out(ImageSpec(width, height, 3, TypeDesc::UINT8));
    for (auto _ : state)
        if (!ImageBufAlgo::colorconvert(out, source, "linear", "sRGB"))
            state.SkipWithError(out.geterror().c_str());
}

} // namespace

int main(int argc, char** argv)
{
    global_thread_manager = TUtils::createThreadManager();
    const auto add = [](const char* name, auto&&... arguments) {
        benchmark::RegisterBenchmark(name, arguments...)
            ->Unit(benchmark::kMillisecond)
            ->MeasureProcessCPUTime()
            ->UseRealTime();
    };
    add("half_to_display", to_display, "BGR", 16, img::transfer());
    add("half_to_display_oiio", oiio_half_to_display);
    add("half_with_alpha_to_display", to_display, "BGRA", 16, img::transfer());
    add("half_graded_to_display", to_display, "BGR", 16, graded());
    add("half_saturated_to_display", to_display, "BGR", 16, saturated());
    add("half_cube_to_display", to_display, "BGR", 16, with_cube());
    add("bytes_graded_to_display", to_display, "BGR", 8, graded());
    add("bytes_cube_to_display", to_display, "BGR", 8, with_cube());
    add("packed10_to_display", to_display, "V", 32, img::transfer());
    add("packed10_cube_to_display", to_display, "V", 32, with_cube());
    add("half_to_floats", to_floats, "BGR", 16, img::transfer(), false);
    add("half_cube_to_floats", to_floats, "BGR", 16, with_cube(), false);
    add("half_saturated_to_floats", to_floats, "BGR", 16, saturated(), false);
    add("half_saturated_as_srgb_to_floats", to_floats, "BGR", 16, saturated(), true);
    add("bytes_to_floats", to_floats, "BGR", 8, img::transfer(), false);
    add("floats_to_display", floats_to_display);
    add("rebuild_tables", rebuild_tables);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    delete std::exchange(global_thread_manager, nullptr);
}
