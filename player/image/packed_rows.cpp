/*
 * Takes rows of packed or video pixels apart into planes of single channels, and turns planes back
 * into video samples. Film codes are looked up in a table, plain bytes are only moved, and video
 * goes through integer arithmetic with fixed-point factors. The planar video path takes its
 * factors from a video_colors, either the standard one or one computed from the shares of red and
 * blue. The packed video path has coarser factors of its own, so the two can differ by a step or
 * so for the same colour.
 */
#include "player/image/packed_rows.h"

#include "player/image/wide_loops.h"

#include <algorithm>
#include <cstring>

namespace img {

namespace {

std::uint32_t word_at(const void* words, std::size_t i)
{
    std::uint32_t word;
    // Copied bytewise because the source may start at any address, where reading through a word
    // pointer would be undefined.
    std::memcpy(&word, static_cast<const unsigned char*>(words) + 4 * i, 4);
    return word;
}

// The byte order is a template argument, so the choice is made at compile time and costs the loop
// nothing.
template <bool swapped, class T>
void through_code_table(const void* words, T* red, T* green, T* blue, const T* table, std::size_t count)
{
    for (std::size_t i = 0; i < count; ++i) {
        const std::uint32_t stored = word_at(words, i);
        const std::uint32_t word = swapped ? __builtin_bswap32(stored) : stored;
        // The shift leaves just ten bits, so red needs no mask as the other two do. Its part of
        // the table comes last: code 5 of red is entry 2053, of green 1029, of blue 5.
        red[i] = table[2048 + (word >> 22)];
        green[i] = table[1024 + (word >> 12 & 1023)];
        blue[i] = table[word >> 2 & 1023];
    }
}

std::uint8_t clamp_byte(int value)
{
    return static_cast<std::uint8_t>(std::clamp(value, 0, 255));
}

} // namespace

void packed10_to_planes8(const void* words, std::uint8_t* red, std::uint8_t* green, std::uint8_t* blue,
                         const std::uint8_t* table, std::size_t count)
{
    through_code_table<false>(words, red, green, blue, table, count);
}

void packed10be_to_planes8(const void* words, std::uint8_t* red, std::uint8_t* green, std::uint8_t* blue,
                           const std::uint8_t* table, std::size_t count)
{
    through_code_table<true>(words, red, green, blue, table, count);
}

void packed10_to_planes32(const void* words, float* red, float* green, float* blue, const float* table,
                          std::size_t count)
{
    through_code_table<false>(words, red, green, blue, table, count);
}

void packed10be_to_planes32(const void* words, float* red, float* green, float* blue, const float* table,
                            std::size_t count)
{
    through_code_table<true>(words, red, green, blue, table, count);
}

WIDE_LOOPS void split_bgr24(const std::uint8_t* pixels, std::uint8_t* first, std::uint8_t* second,
                            std::uint8_t* third, std::size_t count)
{
    each_value(count, [=](std::size_t i) {
        first[i] = pixels[3 * i];
        second[i] = pixels[3 * i + 1];
        third[i] = pixels[3 * i + 2];
    });
}

// Whole words are quicker to take apart than single bytes.
WIDE_LOOPS void split_bgra32(const std::uint8_t* pixels, std::uint8_t* first, std::uint8_t* second,
                             std::uint8_t* third, std::uint8_t* fourth, std::size_t count)
{
    each_value(count, [=](std::size_t i) {
        std::uint32_t word;
        std::memcpy(&word, pixels + 4 * i, sizeof word);
        // The lowest eight bits are the pixel's first byte on a little-endian machine; the order
        // of the planes rests on that.
        first[i] = static_cast<std::uint8_t>(word);
        second[i] = static_cast<std::uint8_t>(word >> 8);
        third[i] = static_cast<std::uint8_t>(word >> 16);
        fourth[i] = static_cast<std::uint8_t>(word >> 24);
    });
}

WIDE_LOOPS void split_bgrx32(const std::uint8_t* pixels, std::uint8_t* first, std::uint8_t* second,
                             std::uint8_t* third, std::size_t count)
{
    each_value(count, [=](std::size_t i) {
        std::uint32_t word;
        std::memcpy(&word, pixels + 4 * i, sizeof word);
        first[i] = static_cast<std::uint8_t>(word);
        second[i] = static_cast<std::uint8_t>(word >> 8);
        third[i] = static_cast<std::uint8_t>(word >> 16);
    });
}

void rgb555_to_planes(const void* words, std::uint8_t* blue, std::uint8_t* green, std::uint8_t* red,
                      std::size_t count)
{
    // The top bits are repeated at the bottom so that the range is filled: 31 becomes 248 + 7 =
    // 255, 16 becomes 128 + 4 = 132, and 0 stays 0.
    const auto widen = [](int v) { return static_cast<std::uint8_t>(v << 3 | v >> 2); };
    const unsigned char* bytes = static_cast<const unsigned char*>(words);
    for (std::size_t i = 0; i < count; ++i) {
        // Put together from bytes, which works for any alignment and byte order of the machine.
        // The top bit is ignored.
        const int word = bytes[2 * i] | bytes[2 * i + 1] << 8;
        blue[i] = widen(word & 31);
        green[i] = widen(word >> 5 & 31);
        red[i] = widen(word >> 10 & 31);
    }
}

// With the standard factors a sum reaches about 535 times this, and 32 signed bits hold nearly
// 1024 times it. Much finer fractions would overflow.
static constexpr int video_one = 1 << 21;

// Rounds to the nearest step on both sides of zero, as the cast alone would cut towards zero.
static constexpr std::int32_t video_factor(double value)
{
    return static_cast<std::int32_t>(value * video_one + (value < 0 ? -0.5 : 0.5));
}

// These round down. The half of a thousandth makes up for what the factors lack.
constinit const video_colors standard_video{16,
                                            video_factor(1.164),
                                            video_factor(1.596),
                                            video_factor(-0.391),
                                            video_factor(-0.813),
                                            video_factor(2.018),
                                            video_one / 2000};

// Video levels spread light over 219 steps and colour differences over 224, which are stretched to
// 255 here. For shares 0.299 and 0.114 at full range, the factors are 1.402 for red, 1.772 for
// blue, and -0.344 and -0.714 for green.
video_colors make_video_colors(double red_share, double blue_share, bool full_range)
{
    const double light = full_range ? 1 : 255.0 / 219;
    const double difference = full_range ? 1 : 255.0 / 224;
    const double red = 2 * (1 - red_share) * difference;
    const double blue = 2 * (1 - blue_share) * difference;
    // Green is what remains of the light, and its factors are divided by this share. Red and blue
    // must therefore add up to less than 1.
    const double green_share = 1 - red_share - blue_share;
    return {full_range ? 0 : 16,
            video_factor(light),
            video_factor(red),
            video_factor(-blue * blue_share / green_share),
            video_factor(-red * red_share / green_share),
            video_factor(blue),
            video_one / 2};
}

WIDE_LOOPS void yuv422_to_planes(const std::uint8_t* y, const std::uint8_t* u, const std::uint8_t* v,
                                 std::uint8_t* blue, std::uint8_t* green, std::uint8_t* red,
                                 std::size_t count, const video_colors& colors)
{
    const video_colors f = colors;
    // Black level and rounding become one constant, which leaves a single multiplication for the
    // light of each pixel.
    const std::int32_t black = f.rounding - f.black * f.light;
    const auto pixel = [=](std::size_t x, std::int32_t r, std::int32_t g, std::int32_t b) {
        const std::int32_t light = y[x] * f.light + black;
        // The shift rounds down, for negative sums too, which the clamp then makes 0. Standard
        // white, 235, gives 219 * 1.164 = 254.9 and thus 254.
        red[x] = clamp_byte((light + r) >> 21);
        green[x] = clamp_byte((light + g) >> 21);
        blue[x] = clamp_byte((light + b) >> 21);
    };
    // Works out the colour part once and hands it to `with`, which adds it to the light of one or
    // two pixels. A sample of 128 means no colour.
    const auto pair = [=](std::size_t i, auto with) {
        const int cb = u[i] - 128;
        const int cr = v[i] - 128;
        with(f.red_v * cr, f.green_u * cb + f.green_v * cr, f.blue_u * cb);
    };
    each_value(count / 2, [=](std::size_t i) {
        pair(i, [=](std::int32_t r, std::int32_t g, std::int32_t b) {
            pixel(2 * i, r, g, b);
            pixel(2 * i + 1, r, g, b);
        });
    });
    // The last pixel of an odd row has a colour sample to itself: with 3 pixels, y[2] goes with
    // u[1] and v[1].
    if (count % 2)
        pair(count / 2, [=](std::int32_t r, std::int32_t g, std::int32_t b) { pixel(count - 1, r, g, b); });
}

WIDE_LOOPS void planes_to_yuv420(const std::uint8_t* blue, const std::uint8_t* green, const std::uint8_t* red,
                                 std::uint8_t* y, std::uint8_t* u, std::uint8_t* v, std::size_t count)
{
    each_value(count, [=](std::size_t x) {
        // No clamp is needed: the weights add up to 859, so white gives (859 * 255 + 16000) / 1000
        // = 235 and black 16.
        y[x] = static_cast<std::uint8_t>((257u * red[x] + 504u * green[x] + 98u * blue[x] + 16000) / 1000);
    });
    // A null `u` skips `v` as well.
    if (!u) return;
    each_value((count + 1) / 2, [=](std::size_t i) {
        const std::uint32_t b = blue[2 * i], g = green[2 * i], r = red[2 * i];
        // The negative weights add up to 439 like the positive one. Grey thus gives exactly 128,
        // and the sum stays between 16055 and 239945, so that unsigned arithmetic never ends below
        // zero.
        u[i] = static_cast<std::uint8_t>((128000 + 439 * b - 291 * g - 148 * r) / 1000);
        v[i] = static_cast<std::uint8_t>((128000 + 439 * r - 368 * g - 71 * b) / 1000);
    });
}

// Factors are in 1/64 here: 75 stands for 1.17. White comes to 219 * 75 / 64 = 256 and is clamped
// to 255, where yuv422_to_planes gives 254 with its standard factors.
void uyvy_to_planes(const std::uint8_t* pixels, std::uint8_t* blue, std::uint8_t* green, std::uint8_t* red,
                    std::size_t count)
{
    const auto convert = [&](std::size_t x, int u, int y, int v) {
        const int light = (y - 16) * 75;
        blue[x] = clamp_byte((light + 129 * u) >> 6);
        green[x] = clamp_byte((light - 25 * u - 52 * v) >> 6);
        red[x] = clamp_byte((light + 102 * v) >> 6);
    };
    // Four bytes, U Y V Y, hold two pixels that share their colour.
    for (std::size_t pair = 0; pair < count / 2; ++pair) {
        const std::uint8_t* p = pixels + 4 * pair;
        convert(2 * pair, p[0] - 128, p[1], p[2] - 128);
        convert(2 * pair + 1, p[0] - 128, p[3], p[2] - 128);
    }
    if (count % 2) {
        // The row ends before the last pixel's V: its neighbour's is the nearest.
        const std::uint8_t* p = pixels + 2 * (count - 1);
        // p[-2] is the V of the pair before. A row of a single pixel has none, and 0 stands for no
        // difference.
        convert(count - 1, p[0] - 128, p[1], count > 1 ? p[-2] - 128 : 0);
    }
}

} // namespace img
