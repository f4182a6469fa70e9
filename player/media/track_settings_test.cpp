#include "player/media/layer_info_text.h"
#include "player/media/source_versions.h"
#include "player/media/stored_colors.h"
#include "player/media/track_info.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

TEST(track_settings, color_values_are_stored_in_the_units_of_the_transfer)
{
    track_info layer;
    layer.set_gain_rgb({0.004, 1, 1});
    EXPECT_EQ(layer.tf.gain(2), 0);
    EXPECT_EQ(layer.tf.gain(0), 100);
    EXPECT_FALSE(layer.gain_linked);
    EXPECT_EQ(layer.transfer_no_cc.gain(2), 0); // what is derived follows

    layer.set_gamma_rgb({2, 2, 2});
    EXPECT_EQ(layer.tf.gamma(1), 50);
    EXPECT_TRUE(layer.gamma_linked);
    EXPECT_EQ(layer.inverse_gamma_rgb(), (split_cc_value{2, 2, 2}));
    layer.set_gamma_rgb({0, 1e30, 1});
    EXPECT_EQ(layer.tf.gamma(2), 10000);
    EXPECT_EQ(layer.tf.gamma(1), 1);

    layer.set_saturation_rgb({-150, -100, 0});
    EXPECT_EQ(layer.saturation_rgb(), (split_cc_value{-100, -100, 0}));

    layer.set_exposure_rgb({1.5, -0.25, 0});
    layer.set_exposure_rgb({NAN, 0, 0});
    layer.set_exposure_rgb({0, 0, INFINITY});
    EXPECT_EQ(layer.exposure_rgb(), (split_cc_value{1.5, -0.25, 0}));

    layer.set_lift_channel(-1, 7);
    layer.set_lift_channel(0, 8);
    EXPECT_TRUE(layer.lift_linked);
    EXPECT_FALSE(layer.update_lift_linked());
}

TEST(track_settings, hues_go_round)
{
    const struct {
        double angle;
        int hue;
    } cases[] = {{190, -170}, {-190, 170}, {540, 180}, {180, 180}, {-180, -180}, {-540, -180}, {0.4, 0}};
    for (const auto& c : cases)
        EXPECT_EQ(normalize_hue(c.angle), c.hue) << c.angle;
    EXPECT_LE(std::abs(normalize_hue(1e300)), 180);
    EXPECT_LE(std::abs(normalize_hue(-1e300)), 180);
}

TEST(track_settings, a_new_size_takes_the_crop_along)
{
    track_info text;
    text.source_type = ti_source_type::text;
    text.set_dimensions(200, 100);
    text.crop_xy = {10, 4};
    text.crop_wh = {81, 50};
    text.set_width(100);
    EXPECT_EQ(text.crop_xy, (math::point2<std::int32_t>{5, 4}));
    EXPECT_EQ(text.crop_wh, (math::point2<std::int32_t>{41, 50}));
    text.set_width(-5);
    EXPECT_EQ(text.width, 0);

    track_info image;
    image.source_type = ti_source_type::image;
    image.set_width(100);
    EXPECT_EQ(image.width, 0);
}

TEST(track_settings, fades_rise_and_fall_by_frames)
{
    track_info layer;
    layer.source_type = ti_source_type::sequence;
    layer.frames = 20;
    layer.begin = 100;
    layer.fade_in = 4;
    layer.fade_out = 1;
    const struct {
        double time;
        int opacity;
    } cases[] = {{99, 0}, {100, 20}, {100.9, 20}, {103, 80}, {104, 100}, {118, 100}, {119, 50}, {120, 0}};
    for (const auto& c : cases)
        EXPECT_EQ(layer.opacity_at(c.time), c.opacity) << c.time;
}

TEST(track_settings, out_points_snap_to_whole_cycles)
{
    track_info layer;
    layer.source_type = ti_source_type::sequence;
    layer.frames = 100;
    for (const auto& [out, cycles] : {std::pair(260, 3), std::pair(90, 1), std::pair(149, 1)}) {
        layer.set_out_point(out);
        layer.snap_out_point_to_cycles();
        EXPECT_EQ(layer.out_point(), 100 * cycles) << out;
    }
}

TEST(track_settings, a_layer_gets_its_first_name_back)
{
    track_info layer;
    layer.name = "shot.exr";
    layer.set_name("");
    EXPECT_EQ(layer.name, "shot.exr");
    layer.set_name("sky");
    layer.set_name("clouds");
    layer.set_name("");
    EXPECT_EQ(layer.name, "shot.exr");
}

TEST(track_settings, labels_tell_layer_channels_and_version)
{
    track_info layer;
    layer.source_type = ti_source_type::sequence;
    layer.path = "/shots/wide/";
    layer.names = std::vector<std::string>{"a.1.exr", "a.2.exr"};
    layer.frames = 2;
    layer.name = "a.#.exr";
    layer.layers = {{2, 0, "diffuse"}};
    layer.select_image_layer_index(7);
    EXPECT_EQ(layer.display_name(), "a.#.exr");
    layer.select_image_layer_name("diffuse");
    layer.channels = channel_view::b_hidden;
    layer.versions = {"v1", "v2"};
    layer.version = "v2";
    EXPECT_EQ(layer.label_at(1), u"wide/a.2.exr [diffuse] [RG] [v2]");
    EXPECT_EQ(layer.label_at(2), u"a.#.exr [diffuse] [RG] [v2]");

    layer.width = 1920;
    layer.height = 1080;
    layer.fpcs2 = 2500;
    EXPECT_EQ(layer_info_text(layer, {.time = 1}),
              u"a.#.exr, ti_st_sequence, 2 ti_frames, 1920x1080, 25.00 fps\n\n/shots/wide/a.2.exr");
}

TEST(track_settings, the_cache_tells_of_frames_by_name)
{
    const auto forgets = [](ti_source_type type, const std::string& name) {
        track_info layer;
        layer.source_type = type;
        layer.path = type == ti_source_type::sequence ? "/a/" : "/a/b.mov";
        layer.names = std::vector<std::string>{"f.08.png", "f.09.png", "f.10.png", "extra.png"};
        layer.held.frame_states.assign(4, frame_state_type::available);
        layer.forget_cached_frame(name);
        std::string states;
        for (const frame_state_type state : layer.held.frame_states)
            states += state == frame_state_type::unknown ? '?' : '-';
        return states;
    };
    using enum ti_source_type;
    EXPECT_EQ(forgets(sequence, "/a/f.09.png"), "-?--");
    EXPECT_EQ(forgets(sequence, "/a/extra.png"), "---?");
    EXPECT_EQ(forgets(sequence, "/b/f.09.png"), "----");
    EXPECT_EQ(forgets(ffmpeg, "/a/b.mov\\F,2"), "--?-");
    EXPECT_EQ(forgets(ffmpeg, "/a/b.mov\\I,2"), "----");
    EXPECT_EQ(forgets(ffmpeg, "/a/b.mov\\F,-2"), "----");
    EXPECT_EQ(forgets(ffmpeg, "/a/b.mov\\F,99999999999999999999"), "----");
    EXPECT_EQ(forgets(image, "/a/b.mov"), "?---");
}

TEST(track_settings, values_of_a_damaged_composition_do_no_harm)
{
    track_info layer;
    layer.id = INT32_MAX;
    layer.source_type = ti_source_type::sequence;
    layer.names = std::vector<std::string>{"a.png", "b.png"};
    layer.frames = INT32_MAX;
    layer.fpcs = -5;
    layer.begin = INT32_MAX;
    layer.retime = NAN;
    layer.send_f = 1e300;
    layer.sbegin_f = -INFINITY;
    layer.width = layer.height = 1 << 30;
    layer.ck_primary = {true, {}, 1 << 20, -7};
    layer.aspect = 0;
    layer.scale_x = 0;
    layer.fade_out = -1;
    layer.finish_reading();
    EXPECT_LT(layer.id, INT32_MAX);
    EXPECT_EQ(layer.frames, 2);
    EXPECT_EQ(layer.held.frame_states.size(), 2u);
    EXPECT_EQ(layer.fpcs, 0); // the composition's
    EXPECT_EQ(layer.length(), 2);
    EXPECT_EQ(layer.width, 0);
    EXPECT_EQ(layer.ck_primary.slope, 42);
    EXPECT_EQ(layer.ck_primary.tolerance, 0);
    EXPECT_FALSE(layer.uniform_scale);
    EXPECT_GT(layer.timeline_end(), layer.begin);
    EXPECT_EQ(layer.opacity_at(layer.begin), 100);

    track_info sound; // an ordinary layer stays as it is
    sound.source_type = ti_source_type::image;
    sound.frames = 1;
    sound.retime = 25;
    sound.send_f = 2.5;
    sound.fpcs = 2997;
    const std::int32_t id = sound.id;
    sound.finish_reading();
    EXPECT_EQ(sound.id, id);
    EXPECT_EQ(sound.out_point(), 63);
    EXPECT_EQ(sound.fpcs, 2997);
}

} // namespace
