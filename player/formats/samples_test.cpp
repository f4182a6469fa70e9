#include "player/formats/samples/samples.h"

#include "player/formats/format.h"
#include "player/image/tables.h"

#include <chrono>
#include <cmath>
#include <fstream>
#include <sstream>

namespace {

using samples::sample;

// Pixels as oiiotool reads them: rows from the top, each with its channels, 1 being white.
struct reading {
    int width = 0, height = 0, channels = 0;
    std::vector<double> values;
};

reading read_by_oiiotool(const samples::workshop& shop, const std::string& file)
{
    reading result;
    if (!shop.run("oiiotool --no-autopremult --dumpdata " + file + " > pixels.txt")) return result;
    std::istringstream lines(shop.folder().read("pixels.txt"));
    for (std::string line; std::getline(lines, line);) {
        int x = 0, y = 0;
        if (std::sscanf(line.c_str(), " Pixel (%d, %d)", &x, &y) != 2) continue;
        line.erase(0, line.find("):") + 2);
        if (const auto fractions = line.find('('); fractions != line.npos) line.erase(0, fractions + 1);
        std::istringstream numbers(line);
        const std::size_t before = result.values.size();
        for (double value; numbers >> value;)
            result.values.push_back(value);
        result.channels = static_cast<int>(result.values.size() - before);
        result.width = std::max(result.width, x + 1);
        result.height = std::max(result.height, y + 1);
    }
    return result;
}

double value_at(const img::image& picture, int plane, std::size_t pixel)
{
    const std::uint8_t* bytes = picture.planes[static_cast<std::size_t>(plane)].data();
    switch (picture.bits[static_cast<std::size_t>(plane)]) {
    case 16: {
        std::uint16_t half;
        std::memcpy(&half, bytes + 2 * pixel, 2);
        return img::half_to_float(half);
    }
    case 8:
        return bytes[pixel] / 255.0;
    default:
        ADD_FAILURE() << "packed pixels";
        return 0;
    }
}

// The largest difference in steps of 1/255; grey files may have been read as colour and the other way round.
void expect_same_picture(const img::image& ours, const reading& theirs, double within)
{
    ASSERT_EQ(ours.width, theirs.width);
    ASSERT_EQ(ours.height, theirs.height);
    const bool grey = theirs.channels < 3;
    double largest = 0;
    for (std::size_t i = 0; i < ours.pixel_count(); i++) {
        const double* pixel = theirs.values.data() + i * static_cast<std::size_t>(theirs.channels);
        for (int k = 0; k < 3; k++) {
            const int plane = ours.has_color() ? 2 - k : 0;
            largest = std::max(largest, std::abs(value_at(ours, plane, i) - pixel[grey ? 0 : k]));
        }
        if (theirs.channels % 2 == 0 && ours.has_alpha())
            largest = std::max(largest, std::abs(value_at(ours, 3, i) - pixel[theirs.channels - 1]));
    }
    EXPECT_LE(largest * 255, within + 0.001);
}

class sample_files : public testing::TestWithParam<sample>
{
};

INSTANTIATE_TEST_SUITE_P(all, sample_files, testing::ValuesIn(samples::all), [](const auto& info) {
    std::string name = info.param.file;
    std::replace(name.begin(), name.end(), '.', '_');
    return name;
});

TEST_P(sample_files, have_the_pixels_that_others_read)
{
    const samples::workshop shop;
    const sample& s = GetParam();
    ASSERT_TRUE(shop.run(s.make));
    img::image picture;
    img::load_image(picture, shop / s.file);
    EXPECT_EQ(picture.source_path, shop / s.file);
    EXPECT_EQ(picture.attributes[0], picture.width / 2);
    if (!s.compare) return;
    if (s.other_reader) {
        ASSERT_TRUE(shop.run(s.other_reader));
    }
    expect_same_picture(picture, read_by_oiiotool(shop, s.other_reader ? "readable.png" : s.file), s.within);
}

// The most memory this process has held, in MB, since it was last asked for.
int most_memory()
{
    std::ifstream status("/proc/self/status");
    int kilobytes = 0;
    for (std::string line; std::getline(status, line);)
        std::sscanf(line.c_str(), "VmHWM: %d", &kilobytes);
    std::ofstream("/proc/self/clear_refs") << 5;
    return kilobytes / 1024;
}

// Half-written and damaged files cost their user a message at most.
TEST_P(sample_files, do_no_harm_when_damaged)
{
    const samples::workshop shop;
    const sample& s = GetParam();
    ASSERT_TRUE(shop.run(s.make));
    const std::string whole = shop.folder().read(s.file);
    const std::string damaged = std::string("damaged") + std::strrchr(s.file, '.');
    img::image picture;
    const auto try_to_load = [&](const std::string& bytes, const std::string& damage) {
        const std::string path = shop.folder().write(damaged, bytes);
        const auto start = std::chrono::steady_clock::now();
        try {
            img::load_image(picture, path);
        } catch (const std::exception&) {
        }
        const std::chrono::duration<double> seconds = std::chrono::steady_clock::now() - start;
        EXPECT_LT(seconds.count(), 2) << damage;
        EXPECT_LT(most_memory(), 2048) << damage;
    };

    most_memory();
    for (std::size_t i = 0; i < 16; i++)
        try_to_load(whole.substr(0, whole.size() * i / 16), "cut to " + std::to_string(i) + "/16");
    unsigned noise = 7;
    const auto random = [&] { return (noise = noise * 1664525 + 1013904223) >> 8; };
    for (int i = 0; i < 200; i++) {
        std::string bytes = whole;
        // Headers matter most.
        const std::size_t at = random() % (i % 2 ? bytes.size() : std::min<std::size_t>(bytes.size(), 128));
        const char value = i % 3 ? static_cast<char>(random()) : '\xff';
        bytes[at] = value;
        try_to_load(bytes, "byte " + std::to_string(at) + " is " +
                               std::to_string(static_cast<unsigned char>(value)));
    }
}

} // namespace
