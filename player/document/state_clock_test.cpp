#include "player/document/state.h"

#include <gtest/gtest.h>

namespace {

using jiv::state;
using enum state::repeat_type;

// A work area of ten frames at 100 frames a second: a heartbeat of n / 100 seconds is n frames long.
state playing(state::repeat_type repeat, bool forward, double time)
{
    state document;
    document.set_work_area_begin(10);
    document.set_work_area_end(20);
    document.set_fpcs(10000);
    document.can_drop_frames_ = true;
    document.repeat_ = repeat;
    document.tm_t_ = time;
    document.forward_ = forward;
    document.playing_ = true;
    return document;
}

TEST(clock, turns_wraps_or_stops_at_the_ends_of_the_work_area)
{
    const struct {
        state::repeat_type repeat;
        bool forward;
        double time, frames;
        double then;
        bool plays, plays_forward;
    } cases[] = {
        {none, true, 18.5, 1, 19.5, true, true},
        {none, true, 19.5, 1, 20, false, true},
        {none, false, 10.4, 1, 10, false, false},
        {loop, true, 19.5, 1, 10.5, true, true},
        {loop, true, 19, 1, 10, true, true},
        {loop, false, 10.25, 1, 19.25, true, false},
        {ping_pong, true, 19.5, 0.75, 19.75, true, false},
        {ping_pong, false, 10.25, 1, 10.75, true, true},
        // From outside, the first step starts at an end.
        {loop, true, 5, 1, 11, true, true},
        {loop, false, 5, 1, 19, true, false},
        {none, true, 200, 1, 11, true, true},
        // After a stall, the time is where it would be without one.
        {loop, true, 11, 94, 15, true, true},
        {loop, false, 11, 94, 17, true, false},
        {ping_pong, true, 11, 95, 14, true, false},
        {ping_pong, true, 11, 85, 16, true, true},
        {ping_pong, false, 11, 95, 16, true, false},
        {none, true, 11, 5000, 20, false, true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << int(c.repeat) << " from " << c.time << " by " << c.frames);
        state document = playing(c.repeat, c.forward, c.time);
        document.advance_playback(c.frames / 100, false);
        EXPECT_NEAR(document.time(), c.then, 1e-9);
        EXPECT_EQ(document.playing(), c.plays);
        EXPECT_EQ(document.forward(), c.plays_forward);
    }
}

TEST(clock, never_shows_a_frame_outside_a_loop)
{
    for (const bool forward : {true, false}) {
        state document = playing(loop, forward, 15);
        for (int i = 0; i < 100000; i++) {
            document.advance_playback(0.001, false);
            ASSERT_GE(document.time(), 10);
            ASSERT_LT(document.time(), 20);
        }
    }
}

TEST(clock, shows_every_frame_unless_some_may_be_dropped)
{
    state document = playing(loop, true, 10);
    document.set_fpcs(2500);
    document.advance_playback(0.1, false);
    EXPECT_DOUBLE_EQ(document.time(), 12.5);
    document.can_drop_frames_ = false;
    document.advance_playback(0.1, false);
    EXPECT_DOUBLE_EQ(document.time(), 13.5);
    document.advance_playback(0.02, false);
    EXPECT_DOUBLE_EQ(document.time(), 14);
    document.advance_playback(0.1, true); // somebody drags
    document.advance_playback(0, false);
    EXPECT_DOUBLE_EQ(document.time(), 14);
}

TEST(clock, starts_again_from_the_other_end_when_it_had_stopped_there)
{
    state document = playing(none, true, 20);
    document.playing_ = false;
    document.toggle_play_forward();
    EXPECT_TRUE(document.playing_forward());
    EXPECT_EQ(document.time(), 10);
    document.toggle_play_forward();
    EXPECT_FALSE(document.playing());
    document.toggle_play_backward();
    EXPECT_TRUE(document.playing_backward());
    EXPECT_EQ(document.time(), 20);

    document = playing(none, true, 20);
    document.playing_ = false;
    document.toggle_pause();
    EXPECT_TRUE(document.playing_forward());
    EXPECT_EQ(document.time(), 10);
    document.toggle_pause();
    document.toggle_pause();
    EXPECT_EQ(document.time(), 10);
}

} // namespace
