#include "player/document/state.h"

#include <gtest/gtest.h>

#include <limits>

namespace {

using jiv::state;

track_info layer_at(int begin, int frames)
{
    track_info layer;
    layer.source_type = ti_source_type::sequence;
    layer.begin = begin;
    layer.frames = frames;
    return layer;
}

TEST(timeline, work_area_keeps_one_frame_and_stays_inside)
{
    const struct {
        void (state::*set)(int);
        int frame, begin, end;
    } cases[] = {
        {&state::set_work_area_begin, 50, 50, 200},   {&state::set_work_area_begin, 220, 220, 221},
        {&state::set_work_area_begin, 250, 249, 250}, {&state::set_work_area_begin, -5, 0, 200},
        {&state::set_work_area_end, 150, 100, 150},   {&state::set_work_area_end, 60, 59, 60},
        {&state::set_work_area_end, 900, 100, 250},   {&state::set_work_area_end, 1, 0, 1},
        {&state::set_work_area_end, INT32_MIN, 0, 1},
    };
    for (const auto& c : cases) {
        state document;
        document.set_work_area_begin(100);
        document.set_work_area_end(200);
        (document.*c.set)(c.frame);
        EXPECT_EQ(document.work_area_begin(), c.begin) << c.frame;
        EXPECT_EQ(document.work_area_end(), c.end) << c.frame;
    }
}

TEST(timeline, work_area_snaps_to_layers)
{
    state document;
    document.work_area_begin_to_previous_in_point();
    document.work_area_to_selection();
    EXPECT_EQ(document.work_area_end(), 250);

    document.tracks_ = {layer_at(20, 30), layer_at(60, 40), layer_at(120, 30)};
    document.set_work_area_begin(70);
    document.set_work_area_end(110);
    document.work_area_begin_to_previous_in_point();
    EXPECT_EQ(document.work_area_begin(), 60);
    document.work_area_end_to_next_out_point();
    EXPECT_EQ(document.work_area_end(), 150);
    document.set_work_area_begin(5);
    document.work_area_begin_to_previous_in_point(); // nothing before: the first of all
    EXPECT_EQ(document.work_area_begin(), 20);
    document.set_selection({0, 1});
    document.work_area_to_selection();
    EXPECT_EQ(document.work_area_begin(), 20);
    EXPECT_EQ(document.work_area_end(), 100);
}

TEST(timeline, a_shorter_one_takes_time_and_work_area_along)
{
    state document;
    document.set_time(200);
    document.set_work_area_begin(100);
    document.set_timeline_length(5, false);
    EXPECT_EQ(document.timeline_length(), 10);
    EXPECT_TRUE(document.timeline_length_fixed_);
    EXPECT_EQ(document.work_area_begin(), 9);
    EXPECT_EQ(document.work_area_end(), 10);
    EXPECT_EQ(document.time(), 10);
    EXPECT_DOUBLE_EQ(document.current_position(), 9.999);
}

TEST(timeline, leading_frames_go_with_their_layers)
{
    state document;
    document.tracks_ = {layer_at(100, 50)};
    document.set_work_area_begin(30);
    document.set_time(120);
    EXPECT_EQ(document.limit_trim(245), 240);
    document.shift_frames(100);
    EXPECT_EQ(document.timeline_length(), 150);
    EXPECT_EQ(document.work_area_begin(), 0);
    EXPECT_EQ(document.work_area_end(), 150);
    EXPECT_EQ(document.time(), 20);
    EXPECT_EQ(document.layer_at(0).begin, 0);
    document.shift_frames(INT32_MIN); // as far as numbers go
    EXPECT_EQ(document.timeline_length(), INT32_MAX);
    EXPECT_LT(document.work_area_begin(), document.work_area_end());
}

TEST(timeline, steps_and_jumps)
{
    state document;
    document.playing_ = true;
    document.set_time(9.5);
    EXPECT_FALSE(document.playing());
    document.next_frame();
    EXPECT_EQ(document.time(), 11);
    document.set_time(0.4);
    document.prev_frame();
    EXPECT_EQ(document.time(), 0);
    document.last_frame();
    EXPECT_EQ(document.time(), 250);
    document.set_time(std::numeric_limits<double>::quiet_NaN());
    EXPECT_EQ(document.time(), 250);

    document.set_fpcs(2997);
    EXPECT_EQ(document.set_time_from_timecode(img::parse_timecode("00:00:05:10")), 160);
    EXPECT_EQ(document.time(), 160);
    EXPECT_LT(document.set_time_from_timecode({}), 0);
    EXPECT_EQ(document.time(), 160);
}

TEST(timeline, rates_step_through_those_of_film_and_television)
{
    const struct {
        int from, up, down;
    } cases[] = {{2300, 2398, 2200}, {2398, 2400, 2300}, {2400, 2500, 2398}, {2900, 2997, 2800},
                 {2997, 3000, 2900}, {3000, 3100, 2997}, {5900, 5994, 5800}, {6000, 6100, 5994},
                 {100, 200, 100},    {1, 100, 1}};
    for (const auto& c : cases) {
        state document;
        document.set_fpcs(c.from);
        document.fps_step_up();
        EXPECT_EQ(document.fpcs(), c.up);
        document.set_fpcs(c.from);
        document.fps_step_down();
        EXPECT_EQ(document.fpcs(), c.down);
    }
}

TEST(timeline, counters_show_frames_and_timecodes)
{
    state document;
    document.set_time(30.7);
    EXPECT_EQ(document.counter_text(), "00:00:01:05");
    EXPECT_EQ(document.counter2_text(), "0030");
    document.set_frame_base(7);
    EXPECT_EQ(document.counter2_text(), "0031");

    document.counter_type_ = state::counter_type_t::frame_from_name;
    EXPECT_EQ(document.counter_text(), "");
    track_info layer = layer_at(0, 100);
    layer.names = std::vector<std::string>(100, "shot.0042.exr");
    document.tracks_ = {layer, layer};
    EXPECT_EQ(document.counter_text(), "0042");
    document.set_selection({0, 1}); // of which?
    EXPECT_EQ(document.counter_text(), "");
}

} // namespace
