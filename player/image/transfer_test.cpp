#include "player/image/color_encoding.h"
#include "player/image/lut3d_rows.h"
#include "player/image/tables.h"
#include "player/image/transfer.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <thread>
#include <vector>

namespace img {
namespace {

using space = transfer::color_space_type;

void on_all(transfer& tf, void (transfer::*set)(int, int), int value)
{
    for (int channel = 0; channel < 3; ++channel)
        (tf.*set)(channel, value);
}

transfer with(const std::function<void(transfer&)>& change)
{
    transfer tf;
    change(tf);
    return tf;
}

// Node n of an axis becomes `value(n)` on its own channel.
lookup_table cube(const std::function<double(int)>& value, bool srgb_output = false)
{
    std::vector<std::uint16_t> values;
    for (int red = 0; red < 17; ++red)
        for (int green = 0; green < 17; ++green)
            for (int blue = 0; blue < 17; ++blue) {
                for (int node : {red, green, blue})
                    values.push_back(to_fixed_4_12(value(node)));
                values.push_back(0);
            }
    return make_lookup_table_3d(values, srgb_output);
}

lookup_table curves(const std::function<double(int)>& value)
{
    std::vector<double> values;
    for (int i = 0; i < 3072; ++i)
        values.push_back(value(i));
    return make_lookup_table_1d(values, false);
}

TEST(color_encoding, fixed_point_ends_at_its_range)
{
    const struct {
        double value;
        int fixed;
    } cases[] = {{-0.2, 0}, {0, 512}, {1, 4608}, {4, 0x3fff}, {std::nan(""), 0}};
    for (const auto& c : cases)
        EXPECT_EQ(to_fixed_4_12(c.value), c.fixed) << c.value;
    EXPECT_EQ(from_fixed_4_12(4608), 1);
}

TEST(color_encoding, rows_follow_the_single_values)
{
    std::vector<float> values;
    for (int i = -50; i < 1200; ++i)
        values.push_back(static_cast<float>(i) / 300);
    std::vector<float> encoded(values.size()), back(values.size());
    linear_to_srgb_row(values.data(), encoded.data(), values.size());
    srgb_to_linear_row(encoded.data(), back.data(), values.size());
    for (std::size_t i = 0; i < values.size(); ++i) {
        EXPECT_NEAR(encoded[i], linear_to_srgb(values[i]), 1e-6);
        EXPECT_NEAR(back[i], values[i], 4e-6);
    }
}

TEST(lookup_table, holds_one_table_of_exact_size)
{
    lookup_table table = curves([](int i) { return i; });
    EXPECT_EQ(table.table_1d()[3071], 3071);
    table.set_3d(std::vector<std::uint16_t>(lookup_table::size_3d, 0xffff), true);
    EXPECT_EQ(table.table_1d(), nullptr);
    ASSERT_NE(table.table_3d(), nullptr);
    EXPECT_EQ(table.table_3d()[0], 0x3fff) << "larger values would index past the compiled tables";
    EXPECT_TRUE(table.flag_3d());

    for (std::size_t size : {lookup_table::size_3d - 1, lookup_table::size_3d + 1}) {
        table.set_3d(std::vector<std::uint16_t>(size), false);
        EXPECT_EQ(table.table_3d(), nullptr);
    }
    table.set_1d(std::vector<double>(3071), false);
    EXPECT_EQ(table.table_1d(), nullptr);
}

TEST(lookup_table, old_records_hold_film_codes)
{
    lookup_table table;
    table.set_3d({95, 685, 1023}, false);
    table.cineon_to_linear();
    EXPECT_EQ(table.values_3d(), (std::vector<std::uint16_t>{0x200, 0x1200, 0x3fff}));
}

TEST(lookup_table, weights_of_neighbours_add_up_to_1023)
{
    const lookup_table table = cube([](int node) { return node / 8.0; });
    const std::uint16_t* lut3 = table.table_3d();
    const auto axis = [&](int code) {
        const int low = lut3[(code >> 6) * 4 + 2];
        const int high = lut3[(code >> 6) * 4 + 6];
        const int part = (code & 63) * 16;
        return low * (1023 - part) / 1024 + high * part / 1024;
    };
    for (int code = 0; code < 1024; ++code) {
        // Two more axes on which nothing changes take 1/1024 each.
        const int once = axis(code);
        const int twice = once * 1023 / 1024;
        EXPECT_EQ(lut3d_sample(lut3, 0, 0, code)[2], twice * 1023 / 1024) << code;
    }
    const auto mixed = lut3d_sample(lut3, 1023, 64, 640);
    EXPECT_NEAR(from_fixed_4_12(mixed[0]), 1023 / 512.0, 0.01);
    EXPECT_NEAR(from_fixed_4_12(mixed[1]), 1 / 8.0, 0.01);
    EXPECT_NEAR(from_fixed_4_12(mixed[2]), 10 / 8.0, 0.01);
}

TEST(transfer, curve_of_each_setting)
{
    const struct {
        const char* name;
        std::function<void(transfer&)> change;
        double value, expected;
    } cases[] = {
        {"neutral", [](transfer&) {}, 0.3, 0.3},
        {"exposure", [](transfer& t) { t.set_exposure(1, 100); }, 0.3, 0.6},
        {"lift", [](transfer& t) { t.set_lift(1, 100); }, 0, 0.1},
        {"lift keeps white", [](transfer& t) { t.set_lift(1, 100); }, 1, 1},
        {"gamma of a negative value", [](transfer& t) { t.set_gamma(1, 200); }, -0.5, 0},
        {"gamma", [](transfer& t) { t.set_gamma(1, 200); }, 0.5, 0.25},
        {"gain", [](transfer& t) { t.set_gain(1, 50); }, 0.5, 0.25},
        {"brightness", [](transfer& t) { t.set_brightness(1, 100); }, 0.25, 0.36},
        {"contrast", [](transfer& t) { t.set_contrast(1, 100); }, 0.25, 0.77 * 0.77},
        {"below the soft clip", [](transfer& t) { t.set_soft_clip(100); }, 0.8, 0.8},
        {"soft clip", [](transfer& t) { t.set_soft_clip(100); }, 2,
         std::log((2 - std::exp2(-1 / 3.5)) * 2 + 1) / 2 + std::exp2(-1 / 3.5)},
        {"a negative soft clip is none", [](transfer& t) { t.set_soft_clip(-100); }, 2, 2},
        {"off", [](transfer& t) { t.set_exposure(1, 100), t.set_disable_cc(true); }, 0.3, 0.3},
        {"another channel", [](transfer& t) { t.set_exposure(0, 100); }, 0.3, 0.3},
    };
    for (const auto& c : cases)
        EXPECT_DOUBLE_EQ(with(c.change).channel_curve(c.value, 1), c.expected) << c.name;
}

TEST(transfer, temperature_colours_white)
{
    using gains = std::array<double, 3>;
    EXPECT_EQ(white_balance_gains(6600), (gains{1, 1, 1}));
    EXPECT_EQ(white_balance_gains(1900)[0], 0);
    EXPECT_EQ(white_balance_gains(100), white_balance_gains(1000));
    const gains warm = white_balance_gains(3200), cool = white_balance_gains(10000);
    EXPECT_LT(warm[0], warm[1]);
    EXPECT_EQ(warm[2], 1);
    EXPECT_LT(cool[2], cool[1]);
    EXPECT_EQ(cool[0], 1);
    transfer tf;
    tf.set_temperature(50000);
    EXPECT_EQ(tf.temperature(), 40000);
}

TEST(transfer, colour_space_as_files_store_it)
{
    const struct {
        int code;
        space expected;
        int stored;
    } cases[] = {{0, space::automatic, 0}, {1, space::linear, 100}, {100, space::linear, 100},
                 {2, space::srgb, 220},    {220, space::srgb, 220}, {7, space::automatic, 0}};
    for (const auto& c : cases) {
        transfer tf;
        tf.set_color_space_code(c.code);
        EXPECT_EQ(tf.color_space(), c.expected) << c.code;
        EXPECT_EQ(tf.color_space_code(), c.stored) << c.code;
    }
}

TEST(transfer, no_saturation_leaves_luma)
{
    const std::array<double, 9> same = hue_saturation_matrix(0, 100);
    const std::array<double, 9> grey = hue_saturation_matrix(40, 0);
    const double luma[] = {0.2126, 0.7152, 0.0722};
    for (std::size_t i = 0; i < 9; ++i) {
        EXPECT_NEAR(same[i], i % 4 == 0, 1e-12);
        EXPECT_NEAR(grey[i], luma[i % 3], 1e-12);
    }
    // Red's own settings weigh the input red: the first column.
    const transfer tf = with([](transfer& t) { t.set_saturation(2, 0); });
    const auto m = tf.get_color_matrix();
    EXPECT_NEAR(m[1][0], 0.2126, 1e-12);
    EXPECT_NEAR(m[1][1], 1, 1e-12);
    EXPECT_TRUE(tf.has_hue_saturation());
    EXPECT_FALSE(transfer().has_hue_saturation());
}

TEST(transfer, knows_channels_that_need_no_work)
{
    const struct {
        const char* name;
        std::function<void(transfer&)> change;
        bool neutral, neutral_fp, linear;
    } cases[] = {
        {"neutral", [](transfer&) {}, true, true, true},
        {"linear data", [](transfer& t) { t.set_color_space(space::linear); }, false, true, true},
        {"sRGB data", [](transfer& t) { t.set_color_space(space::srgb); }, true, false, false},
        {"lift and gain", [](transfer& t) { t.set_lift(1, 50), t.set_gain(1, 80); }, false, false, true},
        {"gamma", [](transfer& t) { t.set_gamma(1, 90); }, false, false, false},
        {"negative soft clip", [](transfer& t) { t.set_soft_clip(-5); }, true, true, true},
        {"off", [](transfer& t) { t.set_gamma(1, 90), t.set_disable_cc(true); }, true, true, true},
        {"hue", [](transfer& t) { t.set_hue(1, 90); }, true, true, true},
        {"table", [](transfer& t) { t.set_lookup_table("a", curves([](int) { return 0; })); }, false, false,
         false},
    };
    for (const auto& c : cases) {
        const transfer tf = with(c.change);
        float offset = 0, slope = 1;
        EXPECT_EQ(tf.is_neutral_channel(1), c.neutral) << c.name;
        EXPECT_EQ(tf.is_neutral_channel_fp(1), c.neutral_fp) << c.name;
        EXPECT_EQ(tf.linear_channel_part(1, offset, slope), c.linear) << c.name;
        for (float value : {-1.0f, 0.0f, 0.5f, 3.0f})
            EXPECT_TRUE(!c.linear || std::abs(offset + slope * value - tf.channel_curve(value, 1)) < 1e-6)
                << c.name;
    }
}

// The curve says what a setting does. All that goes round it has to come to the same, or a setting does
// nothing where it stands alone, and on one channel it does what another one has.
void expect_all_follow_the_curve(const transfer& tf, const std::string& name)
{
    const lookup_table baked = tf.bake_lookup_table(false, true);
    for (int channel = 0; channel < 3; ++channel) {
        SCOPED_TRACE(name + ", channel " + std::to_string(channel));
        float offset = 0, slope = 1;
        const bool straight = tf.linear_channel_part(channel, offset, slope);
        for (int i = 0; i < 256; ++i) {
            const double linear = srgb_to_linear(i / 255.0), curved = tf.channel_curve(linear, channel);
            const double shown = std::clamp(linear_to_srgb(curved), 0.0, 1.0) * 255.99;
            EXPECT_NEAR(tf.byte_byte_table()[channel * 256 + i], shown, 1);
            EXPECT_NEAR(tf.byte_curve_table()[channel * 256 + i], curved, 1e-6);
            const int half = 0x3000 + 16 * i; // from 0.125 to 2
            EXPECT_NEAR(tf.half_curve_table()[channel * 65536 + half],
                        tf.channel_curve(half_to_float_table[half], channel), 1e-6);
            const int code = 4 * i;
            EXPECT_EQ(baked.table_1d()[(2 - channel) * 1024 + code],
                      tf.channel_curve(cineon_code_to_linear(code), channel));
            EXPECT_TRUE(!straight || std::abs(offset + slope * linear - curved) < 1e-6);
            EXPECT_TRUE(!tf.is_neutral_channel(channel) || linear == curved);
            EXPECT_TRUE(!tf.is_neutral_channel_fp(channel) || linear == curved);
        }
    }
}

TEST(transfer, faster_ways_follow_the_curve)
{
    const struct {
        const char* name;
        void (transfer::*set)(int channel, int value);
        int value;
    } settings[] = {{"exposure", &transfer::set_exposure, 70},     {"lift", &transfer::set_lift, 80},
                    {"gamma", &transfer::set_gamma, 150},          {"gain", &transfer::set_gain, 60},
                    {"brightness", &transfer::set_brightness, 90}, {"contrast", &transfer::set_contrast, 60}};
    static_assert(std::size(settings) == sizeof(channel_settings) / sizeof(int),
                  "a new setting belongs in this list");
    for (const auto& [name, set, value] : settings)
        for (int channel = 0; channel < 3; ++channel) {
            transfer tf;
            (tf.*set)(channel, value);
            EXPECT_NE(tf.channel_curve(0.5, channel), 0.5) << name;
            expect_all_follow_the_curve(tf, name);
            on_all(tf, &transfer::set_exposure, 50);
            expect_all_follow_the_curve(tf, std::string(name) + " with exposure");
        }
    expect_all_follow_the_curve(with([](transfer& t) { t.set_temperature(3200); }), "temperature");
    expect_all_follow_the_curve(with([](transfer& t) { t.set_soft_clip(150); }), "soft clip");
}

TEST(transfer, tables_at_their_landmarks)
{
    const transfer neutral;
    for (int i = 0; i < 768; ++i)
        EXPECT_EQ(neutral.byte_byte_table()[i], i % 256);
    EXPECT_EQ(neutral.code_byte_table()[95], 0);
    EXPECT_EQ(neutral.code_byte_table()[685], 255);
    EXPECT_EQ(neutral.half_byte_table()[0x7e00], 0) << "NaN";
    EXPECT_EQ(neutral.half_byte_table()[0x7c00], 255) << "infinity";
    EXPECT_EQ(neutral.half_curve_table()[65536 + 0x3800], 0.5f);

    const transfer plain = with([](transfer& t) { t.set_disable_cc(true), t.set_color_space(space::srgb); });
    EXPECT_EQ(plain.fixed_byte_table()[512 + 2048], 127) << "no encoding on top";

    // A 1D table stands red first and takes the place of the film codes' own curve.
    const transfer table = with([](transfer& t) {
        t.set_lookup_table("a", curves([](int i) { return i / 1024 + i % 1024 / 2048.0; }));
    });
    EXPECT_EQ(table.code_curve_table()[100], 2 + 100 / 2048.0f);
    EXPECT_EQ(table.code_curve_table()[2048 + 100], 100 / 2048.0f);
    EXPECT_EQ(table.byte_curve_table()[512 + 255], 685 / 2048.0f);
    EXPECT_NEAR(table.half_curve_table()[2 * 65536 + 0x3c00], 685 / 2048.0f, 1e-6);
    EXPECT_EQ(table.half_curve_table()[2 * 65536 + 0x7c00], 1023 / 2048.0f);
}

TEST(transfer, copies_share_tables_until_one_changes)
{
    transfer one = with([](transfer& t) { on_all(t, &transfer::set_exposure, 100); });
    transfer other = one;
    const float* table = one.half_curve_table();
    EXPECT_EQ(other.half_curve_table(), table);
    other.set_hue(0, 20);
    EXPECT_EQ(other.half_curve_table(), table);
    other.set_exposure(2, 200);
    EXPECT_EQ(other.half_curve_table()[0x3c00], 2);
    EXPECT_EQ(other.half_curve_table()[2 * 65536 + 0x3c00], 4);
    EXPECT_EQ(one.half_curve_table(), table);
    EXPECT_EQ(table[2 * 65536 + 0x3c00], 2);
}

TEST(transfer, threads_get_the_same_table)
{
    const transfer tf = with([](transfer& t) { on_all(t, &transfer::set_gamma, 90); });
    std::vector<const float*> tables(6);
    std::vector<std::thread> threads;
    for (const float*& table : tables)
        threads.emplace_back([&table, copy = tf] { table = copy.half_curve_table(); });
    for (std::thread& thread : threads)
        thread.join();
    for (const float* table : tables)
        EXPECT_EQ(table, tf.half_curve_table());
}

TEST(transfer, tells_3d_tables_apart)
{
    transfer tf;
    EXPECT_EQ(tf.lut3d_hash(), 0u);
    tf.set_lookup_table("a", make_lookup_table_3d(std::vector<std::uint16_t>(lookup_table::size_3d), false));
    // 39,304 zero bytes only multiply: 2166136261 * 16777619^39304 in 64 bits.
    std::uint64_t expected = 2166136261;
    for (int i = 0; i < 39304; ++i)
        expected *= 16777619;
    EXPECT_EQ(tf.lut3d_hash(), expected);
    tf.set_lookup_table("b", cube([](int) { return 1; }));
    EXPECT_NE(tf.lut3d_hash(), expected);
}

// What a table shows in a neutral transfer, for a grey film code.
std::array<double, 3> shown(const lookup_table& table, int code)
{
    transfer tf;
    tf.set_lookup_table("baked", table);
    if (!tf.has_lut3d()) {
        const float* curve = tf.code_curve_table() + code;
        return {curve[2048], curve[1024], curve[0]};
    }
    const auto color = lut3d_sample(table.table_3d(), code, code, code);
    const float* curve = tf.fixed_curve_table();
    return {curve[2 * 16384 + color[0]], curve[16384 + color[1]], curve[color[2]]};
}

TEST(transfer, baked_tables_do_the_same)
{
    const auto exposed = [](transfer& t) { on_all(t, &transfer::set_exposure, -100); };
    const auto blueless = [&](transfer& t) { exposed(t), t.set_saturation(0, 0); };
    const auto half_curve = [](transfer& t) {
        t.set_lookup_table("a", curves([](int i) { return cineon_code_to_linear(i % 1024) / 4; }));
    };
    // Blue turns into its luma on all three, in linear light as in the composition.
    const auto without_blue = [](double grey) -> std::array<double, 3> {
        return {grey * 1.0722, grey * 1.0722, grey * 0.0722};
    };
    const struct {
        const char* name;
        std::function<void(transfer&)> change;
        bool cube;
        std::array<double, 3> white; // linear red, green, blue of film white
    } cases[] = {
        {"neutral", [](transfer&) {}, false, {1, 1, 1}},
        {"exposure", exposed, false, {0.5, 0.5, 0.5}},
        {"hue and saturation need a cube", blueless, true, without_blue(0.5)},
        {"1D table", [&](transfer& t) { half_curve(t), exposed(t); }, false, {0.125, 0.125, 0.125}},
        {"a 1D table goes into the cube", [&](transfer& t) { half_curve(t), blueless(t); }, true,
         without_blue(0.125)},
        {"3D table",
         [&](transfer& t) { t.set_lookup_table("a", cube([](int) { return 0.5; })), exposed(t); },
         true,
         {0.25, 0.25, 0.25}},
        {"off", [&](transfer& t) { blueless(t), t.set_disable_cc(true); }, false, {1, 1, 1}},
    };
    for (const auto& c : cases) {
        const lookup_table baked = with(c.change).bake_lookup_table(false, true);
        EXPECT_EQ(baked.table_3d() != nullptr, c.cube) << c.name;
        const std::array<double, 3> white = shown(baked, 685);
        for (std::size_t i = 0; i < 3; ++i)
            EXPECT_NEAR(white[i], c.white[i], c.cube ? 0.02 : 1e-6) << c.name;
    }
}

TEST(transfer, baked_tables_take_the_light_of_encoded_sources)
{
    for (const int saturation : {100, 99}) { // curves, and a cube
        const transfer tf = with([=](transfer& t) {
            on_all(t, &transfer::set_exposure, -100);
            t.set_saturation(0, saturation);
        });
        for (const bool srgb_source : {false, true})
            EXPECT_NEAR(shown(tf.bake_lookup_table(srgb_source, true), 512)[0],
                        cineon_code_to_linear(512) / 2, 2e-3);
    }
}

TEST(transfer, table_alone_takes_the_chosen_colour_space)
{
    transfer tf = with([](transfer& t) { on_all(t, &transfer::set_exposure, 300); });
    for (const bool srgb_source : {true, false})
        EXPECT_NEAR(tf.bake_table_only(srgb_source).table_1d()[600], cineon_code_to_linear(600), 1e-6);
    tf.set_lookup_table("a", cube([](int) { return 0.5; }));
    EXPECT_FALSE(tf.bake_table_only(true).flag_3d());
    tf.set_color_space(space::srgb);
    EXPECT_TRUE(tf.bake_table_only(false).flag_3d());
    EXPECT_NE(tf.bake_table_only(false).table_3d(), nullptr);
}

} // namespace
} // namespace img
