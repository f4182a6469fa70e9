#include "player/base/exceptions.h"
#include "player/movies/wave_context.h"
#include "tests/scratch_folder.h"

#include <gmock/gmock.h>

#include <atomic>
#include <chrono>
#include <numeric>
#include <string>
#include <thread>
#include <vector>

using namespace std::string_literals;
using testing::ElementsAre;

namespace {

std::string word(std::uint32_t value, int bytes)
{
    std::string text;
    for (; bytes-- > 0; value >>= 8)
        text += static_cast<char>(value);
    return text;
}

std::string chunk(const std::string& name, const std::string& body)
{
    return name + word(static_cast<std::uint32_t>(body.size()), 4) + body +
           std::string(body.size() % 2, '\0');
}

std::string format(int tag, int channels, std::uint32_t rate, int bits, const std::string& more = {})
{
    return chunk("fmt ",
                 word(tag, 2) + word(channels, 2) + word(rate, 4) + word(0, 6) + word(bits, 2) + more);
}

std::string riff(const std::string& chunks)
{
    return "RIFF" + word(0, 4) + "WAVE" + chunks;
}

std::string read_error(const std::string& path)
{
    try {
        load_wave_file(path);
        return "none";
    } catch (const io::exception& error) {
        return error.what() + ": "s + error.message();
    }
}

std::vector<std::int16_t> read(const wave_context& clip, double start, std::size_t frames)
{
    std::vector<std::int16_t> output(frames * 2, 7);
    wave_context_read(clip, start, 1, output, false);
    return output;
}

const std::string pcm_extension = word(22, 2) + word(0, 6) + "\1\0\0\0\0\0\x10\0\x80\0\0\xAA\0\x38\x9B\x71"s;

TEST(wave_file, refuses_what_it_cannot_play)
{
    const std::string data = chunk("data", "ab");
    const struct {
        const char* what;
        std::string file;
        const char* error;
    } cases[] = {
        {"plain", riff(format(1, 1, 8000, 16) + data), "none"},
        {"long description", riff(format(0xFFFE, 1, 8000, 16, pcm_extension) + data), "none"},
        {"chunks between", riff(chunk("JUNK", "abc") + format(1, 1, 8000, 16) + chunk("LIST", "x") + data),
         "none"},
        {"big-endian", "RIFX" + riff(data).substr(4), "io::invalid_signature: Invalid RIFF signature"},
        {"video", "RIFF" + word(0, 4) + "AVI ", "io::invalid_signature: Invalid WAVE signature"},
        {"short description", riff(chunk("fmt ", std::string(14, '\1')) + data),
         "io::invalid_format: Invalid format description"},
        {"floats", riff(format(3, 1, 8000, 32) + data),
         "io::invalid_format: Non-PCM formats are not supported"},
        {"short extension", riff(format(0xFFFE, 1, 8000, 16, pcm_extension.substr(2)) + data),
         "io::invalid_format: Non-PCM formats are not supported"},
        {"no channels", riff(format(1, 0, 8000, 16) + data),
         "io::invalid_format: Invalid format description"},
        {"no rate", riff(format(1, 1, 0, 16) + data), "io::invalid_format: Invalid format description"},
        {"too few bits", riff(format(1, 1, 8000, 7) + data),
         "io::invalid_format: Invalid format description"},
        {"no data", riff(format(1, 1, 8000, 16)), "io::eof_error: Unexpected end of file"},
        {"data before format", riff(data + format(1, 1, 8000, 16)), "io::eof_error: Unexpected end of file"},
        {"false size", riff(format(1, 1, 8000, 16)) + "data" + word(1000, 4) + "ab",
         "io::eof_error: Unexpected end of file"},
    };
    const scratch_folder folder;
    for (const auto& c : cases) {
        EXPECT_EQ(read_error(folder.write("sound.wav", c.file)), c.error) << c.what;
    }
}

TEST(wave_file, plays_all_that_came_through_a_pipe)
{
    const scratch_folder folder;
    for (const std::uint32_t length : {0U, 0x7FFFFFFFU, 0xFFFFFFFFU}) {
        const std::string start = riff(format(1, 1, 8000, 16) + "data" + word(length, 4));
        const auto clip = load_wave_file(folder.write("sound.wav", start + "abc"));
        EXPECT_EQ(wave_context_samples(*clip).size(), 2) << length;
    }
}

TEST(wave_file, keeps_what_was_saved)
{
    const scratch_folder folder;
    std::vector<unsigned char> samples(4800);
    std::iota(samples.begin(), samples.end(), static_cast<unsigned char>(0));
    const wave_format format{22050, 24, 2};
    const auto clip = make_wave_context(format, samples);
    const std::string path = folder / "sound.wav";
    wave_context_save(*clip, path);
    const auto again = load_wave_file(path);
    EXPECT_EQ(wave_context_format(*again), format);
    EXPECT_THAT(wave_context_samples(*again), testing::ElementsAreArray(samples));
    EXPECT_DOUBLE_EQ(wave_context_duration(*again), 800.0 / 22050);
}

TEST(wave_context, reads_every_format_as_stereo_of_16_bits)
{
    const struct {
        wave_format format;
        std::vector<unsigned char> samples;
        std::vector<std::int16_t> read;
        int peak;
    } cases[] = {
        {{48000, 8, 1}, {0, 128, 255}, {-32640, -32640, 0, 0, 32639, 32639, 7, 7}, 32640},
        {{48000, 16, 2}, {1, 0, 2, 0, 3, 0, 0, 0x80}, {1, 2, 3, -32768, 7, 7, 7, 7}, 32768},
        {{48000, 24, 1}, {0, 0, 0x80, 9, 1, 0}, {-32768, -32768, 1, 1, 7, 7, 7, 7}, 32768},
        {{48000, 16, 3}, {1, 0, 2, 0, 9, 0}, {1, 2, 7, 7, 7, 7, 7, 7}, 9},
        {{24000, 16, 1}, {1, 0, 2, 0}, {1, 1, 2, 2, 2, 2, 7, 7}, 2}, // the nearest one, halves go up
    };
    for (const auto& c : cases) {
        const auto clip = make_wave_context(c.format, c.samples);
        EXPECT_EQ(read(*clip, 0, 4), c.read)
            << c.format.bits << " bits, " << c.format.channels << " channels";
        EXPECT_EQ(wave_context_peak_level(*clip), c.peak);
    }
    const auto clip = make_wave_context({48000, 16, 1}, std::vector<unsigned char>{1, 0, 2, 0, 3, 0});
    EXPECT_THAT(read(*clip, 2.0 / 48000, 2), ElementsAre(3, 3, 7, 7));
    EXPECT_THAT(read(*clip, -1, 1), ElementsAre(7, 7));
}

TEST(wave_context, loads_while_it_is_read)
{
    std::atomic<int> step = 0;
    const auto clip = make_wave_context_sized({48000, 16, 1}, 8);
    wave_context_start_load(clip, [&](const std::weak_ptr<wave_context>& target) {
        const std::vector<unsigned char> block = {0, 1, 0, 2};
        EXPECT_TRUE(wave_context_write_block(target, 0, block));
        step = 1;
        step.notify_all();
        step.wait(1);
        EXPECT_TRUE(wave_context_write_block(target, 6, block)); // half of it is beyond the end
    });
    step.wait(0);
    EXPECT_THAT(read(*clip, 0, 3), ElementsAre(256, 256, 512, 512, 7, 7));
    EXPECT_EQ(wave_context_peak_level(*clip), 512);
    EXPECT_DOUBLE_EQ(wave_context_loaded_duration(*clip), 2.0 / 48000);
    step = 2;
    step.notify_all();
    std::vector<std::int16_t> all(8);
    wave_context_read(*clip, 0, 1, all, true);
    EXPECT_THAT(all, ElementsAre(256, 256, 512, 512, 0, 0, 256, 256));
}

TEST(wave_context, a_loader_ends_with_its_clip)
{
    std::atomic<bool> ended = false;
    auto clip = make_wave_context_sized({48000, 8, 1}, 100);
    EXPECT_EQ(wave_context_peak_level(*clip), 0); // silence
    wave_context_start_load(clip, [&](const std::weak_ptr<wave_context>& target) {
        while (wave_context_write_block(target, 0, {}))
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        ended = true;
        ended.notify_all();
    });
    clip.reset();
    ended.wait(false);
}

TEST(wave_context, nobody_waits_for_a_loader_that_fails)
{
    const auto clip = make_wave_context_sized(output_wave_format, 100);
    wave_context_start_load(clip, [](const std::weak_ptr<wave_context>&) { throw std::bad_alloc(); });
    wave_context_wait(*clip);
    EXPECT_DOUBLE_EQ(wave_context_loaded_duration(*clip), wave_context_duration(*clip));
}

} // namespace
