#include "player/formats/samples/samples.h"

#include "player/formats/format.h"
#include "player/image/color_encoding.h"
#include "player/image/tables.h"

#include <sys/resource.h>

#include <algorithm>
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

// One call for many files: the program takes long to start.
std::vector<reading> read_by_oiiotool(const samples::workshop& shop, const std::vector<std::string>& files)
{
    std::string command = "oiiotool --no-autopremult --dumpdata";
    for (const std::string& file : files)
        command += " " + file;
    std::vector<reading> readings;
    if (!shop.run(command + " > pixels.txt")) return readings;
    std::istringstream lines(shop.folder().read("pixels.txt"));
    for (std::string line; std::getline(lines, line);) {
        reading header;
        if (std::sscanf(line.c_str(), "%*s : %d x %d, %d channel", &header.width, &header.height,
                        &header.channels) == 3)
            readings.push_back(header);
        const auto pixel = line.find("):");
        if (pixel == line.npos || readings.empty()) continue;
        // "Pixel (0, 0): 40 80 (0.157 0.314)"; floats have no second form.
        const auto fractions = line.find('(', pixel);
        std::istringstream numbers(line.substr(fractions == line.npos ? pixel + 2 : fractions + 1));
        for (double value; numbers >> value;)
            readings.back().values.push_back(value);
    }
    EXPECT_EQ(readings.size(), files.size());
    readings.resize(files.size());
    return readings;
}

// Blue, green, red or alpha, whether they are planes or parts of packed words.
double value_at(const img::image& picture, int plane, std::size_t pixel)
{
    if (picture.bits[0] == 32) {
        std::uint32_t word;
        std::memcpy(&word, picture.planes[0].data() + 4 * pixel, 4);
        const int code = word >> (2 + 10 * plane) & 0x3ff;
        return picture.names[0] == 'V' ? img::cineon_code_to_linear_double(code + 0.5) : code / 1023.0;
    }
    const std::uint8_t* bytes = picture.planes[plane].data();
    switch (picture.bits[plane]) {
    case 16: {
        std::uint16_t half;
        std::memcpy(&half, bytes + 2 * pixel, 2);
        return img::half_to_float(half);
    }
    default:
        return bytes[pixel] / 255.0;
    }
}

// Where alpha stands among a file's channels, or -1.
int alpha_channel(const reading& file)
{
    return file.channels >= 4 ? 3 : file.channels == 2 ? 1 : -1;
}

// `within` is in steps of 1/255. Grey files may have been read as colour and the other way round.
void expect_same_picture(const img::image& ours, const reading& theirs, double within)
{
    ASSERT_EQ(ours.width, theirs.width);
    ASSERT_EQ(ours.height, theirs.height);
    ASSERT_EQ(theirs.values.size(), ours.pixel_count() * static_cast<std::size_t>(theirs.channels));
    const int alpha = alpha_channel(theirs);
    const bool grey = theirs.channels < 3;
    const bool color = ours.has_color() || ours.bits[0] == 32;
    double largest = 0;
    for (std::size_t i = 0; i < ours.pixel_count(); i++) {
        const double* pixel = theirs.values.data() + i * static_cast<std::size_t>(theirs.channels);
        for (int k = 0; k < 3; k++) {
            const int plane = color ? 2 - k : 0;
            largest = std::max(largest, std::abs(value_at(ours, plane, i) - pixel[grey ? 0 : k]));
        }
        if (alpha >= 0 && ours.has_alpha())
            largest = std::max(largest, std::abs(value_at(ours, 3, i) - pixel[alpha]));
    }
    EXPECT_LE(largest * 255, within + 0.001);
}

TEST(sample_files, have_the_pixels_that_others_read)
{
    const samples::workshop shop;
    std::vector<std::string> readable;
    for (const sample& s : samples::all) {
        ASSERT_TRUE(shop.run(s.make));
        readable.push_back(s.file);
        if (!s.other_reader) continue;
        readable.back() = "readable" + std::to_string(readable.size()) + ".png";
        ASSERT_TRUE(shop.run(s.other_reader + (" && mv readable.png " + readable.back())));
    }
    const std::vector<reading> readings = read_by_oiiotool(shop, readable);
    for (std::size_t i = 0; i < readings.size(); i++) {
        const sample& s = samples::all[i];
        SCOPED_TRACE(s.file);
        img::image picture;
        img::load_image(picture, shop / s.file);
        EXPECT_EQ(picture.source_path, shop / s.file);
        EXPECT_EQ(picture.fault, "");
        EXPECT_EQ(picture.attributes[0], picture.width / 2);
        if (s.compare) expect_same_picture(picture, readings[i], s.within);
    }
}

class damaged_files : public testing::TestWithParam<sample>
{
};

INSTANTIATE_TEST_SUITE_P(all, damaged_files, testing::ValuesIn(samples::all), [](const auto& info) {
    std::string name = info.param.file;
    std::replace(name.begin(), name.end(), '.', '_');
    return name;
});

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

// The processors' time that this process has had, without the system's: that takes long to hand out memory
// while other tests want some, too.
double own_seconds()
{
    rusage used;
    getrusage(RUSAGE_SELF, &used);
    return static_cast<double>(used.ru_utime.tv_sec) + static_cast<double>(used.ru_utime.tv_usec) / 1e6;
}

// Half-written and damaged files cost their user a message at most, and always one if a part of the picture
// wasn't written yet.
TEST_P(damaged_files, do_no_harm)
{
    const samples::workshop shop;
    const sample& s = GetParam();
    ASSERT_TRUE(shop.run(s.make));
    const std::string whole = shop.folder().read(s.file);
    const std::string damaged = std::string("damaged") + std::strrchr(s.file, '.');
    img::image complete, picture;
    img::load_image(complete, shop.folder() / s.file);
    const auto try_to_load = [&](const std::string& bytes, const std::string& damage) {
        const std::string path = shop.folder().write(damaged, bytes);
        const double start = own_seconds();
        bool is_told = true;
        try {
            img::load_image(picture, path);
            is_told = !picture.fault.empty() || picture.planes == complete.planes;
        } catch (const std::exception&) {
        }
        EXPECT_LT(own_seconds() - start, 1) << damage;
        EXPECT_LT(most_memory(), 2048) << damage;
        return is_told;
    };

    most_memory();
    for (std::size_t i = 0; i < 16; i++) {
        const std::string damage = "cut to " + std::to_string(i) + "/16";
        EXPECT_TRUE(try_to_load(whole.substr(0, whole.size() * i / 16), damage)) << damage;
    }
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

// Whatever planes a picture has, other programs find them in the file.
TEST(written_files, open_elsewhere)
{
    const samples::workshop shop;
    const struct {
        const char* file;
        bool keeps_alpha; // that oiiotool sees: in PSD files it looks for layers first
        int compression = 0;
        double within = 0;
    } kinds[] = {{"a.bmp", false}, {"a.jpg", false, 0, 6}, {"a.png", true},    {"a.psd", false},
                 {"a.sgi", true},  {"raw.tga", true},      {"a.tga", true, 2}, {"a.tif", true}};
    for (const char* source : {"grey.png", "greya.png", "rgb.png", "rgba.png"}) {
        img::image picture;
        img::load_image(picture, shop / source);
        // Depth behind the colours is no alpha.
        picture.names[4] = 'Z';
        picture.bits[4] = 8;
        picture.planes[4] = picture.planes[0];
        std::vector<std::string> files;
        for (const auto& kind : kinds) {
            files.push_back(kind.file);
            img::save_image(picture, shop / kind.file, {}, {.compression = kind.compression, .quality = 100});
        }
        files.push_back("opaque.png");
        img::save_image(picture, shop / files.back(), {}, {.ignore_alpha = true});

        const std::vector<reading> found = read_by_oiiotool(shop, files);
        for (std::size_t i = 0; i < std::size(kinds); i++) {
            SCOPED_TRACE(std::string(source) + " to " + files[i]);
            EXPECT_EQ(alpha_channel(found[i]) >= 0, kinds[i].keeps_alpha && picture.has_alpha());
            expect_same_picture(picture, found[i], kinds[i].within);
        }
        EXPECT_EQ(found.back().channels, picture.has_color() ? 3 : 1);
    }
}

} // namespace
