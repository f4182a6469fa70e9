#include "player/base/parallel.h"
#include "player/image/color_encoding.h"
#include "player/image/conversions.h"
#include "player/image/float_runs.h"
#include "player/image/tables.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <functional>
#include <random>

namespace img {
namespace {

using space = transfer::color_space_type;

// More pixels than one thread would take, and rows that don't end with a group of four.
constexpr int width = 83, height = 67;

// A frame of random bits: in halves that brings NaN, infinities and values far outside of 0 to 1.
image frame(std::string_view names, int bits)
{
    std::mt19937 next(3);
    image made = construct_image(names, bits, width, height);
    for (byte_plane& plane : made.planes)
        for (std::uint8_t& byte : plane)
            byte = static_cast<std::uint8_t>(next() >> 9);
    made.attributes[0] = 12;
    made.frame = 1001;
    return made;
}

std::uint32_t value_at(const image& source, int plane, std::size_t i)
{
    const std::size_t size = source.bytes_per_value(plane);
    std::uint32_t value = 0;
    std::memcpy(&value, source.planes[plane].data() + i * size, size);
    return source.names[0] == 'U' && plane == 0 ? __builtin_bswap32(value) : value;
}

// One colour of a pixel before the transfer: its film code, its value, and how that is encoded.
struct reading {
    int code;
    double value;
    space encoding;
};
reading read(const image& source, int channel, std::size_t i)
{
    if (source.bits[0] == 32) {
        const int code = static_cast<int>(value_at(source, 0, i) >> (2 + 10 * channel) & 1023);
        return {code, cineon_code_to_linear(code), space::linear};
    }
    const std::uint32_t stored = value_at(source, source.names[0] == 'L' ? 0 : channel, i);
    if (source.bits[0] == 16) {
        const double value = half_to_float_table[stored];
        return {linear_to_cineon_code(value), value, space::linear};
    }
    return {linear_to_cineon_code(srgb_to_linear(stored / 255.0)), stored / 255.0, space::srgb};
}

// The 3D table between its nodes, one colour after another and axis after axis.
int sample(const std::uint16_t* lut3, std::array<int, 3> codes, int output)
{
    const auto mix = [](int low, int high, int code) {
        const int part = (code & 63) * 16;
        return low * (1023 - part) / 1024 + high * part / 1024;
    };
    const auto node = [&](int red, int green, int blue) {
        return lut3[((((codes[0] >> 6) + red) * 17 + (codes[1] >> 6) + green) * 17 + (codes[2] >> 6) + blue) *
                        4 +
                    output];
    };
    int along_red[2];
    for (int red : {0, 1}) {
        int along_green[2];
        for (int green : {0, 1})
            along_green[green] = mix(node(red, green, 0), node(red, green, 1), codes[2]);
        along_red[red] = mix(along_green[0], along_green[1], codes[1]);
    }
    return mix(along_red[0], along_red[1], codes[0]);
}

// Blue, green and red of a pixel as they reach the curves.
std::array<reading, 3> before_curves(const image& source, const transfer& tf, std::size_t i)
{
    std::array<reading, 3> colors{read(source, 0, i), read(source, 1, i), read(source, 2, i)};
    const std::uint16_t* lut3 = tf.get_lookup_table().table_3d();
    if (!lut3) return colors;
    const std::array<int, 3> codes{colors[2].code, colors[1].code, colors[0].code};
    for (int channel = 0; channel < 3; ++channel) {
        reading& color = colors[channel];
        if (source.names[0] != 'W') color.value = from_fixed_4_12(sample(lut3, codes, 2 - channel));
        color.encoding = tf.get_lookup_table().flag_3d() ? space::srgb : space::linear;
    }
    return colors;
}

std::array<int, 3> displayed(const image& source, const transfer& tf, std::size_t i)
{
    const auto colors = before_curves(source, tf, i);
    std::array<int, 3> bytes;
    for (std::size_t k = 0; k < 3; ++k)
        bytes[k] = tf.curve_to_byte(colors[k].value, static_cast<int>(k), colors[k].encoding);
    if (!tf.has_hue_saturation()) return bytes;

    const auto matrix = tf.get_color_matrix();
    const bool in_group = i % width < width / 4 * 4;
    std::array<int, 3> mixed;
    for (std::size_t k = 0; k < 3; ++k) {
        int sum = 0;
        for (std::size_t j = 0; j < 3; ++j) {
            const int product = static_cast<int>(std::lround(matrix[2 - k][2 - j] * 256)) * bytes[j];
            sum += in_group ? product >> 8 : product;
        }
        mixed[k] = in_group ? std::clamp(sum, 0, 255) : (std::clamp(sum, 0, 65280) + 128) >> 8;
    }
    return mixed;
}

std::array<float, 3> linear(const image& source, const transfer& tf, std::size_t i)
{
    const auto colors = before_curves(source, tf, i);
    std::array<float, 3> values;
    for (std::size_t k = 0; k < 3; ++k) {
        const bool decode = tf.effective_color_space(colors[k].encoding) == space::srgb;
        values[k] = static_cast<float>(tf.channel_curve(
            decode ? srgb_to_linear(colors[k].value) : colors[k].value, static_cast<int>(k)));
    }
    if (!tf.has_hue_saturation()) return values;
    const auto matrix = tf.get_color_matrix();
    std::array<float, 3> mixed{};
    for (std::size_t k = 0; k < 3; ++k)
        for (std::size_t j : {2, 1, 0})
            mixed[k] += static_cast<float>(matrix[2 - k][2 - j]) * values[j];
    return mixed;
}

lookup_table random_cube(bool srgb_output)
{
    std::mt19937 next(5);
    std::vector<std::uint16_t> values(lookup_table::size_3d);
    for (std::uint16_t& value : values)
        value = static_cast<std::uint16_t>(next() % fixed_4_12_count);
    return make_lookup_table_3d(values, srgb_output);
}

struct named_transfer {
    const char* name;
    transfer tf;
};
std::vector<named_transfer> transfers()
{
    transfer graded;
    graded.set_exposure(0, 50);
    graded.set_gamma(1, 80);
    graded.set_temperature(5000);
    graded.set_contrast(2, 30);
    graded.set_soft_clip(40);
    transfer saturated = graded;
    saturated.set_saturation(1, 150);
    saturated.set_hue(2, 30);
    transfer with_cube = saturated;
    with_cube.set_lookup_table("cube", random_cube(false));
    transfer cube_alone;
    cube_alone.set_lookup_table("cube", random_cube(true));
    return {{"neutral", {}},
            {"graded", graded},
            {"saturated", saturated},
            {"graded cube", with_cube},
            {"cube", cube_alone}};
}

struct layout {
    const char* names;
    int bits;
    int alpha; // its plane, -1 for none
};
constexpr layout layouts[] = {{"BGR", 8, -1}, {"BGRA", 8, 3}, {"BGRA", 16, 3}, {"L", 8, -1},
                              {"L", 16, -1},  {"LA", 8, 1},   {"W", 32, -1},   {"U", 32, -1}};

class threaded_conversions : public testing::TestWithParam<bool>
{
  protected:
    void SetUp() override
    {
        if (GetParam()) global_thread_manager = TUtils::createThreadManager();
    }
    void TearDown() override { delete std::exchange(global_thread_manager, nullptr); }
};
INSTANTIATE_TEST_SUITE_P(conversions, threaded_conversions, testing::Bool(),
                         [](const auto& info) { return info.param ? "many" : "one"; });

TEST_P(threaded_conversions, display_images_match_their_formulas)
{
    for (const layout& kind : layouts)
        for (const auto& [name, tf] : transfers()) {
            SCOPED_TRACE(std::string(kind.names) + std::to_string(kind.bits) + ", " + name);
            const image source = frame(kind.names, kind.bits);
            image out = frame("BGRAZ", 8); // left over from another frame
            transfer_image(out, source, tf);
            image in_place = source;
            apply_transfer_in_place(in_place, tf);

            ASSERT_EQ(out.frame, 1001);
            ASSERT_EQ(out.attributes[0], 12);
            ASSERT_EQ(out.bits[0], 8);
            EXPECT_EQ(transfer_is_neutral(source, tf), out.planes == source.planes);
            EXPECT_EQ(in_place.names, out.names);
            EXPECT_TRUE(in_place.planes == out.planes);
            if (!out.names[1] || out.names[0] == 'L') continue; // a neutral transfer leaves grey images grey
            for (std::size_t i = 0; i < source.pixel_count(); ++i) {
                const std::array<int, 3> shown{out.planes[0][i], out.planes[1][i], out.planes[2][i]};
                ASSERT_EQ(shown, displayed(source, tf, i)) << i;
                if (kind.alpha < 0) continue;
                const std::uint32_t alpha = value_at(source, kind.alpha, i);
                ASSERT_EQ(out.planes[3][i], kind.bits == 16 ? half_to_byte_table[alpha] : alpha);
            }
        }
}

TEST_P(threaded_conversions, float_images_match_their_formulas)
{
    const auto same = [](float a, float b) { return a == b || (std::isnan(a) && std::isnan(b)); };
    for (const layout& kind : layouts)
        for (const auto& [name, tf] : transfers()) {
            SCOPED_TRACE(std::string(kind.names) + std::to_string(kind.bits) + ", " + name);
            const image source = frame(kind.names, kind.bits);
            image_fp out = construct_image_fp(5, 5, true);
            image_to_image_fp_via_transfer(out, source, tf, false);
            ASSERT_EQ(out.frame, 1001);
            ASSERT_EQ(out.has_alpha(), kind.alpha >= 0);
            for (std::size_t i = 0; i < source.pixel_count(); ++i) {
                const std::array<float, 3> expected = linear(source, tf, i);
                for (std::size_t k = 0; k < 3; ++k)
                    ASSERT_TRUE(same(out.planes[k][i], expected[k]))
                        << out.planes[k][i] << " " << expected[k];
                if (kind.alpha < 0) continue;
                const std::uint32_t alpha = value_at(source, kind.alpha, i);
                ASSERT_TRUE(same(out.planes[3][i], kind.bits == 16 ? half_to_float_table[alpha]
                                                                   : static_cast<float>(alpha / 255.0)));
            }
        }
}

TEST_P(threaded_conversions, rows_through_bytes_are_those_of_the_whole_image)
{
    for (const auto& [name, tf] : transfers()) {
        SCOPED_TRACE(name);
        const image source = frame("BGRA", 8);
        image graded;
        image_fp whole;
        transfer_image(graded, source, tf);
        image_to_image_fp(whole, graded);
        image_fp rows = construct_image_fp(source.width, source.height, true);
        const float_runs runs = float_runs::through_bytes(source, tf);
        const auto width = static_cast<std::size_t>(source.width);
        for (std::size_t first = 0; first < rows.pixel_count(); first += width)
            runs.convert(first, width, planes_at(rows, first));
        EXPECT_TRUE(rows.planes == whole.planes);
    }
}

// Packed images that went through the cube before are shown with the curves alone.
TEST_P(threaded_conversions, cached_cube_images_show_the_same)
{
    transfer tf;
    tf.set_lookup_table("cube",
                        make_lookup_table_3d(std::vector<std::uint16_t>(lookup_table::size_3d, 4608), false));
    const image source = frame("BGRA", 16);
    image cached, shown;
    tf.apply_lut3d_to_packed_image(source, cached);
    EXPECT_EQ(cached.names, (std::array<char, 8>{'W', 'A'}));
    transfer_image(shown, cached, tf);
    EXPECT_EQ(shown.names, (std::array<char, 8>{'B', 'G', 'R', 'A'}));
    EXPECT_NEAR(shown.planes[0][0], 255, 2);

    image swapped = frame("U", 32);
    tf.apply_lut3d(swapped);
    EXPECT_EQ(swapped.names[0], 'W');
    EXPECT_EQ(value_at(swapped, 0, 0), value_at(cached, 0, 0));
}

TEST_P(threaded_conversions, floats_in_place)
{
    for (const auto& [name, tf] : transfers()) {
        image_fp target, expected;
        image_to_image_fp_via_transfer(target, frame("BGRA", 16), transfer(), false);
        image_to_image_fp_via_transfer(expected, frame("BGRA", 16), tf, true);
        apply_transfer_fp(target, tf, true);
        for (std::size_t k = 0; k < 4; ++k)
            for (std::size_t i = 0; i < target.pixel_count(); ++i) {
                const float a = target.planes[k][i], b = expected.planes[k][i];
                ASSERT_TRUE(std::abs(a - b) <= std::abs(b) * 1e-5f || !std::isfinite(b))
                    << name << a << " " << b;
            }
    }
}

TEST_P(threaded_conversions, bytes_survive_the_way_through_floats)
{
    for (const char* names : {"BGR", "BGRA"})
        for (bool half_index : {false, true}) {
            const image source = frame(names, 8);
            image_fp between;
            image back;
            image_to_image_fp(between, source);
            image_fp_to_image(between, back, half_index);
            EXPECT_EQ(back.names, source.names);
            EXPECT_EQ(back.attributes, source.attributes);
            EXPECT_EQ(back.frame, source.frame);
            int worst = 0;
            for (std::size_t k = 0; k < 4; ++k)
                for (std::size_t i = 0; i < source.planes[k].size(); ++i)
                    worst = std::max(worst, std::abs(back.planes[k][i] - source.planes[k][i]));
            EXPECT_LE(worst, 1);
        }
}

TEST(conversions, floats_at_their_landmarks)
{
    for (bool half_index : {false, true}) {
        image_fp source = construct_image_fp(3, 1, true);
        const float values[] = {1, 0.5f, std::nanf("")};
        for (float_plane& plane : source.planes)
            plane.assign(values, 3);
        image out;
        image_fp_to_image(source, out, half_index);
        EXPECT_EQ((std::array{out.planes[1][0], out.planes[1][1], out.planes[1][2]}),
                  (std::array<std::uint8_t, 3>{255, 188, 0}));
        EXPECT_EQ(out.planes[3][1], 128);
    }
}

TEST(conversions, planes_that_do_not_fit_are_cut_off)
{
    image_fp source = construct_image_fp(4, 3, true);
    fill_image_fp(source, 1, 1, 1, 1);
    image out = construct_image("BGR", 8, 3, 4);
    image_fp_to_image_planes(source, out, false);
    EXPECT_EQ(out.planes[0][8], 255);
    EXPECT_EQ(out.planes[0][9], 0);
    image halves = construct_image("L", 16, 4, 3);
    image_fp_to_image_planes(source, halves, false);
    EXPECT_EQ(halves.planes[0][0], 0);
}

TEST(conversions, empty_images_stay_empty)
{
    for (const auto& [name, tf] : transfers()) {
        image out;
        image_fp out_fp;
        transfer_image(out, image(), tf);
        image_to_image_fp_via_transfer(out_fp, image(), tf, true);
        apply_transfer_in_place(out, tf);
        apply_transfer_fp(out_fp, tf, true);
        EXPECT_EQ(out.width + out_fp.width, 0);
    }
}

} // namespace
} // namespace img
