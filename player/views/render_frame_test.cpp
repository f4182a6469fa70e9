/*
 * Renders small compositions and compares single pixels, or whole pictures, with values worked out
 * by hand or with another rendering. The fixture holds one document: tests add layers to it,
 * change its settings and render again, so settings stay in force until a test resets them or
 * replaces the document. Layers are centred in the picture, which makes most expected positions
 * half the picture minus half the layer. Mixing happens in linear light, while the expected bytes
 * are gamma encoded, so half of full light reads as 188.
 */
#include "player/views/render_frame.h"

#include "player/base/parallel.h"
#include "player/views/composition_testing.h"

#include <gtest/gtest.h>

#include <chrono>
#include <numeric>
#include <random>

namespace views {
namespace {

// Every pixel differs: blue counts columns, green counts rows.
bgra numbered(int x, int y)
{
    // The bytes hold out up to coordinate 15; from 16 on, 100 + 10 * 16 = 260 would wrap around.
    return {static_cast<std::uint8_t>(100 + 10 * x), static_cast<std::uint8_t>(100 + 10 * y), 0, 255};
}

class render : public testing::Test
{
  protected:
    // Layers are given from the top to the bottom.
    track_info& add(track_info layer)
    {
        // The reference is to the layer inside the document, so changes made through it show in
        // the next rendering.
        document.tracks_.push_back(std::move(layer));
        return document.tracks_.back();
    }
    img::image_fp rendered(int width, int height, bool with_alpha = true, double time = 0)
    {
        // The last argument of render_frame is false, so pan and safe areas take part as they do
        // in the preview.
        img::image_fp out = img::construct_image_fp(width, height, with_alpha);
        render_frame(document, out, time, false);
        return out;
    }
    // Each call renders a whole picture, so changes to the document since the last call are seen.
    bgra pixel(int width, int height, int x, int y) { return pixel_at(rendered(width, height), x, y); }

    jiv::state document;
};

TEST_F(render, half_of_one_colour_over_another)
{
    add(plain_layer(64, 64, blue)).opacity = 50;
    add(plain_layer(64, 64, red));
    const img::image_fp out = rendered(64, 64);
    // Both corners and the middle are read, to catch bands or edges that are treated differently.
    for (const int at : {0, 31, 63})
        EXPECT_EQ(pixel_at(out, at, at), (bgra{188, 0, 188, 255}));
}

// Columns and rows of the layer that are seen in the upper left corner and in the next pixels.
TEST_F(render, places_layers)
{
    struct placed {
        const char* what;
        std::function<void(jiv::state&, track_info&)> set;
        std::vector<int> columns; // of the layer, along the first row
        std::vector<int> rows;    // down the first column
    };
    // The lists follow from centring. At zoom 2 the 8 columns become 16 and start at -4, so the
    // first one seen is stretched column 4, which is 4 / 2 = 2 of the layer. At zoom 3 they start
    // at -8, and 8 / 3 is 2, with columns 9 to 11 showing 3. At half size every other column is
    // left out.
    const std::vector<placed> cases{
        {"as it is", [](auto&, auto&) {}, {0, 1, 2, 3, 4, 5, 6, 7}, {0, 1, 2, 3, 4, 5}},
        {"moved",
         [](auto&, auto& l) {
             l.pos = {-2, -1};
         },
         {2, 3, 4, 5, 6, 7},
         {1, 2, 3, 4, 5}},
        {"panned",
         [](auto& d, auto&) {
             d.set_pan({-2, -1});
         },
         {2, 3, 4, 5, 6, 7},
         {1, 2, 3, 4, 5}},
        {"flipped",
         [](auto&, auto& l) { l.flip_x = l.flip_y = true; },
         {7, 6, 5, 4, 3, 2, 1, 0},
         {5, 4, 3, 2, 1, 0}},
        {"twice as large",
         [](auto& d, auto&) { d.set_zoom(2); },
         {2, 2, 3, 3, 4, 4, 5, 5},
         {1, 2, 2, 3, 3, 4}},
        {"three times, each column as wide as the others",
         [](auto& d, auto&) { d.set_zoom(3); },
         {2, 3, 3, 3, 4, 4, 4, 5},
         {2, 2, 2, 3, 3, 3}},
        {"half as large",
         [](auto&, auto& l) {
             l.scale_x = l.scale_y = 50;
             l.pos = {-2, -2};
         },
         {0, 2, 4, 6},
         {0, 2, 4}},
    };
    for (const placed& c : cases) {
        // A new document drops the zoom and pan of the case before.
        document = jiv::state();
        c.set(document, add(picture_layer(8, 6, numbered)));
        const img::image_fp out = rendered(8, 6);
        // The lists may be shorter than the picture: a layer moved by -2 ends two columns before
        // the right edge.
        for (std::size_t i = 0; i < c.columns.size(); ++i)
            EXPECT_EQ(pixel_at(out, int(i), 0)[0], 100 + 10 * c.columns[i]) << c.what << ", column " << i;
        for (std::size_t i = 0; i < c.rows.size(); ++i)
            EXPECT_EQ(pixel_at(out, 0, int(i))[1], 100 + 10 * c.rows[i]) << c.what << ", row " << i;
    }
}

// The brush is two pixels wide: paint is to the left and right of its point.
TEST_F(render, shows_paint_where_the_pointer_was)
{
    const struct {
        const char* what;
        void (*set)(track_info& layer);
        std::vector<int> columns;
    } cases[] = {
        {"as it is", [](track_info&) {}, {17, 18}},
        {"mirrored", [](track_info& l) { l.flip_x = l.flip_y = true; }, {17, 18}},
        {"moved",
         [](track_info& l) {
             l.pos = {3, 1};
         },
         {17, 18}},
        {"moved and mirrored", [](track_info& l) { l.pos.x = 3, l.flip_x = true; }, {17, 18}},
        {"twice as wide", [](track_info& l) { l.scale_x = 200; }, {16, 17, 18, 19}},
        {"of wide pixels", [](track_info& l) { l.aspect = 2; }, {16, 17, 18, 19}},
    };
    for (const auto& c : cases) {
        document = jiv::state();
        document.add_brush_layer(8, 8, 250);
        // The layer is changed before painting, because the pointer's position has to be taken
        // back through its move, mirroring and scale. Point 2 is right of the middle, at 16 + 2 =
        // 18, so a brush of two pixels covers columns 17 and 18 however the layer is moved or
        // mirrored. Twice as wide, it covers 16 to 19.
        c.set(document.layer_at(0));
        document.paint_brush_at(2, 0, false);
        const img::image_fp out = rendered(32, 32);
        std::vector<int> columns;
        // The point is at height 0, between rows 15 and 16, so paint has to be in both.
        for (int x = 0; x < 32; ++x)
            if (pixel_at(out, x, 15)[3] != 0 && pixel_at(out, x, 16)[3] != 0) columns.push_back(x);
        EXPECT_EQ(columns, c.columns) << c.what;
    }
}

TEST_F(render, columns_between_pixels_are_mixed_in_quarters)
{
    // Bytes 0 and 255 become exactly 0 and 1 in light, which allows comparing the mixture without
    // tolerance.
    const auto ramp = [](int x, int) {
        const auto value = static_cast<std::uint8_t>(x == 0 ? 0 : 255);
        return bgra{value, value, value, 255};
    };
    track_info& layer = add(picture_layer(2, 1, ramp));
    layer.scale_x = 150; // columns at 0, 2/3 and 4/3 of a pixel
    // 2/3 of a pixel is 0xaaab in 16.16 fixed point, and keeping its two highest bits leaves
    // 0x8000, a share of 0.5. The column at 4/3 is already the last of the source and isn't mixed.
    const std::vector<float> expected{0, 0.5f, 1};
    const auto blues = [&] {
        const img::image_fp out = rendered(3, 1);
        return std::vector<float>(out.planes[0].begin(), out.planes[0].end());
    };
    EXPECT_EQ(blues(), expected);
    layer.flip_x = true;
    EXPECT_EQ(blues(), (std::vector<float>{1, 0.5f, 0}));
}

TEST_F(render, shows_what_crop_and_mask_leave)
{
    // Where no layer shows, the colour planes keep this white while alpha is 0, which is why the
    // expected pixels outside are white with alpha 0.
    document.set_back_color_value({255, 255, 255, 255});
    track_info& layer = add(plain_layer(16, 16, red));
    layer.crop = true;
    layer.crop_wh = {8, 4};
    // The middle 8, 8 moves to 10, 8, so 8 x 4 pixels leave columns 6 to 13 and rows 6 to 9. The
    // checks look at both sides of these edges.
    layer.crop_xy = {2, 0};
    const img::image_fp cropped = rendered(16, 16);
    EXPECT_EQ(pixel_at(cropped, 6, 6), red);
    EXPECT_EQ(pixel_at(cropped, 13, 9), red);
    EXPECT_EQ(pixel_at(cropped, 5, 6), (bgra{255, 255, 255, 0}));
    EXPECT_EQ(pixel_at(cropped, 14, 9), (bgra{255, 255, 255, 0}));
    EXPECT_EQ(pixel_at(cropped, 8, 10), (bgra{255, 255, 255, 0}));

    layer.crop = false;
    // In a picture of 20 x 20 the mask covers 2 to 17, just like the unscaled layer. Only at 200
    // percent does the layer reach beyond it, so that pixel 1, 2 shows the mask's cut.
    document.set_mask_size(16, 16);
    document.set_mask_type(jiv::state::mask_type_t::crop);
    const img::image_fp masked = rendered(20, 20); // the layer fills it
    EXPECT_EQ(pixel_at(masked, 2, 2), red);
    layer.scale_x = layer.scale_y = 200;
    EXPECT_EQ(pixel(20, 20, 2, 2), red);
    EXPECT_EQ(pixel(20, 20, 1, 2), (bgra{255, 255, 255, 0}));
}

TEST_F(render, layers_show_between_their_in_and_out_points)
{
    track_info& layer = add(plain_layer(4, 4, white));
    layer.begin = 10;
    layer.fade_in = 3;
    // Alpha of a lone opaque layer equals its strength. A fade of 3 frames rises in quarters:
    // frame 10 has 1/4, frame 12 has 3/4, and frame 13 is the first at full strength.
    const auto level = [&](double time) { return rendered(4, 4, true, time).planes[3][0]; };
    EXPECT_EQ(level(9), 0);
    EXPECT_FLOAT_EQ(level(10), 0.25f);
    EXPECT_FLOAT_EQ(level(12), 0.75f);
    EXPECT_EQ(level(13), 1);

    document.frame_base_ = 1;
    // The fraction of the time is dropped and the base added: 30 + 1 = 31, which at 25 frames per
    // second is one second and 6 frames.
    const img::image_fp out = rendered(4, 4, true, 30.5);
    EXPECT_EQ(out.frame, 31);
    EXPECT_EQ(img::timecode_to_string(out.timecode).substr(0, 11), "00:00:01:06");
    EXPECT_EQ(out.rate_num, 2500);
}

TEST_F(render, merges_the_views_of_two_eyes)
{
    using enum jiv::state::stereo_view_type;
    // Both layers take the same place, so the colour of a pixel tells which eye's view it comes
    // from.
    add(plain_layer(4, 4, green)).target_view = target_view_type::left;
    add(plain_layer(4, 4, blue)).target_view = target_view_type::right;
    const auto at = [&](int x, int y) { return pixel(4, 4, x, y); };
    EXPECT_EQ(at(1, 1), green);
    document.target_view_ = target_view_type::right;
    EXPECT_EQ(at(1, 1), blue);

    document.target_view_ = target_view_type::both;
    // Blue and green come from the right eye, and red is a weighted sum of the left eye's colours:
    // full green gives 0.7 of the light, which is 218. With the eyes switched, full blue gives
    // 0.3, which is 149.
    EXPECT_EQ(at(1, 1), (bgra{255, 0, 218, 255})); // red and cyan glasses
    document.switch_views_ = true;
    EXPECT_EQ(at(1, 1), (bgra{0, 255, 149, 255}));
    document.switch_views_ = false;
    document.stereo_view_ = interlaced;
    // Even rows belong to the left eye and odd ones to the right.
    for (const int y : {0, 1, 2, 3})
        EXPECT_EQ(at(0, y), y % 2 ? blue : green);
    document.stereo_view_ = checkerboard;
    EXPECT_EQ(at(1, 1), green);
    EXPECT_EQ(at(2, 1), blue);
    document.stereo_view_ = anaglyph_gm;
    EXPECT_EQ(at(1, 1), (bgra{172, 220, 0, 255}));
}

TEST_F(render, halves_of_a_side_by_side_frame_go_to_their_eyes)
{
    // The width is odd on purpose: half of 9 is 4 columns, so the left eye must get green alone.
    const auto halves = [](int x, int) { return x < 4 ? green : blue; };
    track_info& layer = add(picture_layer(9, 2, halves));
    for (const auto kind : {target_view_type::side_by_side_full, target_view_type::side_by_side_half}) {
        layer.target_view = kind;
        document.target_view_ = target_view_type::left;
        EXPECT_EQ(pixel(4, 2, 0, 0), green);
        // A half of 4 columns covers 2 to 5 of a picture 8 wide and leaves column 0 transparent.
        // The half-width kind is stretched to twice that and reaches it.
        EXPECT_EQ(pixel(8, 2, 0, 0)[3],
                  kind == target_view_type::side_by_side_half ? 255 : 0); // twice as wide
        document.target_view_ = target_view_type::right;
        EXPECT_EQ(pixel(4, 2, 3, 1), blue);
    }
}

TEST_F(render, compares_layers_side_by_side)
{
    for (const bgra& color : {red, green, blue, white}) {
        track_info& layer = add(plain_layer(16, 16, color));
        layer.comparison_letter = static_cast<std::int16_t>(document.layer_count() - 1);
    }
    document.layer_at(1).pos = {100, 100}; // all take the place of the first
    document.rebuild_comparison_slots();
    document.set_comparison_state(jiv::img_comparison::state_t::abcd, true);
    // The split is measured from the middle 10, 10, so the parts meet between columns 5 and 6 and
    // between rows 11 and 12.
    document.comparison_split_ = {-4, 2};
    const img::image_fp quarters = rendered(20, 20);
    EXPECT_EQ(pixel_at(quarters, 5, 11), red);
    EXPECT_EQ(pixel_at(quarters, 6, 11), green);
    EXPECT_EQ(pixel_at(quarters, 5, 12), blue);
    EXPECT_EQ(pixel_at(quarters, 6, 12), white);
    // The layers cover 2 to 17 of the picture; comparing them doesn't fill the margin.
    EXPECT_EQ(pixel_at(quarters, 1, 1)[3], 0);

    document.set_comparison_state(jiv::img_comparison::state_t::ab_vertical, true);
    EXPECT_EQ(pixel(20, 20, 3, 11), red);
    EXPECT_EQ(pixel(20, 20, 3, 12), green);
    // Without a layer in slot A the next one gives the place.
    document.assign_comparison_slot(document.layer_at(0).id, -1);
    // The layer at 100, 100 now gives the place, with its middle at 120 + 100 = 220. The split
    // lies 2 below that, so row 222 is the first that shows green.
    EXPECT_EQ(pixel(240, 240, 220, 222), green);
}

TEST_F(render, a_neutral_adjustment_changes_nothing_and_others_leave_the_alpha_alone)
{
    track_info grade;
    grade.source_type = ti_source_type::adjustment;
    grade.frames = 1;
    grade.retime = 250;
    grade.width = grade.height = 8;
    grade.visible = true;
    const auto half = [](int x, int) { return x < 4 ? blue : bgra{0, 0, 0, 255}; };

    track_info mask = picture_layer(8, 8, half);
    // The mask is hidden itself but still serves as the alpha source. Its blue is 1 in columns 0
    // to 3 and 0 in the others, which limits the adjustment to the left half.
    mask.visible = false;
    grade.alpha_source_id = mask.id;
    grade.alpha_source_channel = alpha_source_channel::blue;
    add(grade);
    add(mask);
    add(picture_layer(8, 8, [](int, int) { return bgra{0, 0, 188, 255}; }));

    const auto red_at = [&](int x) { return pixel(8, 8, x, 4)[2]; };
    EXPECT_EQ(red_at(1), 188);
    EXPECT_EQ(red_at(6), 188);
    // One stop down halves the light: 188 is 0.5, and 0.25 is encoded as 137. At 50 percent
    // opacity the result is the mean of both, 0.375, or 165.
    document.layer_at(0).set_exposure_rgb({-1, -1, -1});
    EXPECT_EQ(red_at(1), 137); // half the light
    EXPECT_EQ(red_at(6), 188); // where the mask is 0
    document.layer_at(0).opacity = 50;
    EXPECT_EQ(red_at(1), 165);
    document.layer_at(0).invert_color = true;
    document.layer_at(0).alpha_source_id = 0;
    document.layer_at(0).opacity = 100;
    // Inversion follows exposure: red goes from 0.25 to 0.75, which is 225, and the colours that
    // were 0 become full. Alpha stays as it was.
    EXPECT_EQ(pixel(8, 8, 1, 4), (bgra{255, 255, 225, 255}));
    // In a picture 10 wide the layers begin at column 1, so column 0 has nothing to adjust and
    // stays transparent.
    EXPECT_EQ(pixel(10, 8, 0, 4)[3], 0);

    // This removes the picture at the bottom. An adjustment with nothing under it must not make
    // pixels opaque, at full opacity or in a mixture.
    document.tracks_.pop_back();
    for (const int opacity : {100, 50}) {
        document.layer_at(0).opacity = opacity;
        EXPECT_EQ(pixel(8, 8, 1, 4)[3], 0);
    }
}

// Exports need all pixels and clean colours, whatever the preview is set to.
TEST_F(render, patterns_show_only_in_pictures_without_alpha)
{
    add(plain_layer(4, 4, red));
    document.grid_ = true;
    // The layer covers only 18 to 21, so index 20, which is in the first row, shows what lies
    // behind the content.
    EXPECT_EQ(rendered(40, 40, true).planes[0][20], 0);
    EXPECT_GT(rendered(40, 40, false).planes[0][20], 0); // a line through the middle
    EXPECT_EQ(pixel_at(rendered(40, 40, false), 20, 20), red);
}

TEST_F(render, safe_areas_are_for_the_window_alone)
{
    add(plain_layer(40, 40, red));
    const img::image_fp plain = rendered(40, 40);
    document.layer_at(0).safe_area = true;
    img::image_fp saved = img::construct_image_fp(40, 40, true);
    // With for_mask set the marks are left out, and the picture has to equal the plain one
    // exactly. The last check proves that the marks would have shown otherwise.
    render_frame(document, saved, 0, true);
    EXPECT_TRUE(saved.planes == plain.planes);
    EXPECT_FALSE(rendered(40, 40).planes == plain.planes);
}

TEST_F(render, positions_and_factors_may_be_anything)
{
    document.grid_ = true;
    track_info& layer = add(picture_layer(300, 3, [](int x, int) { return x < 150 ? green : blue; }));
    layer.border = layer.safe_area = true;
    // The time limit catches loops that run over the whole stretched size instead of the part that
    // is seen. The picture is returned for further checks.
    const auto finished_soon = [&](const char* what) {
        const auto start = std::chrono::steady_clock::now();
        const img::image_fp out = rendered(64, 64, false);
        EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(5)) << what;
        return out;
    };
    document.set_pan({-1000000000, 2000000000});
    finished_soon("panned away");
    document.set_pan({0, 0});
    layer.crop = true;
    layer.crop_xy = {INT32_MIN, INT32_MAX};
    layer.crop_wh = {INT32_MAX, INT32_MIN};
    finished_soon("cropped to nothing");
    layer.crop = false;
    // Marks and outline are switched off so that they can't cover the pixels whose colours are
    // read below.
    layer.border = layer.safe_area = false;
    // At 0.01 the 300 columns shrink to 3, and at 2e7 they would be 6e9, more than 32 bits hold.
    // For these two only the time counts. In between, the colours have to meet at the middle of
    // the picture, even when the layer is 15 million columns wide.
    for (const double zoom : {0.01, 7.5, 50000.0, 2e7}) {
        document.set_zoom(zoom);
        const img::image_fp out = finished_soon("zoomed");
        if (zoom < 1 || zoom > 1e6) continue;
        EXPECT_EQ(pixel_at(out, 20, 32), green) << zoom;
        EXPECT_EQ(pixel_at(out, 33, 32), blue) << zoom;
    }
}

// Rows are converted when they are needed. Frames that others borrow from are converted whole.
TEST_F(render, pictures_look_the_same_converted_whole_or_by_rows)
{
    const auto pattern = [](int x, int y) {
        // The casts let values wrap around, as 7 * 60 = 420 does, which gives neighbouring pixels
        // sharp differences.
        return bgra{std::uint8_t(7 * x), std::uint8_t(5 * y), std::uint8_t(x + y), std::uint8_t(255 - x)};
    };
    for (const bool graded : {false, true}) {
        for (const bool with_alpha : {false, true}) {
            track_info shown = picture_layer(61, 43, pattern, with_alpha);
            shown.target_view = target_view_type::side_by_side_full;
            if (graded) shown.set_exposure_rgb({1, 0, -1});
            if (graded) shown.set_hue_rgb({40, 40, 40});
            for (const double zoom : {1.0, 0.7, 2.0}) {
                document = jiv::state();
                document.set_zoom(zoom);
                document.target_view_ = target_view_type::both;
                shown.invert_color = shown.invert_alpha = zoom == 0.7;
                track_info borrower = plain_layer(8, 8, white);
                // The borrower uses the layer as its alpha source, which makes that be converted
                // whole, but stands too far right to be seen. The pictures can therefore be
                // compared without tolerance.
                borrower.pos.x = 1000;
                borrower.alpha_source_id = shown.id;
                document.tracks_ = {borrower, shown};
                const img::image_fp expected = rendered(50, 40);
                // The held float picture proves that the whole conversion took place; its absence
                // below proves the way by rows.
                EXPECT_TRUE(document.layer_at(1).held.current_image_fp);
                for (const track_info& layer : {shown, cached_layer(shown)}) {
                    document.tracks_ = {layer};
                    EXPECT_TRUE(rendered(50, 40).planes == expected.planes) << graded << with_alpha << zoom;
                    EXPECT_FALSE(document.layer_at(0).held.current_image_fp);
                }
            }
        }
    }
    // The cached layers have left frames in the cache, which outlives this test's document.
    flush_frame_cache();
}

TEST_F(render, looks_the_same_with_any_number_of_threads)
{
    // The fixed seed gives the same noise on each run, so a difference can be repeated.
    std::mt19937 next(5);
    const auto noise = [&](int, int) {
        const auto value = [&] { return static_cast<std::uint8_t>(next()); };
        return bgra{value(), value(), value(), value()};
    };
    document.set_zoom(0.7);
    for (int i = 0; i < 4; ++i) {
        track_info& layer = add(picture_layer(300 + i, 200, noise, i != 3));
        layer.blend_type = static_cast<img::blend_type>(i);
        layer.opacity = 100 - 10 * i;
        // The first layer serves as alpha source for all four, itself included, so threads share
        // its picture while rendering.
        layer.alpha_source_id = document.layer_at(0).id;
        layer.pos = {10 * i, i};
    }
    const img::image_fp alone = rendered(257, 131);
    const std::unique_ptr<TUtils::ThreadManager> threads(TUtils::createThreadManager());
    // The first picture is rendered before the manager is set. The pointer is cleared again after
    // the second, because the manager is destroyed at the end of this test.
    global_thread_manager = threads.get();
    const img::image_fp together = rendered(257, 131);
    global_thread_manager = nullptr;
    EXPECT_TRUE(alone.planes == together.planes);
}

TEST_F(render, an_empty_composition_shows_the_start_card)
{
    need_fonts();
    const img::image_fp out = rendered(320, 380);
    const auto inked = [&](int top, int bottom) {
        const float* const alpha = out.planes[3].data();
        // Sums alpha over full rows, with bottom exclusive, so a sum of 0 means that nothing is
        // drawn there.
        return std::accumulate(alpha + 320 * top, alpha + 320 * bottom, 0.0f);
    };
    EXPECT_GT(inked(246, 266), 50); // the name and the version, below the middle
    EXPECT_EQ(inked(300, 380), 0);
}

} // namespace
} // namespace views
