#include "player/views/track_area.h"

#include "player/movies/wave_context.h"
#include "player/views/composition_testing.h"

#include <gtest/gtest.h>

namespace views {
namespace {

// In a window of 1360 x 920 with the rows below its middle; frame 0 is at 196.
class rows_of_layers : public testing::Test
{
  protected:
    static constexpr ui::point origin{680, 645}, size{1360, 920};
    static constexpr int first_row = 645 + 68 + 10;

    void SetUp() override
    {
        need_fonts();
        for (int i = 0; i < 12; ++i)
            add(plain_layer(8, 8, red));
    }
    void add(track_info layer)
    {
        layer.renew_id();
        document.tracks_.push_back(std::move(layer));
    }
    ui::mouse_handler* at(ui::point place) { return area.hit_test(place, origin, size); }
    std::shared_ptr<ui::drag_handler> press(ui::point place, int button = ui::left_button)
    {
        ui::mouse_handler* const handler = at(place);
        handler->press_kind(button, place, false);
        auto drag = handler->start_drag(button, place);
        drag->begin(place);
        return drag;
    }
    bgra pixel(int x, int y)
    {
        window = img::construct_image("BGRA", 8, size.x, size.y);
        area.draw(window, origin);
        const auto i = static_cast<std::size_t>(y) * window.width + x;
        return {window.planes[0][i], window.planes[1][i], window.planes[2][i], 255};
    }

    jiv::state document;
    track_area area{document};
    img::image window = img::construct_image("BGRA", 8, size.x, size.y);
};

// Commands from elsewhere may delete layers while one is held.
TEST_F(rows_of_layers, drags_let_go_of_layers_that_are_gone)
{
    const ui::point places[] = {{400, first_row}, {196, first_row}, {1273, first_row}, {140, first_row}};
    for (const ui::point place : places) {
        for (const int button : {ui::left_button, ui::middle_button}) {
            if (button == ui::middle_button && place.x != 400) continue;
            const auto drag = press(place, button);
            document.select_layer(0);
            document.layer_delete_selected();
            const auto layers = document.tracks_;
            const ui::point end{place.x + 30, place.y};
            drag->move(end);
            drag->draw(end, window);
            drag->end(end);
            drag->cancel();
            for (int i = 0; i < document.layer_count(); ++i) {
                EXPECT_EQ(document.layer_at(i).begin, 0);
                EXPECT_EQ(document.layer_at(i).in_point(), 0);
                EXPECT_EQ(document.layer_at(i).out_point(), 250);
            }
        }
    }
}

// In a film a pixel is several frames.
TEST_F(rows_of_layers, stay_in_time_while_a_hand_trembles)
{
    const auto times = [&] {
        const track_info& layer = document.layer_at(0);
        return std::array{layer.begin, layer.in_point(), layer.out_point()};
    };
    document.set_timeline_length(10 * 1077, true);
    document.layer_at(0).retime = 5000;
    const auto before = times();
    for (const int x : {400, 196, 696}) { // the body, and the ends
        const auto drag = press({x, first_row});
        drag->move({x + 4, first_row + 3});
        drag->end({x - 4, first_row + 4});
        EXPECT_EQ(times(), before) << x;
    }
    const auto drag = press({400, first_row});
    drag->move({406, first_row});
    EXPECT_EQ(times()[0], 60);
    drag->end({401, first_row}); // it was meant, so it's exact now
    EXPECT_EQ(times()[0], 10);
}

TEST_F(rows_of_layers, scroll_with_the_selection)
{
    document.select_layer(11);
    const int last_row = first_row + 20 * 9; // there is room for ten
    press({400, last_row});
    EXPECT_EQ(document.selected_layer_index(), 11);
    at({400, last_row})->wheel({400, last_row}, 240, ui::vertical_wheel);
    EXPECT_EQ(document.selected_layer_index(), 9);
    const auto thumb = press({1285, 900});
    thumb->move({1285, 913});
    EXPECT_EQ(document.selected_layer_index(), 9);
    thumb->move({1285, 0});
    thumb->end({1285, 0});
    EXPECT_EQ(document.selected_layer_index(), 9);
}

TEST_F(rows_of_layers, say_what_is_wrong_with_a_frame_over_its_mark)
{
    track_info& layer = document.layer_at(0);
    layer.source_type = ti_source_type::sequence;
    layer.retime = 1;
    for (const int frames : {250, 10000}) { // one frame has several columns, then one column several frames
        layer.frames = frames;
        document.set_timeline_length(frames, false);
        const int missing = frames / 5 * 2 + 3;
        layer.names.edit().resize(frames);
        layer.held.frame_states.assign(frames, frame_state_type::absent);
        layer.held.frame_states[missing] = frame_state_type::no_image;
        layer.held.frame_faults = {{missing, "\"f.0100.png\": Read Error\n"}};
        const auto column = [&](int frame) { return 196 + 1077 * (2 * frame + 1) / (2 * frames); };
        const auto tells = [&](int frame) {
            const ui::point place{column(frame), first_row};
            return at(place)->hint(place).find(u"Read Error") != std::u16string::npos;
        };
        EXPECT_TRUE(tells(missing)) << frames;
        EXPECT_FALSE(tells(missing / 2)) << frames;
        EXPECT_EQ(pixel(column(missing), first_row + 7), (bgra{24, 20, 119, 255})) << frames;
    }
}

// Layers from files may be of any length and lie anywhere.
TEST_F(rows_of_layers, sound_is_shown_wherever_its_layer_lies)
{
    std::vector<unsigned char> samples(48000 * 4 * 10);
    for (std::size_t i = 1; i < samples.size(); i += 2)
        samples[i] = 127;
    track_info& layer = document.layer_at(0);
    layer.audio_clip = make_wave_context(output_wave_format, samples);
    layer.fpcs = 2500;
    layer.frames = 250;
    layer.retime = 1;
    const bgra played{64, 64, 64, 255}, repeated{112, 100, 88, 255};
    EXPECT_EQ(pixel(700, first_row), played);
    layer.set_loop_count(1'000'000);
    layer.begin = -100'000'000;
    EXPECT_EQ(pixel(600, first_row), repeated);
    EXPECT_LE(layer.held.waveform_peaks.size(), 1078);
    layer.begin = INT32_MAX;
    EXPECT_NE(pixel(700, first_row), repeated);
}

} // namespace
} // namespace views
