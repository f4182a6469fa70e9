#include "player/movies/audio_output.h"

#include <gtest/gtest.h>

namespace {

// A device tells the time to some milliseconds, and a busy player pushes late.
TEST(audio_clock, sound_goes_on_evenly_until_the_device_is_elsewhere)
{
    constexpr std::int64_t ms = 1'000'000;
    audio_clock clock;
    for (int request = 0; request < 300; request++) {
        const std::int64_t paused = request < 100 ? 0 : 200;
        const std::int64_t now = (1000 + request * 25 + paused) * ms;
        const std::int64_t pushed = now - request % 5 * 20 * ms;
        clock.push(pushed);
        const std::int64_t heard = now + (request % 100 == 0 ? 100 : 100 + request % 7 * 4 - 12) * ms;
        const std::int64_t taken = pushed + clock.frame_for(1200, heard) * ms / 48;
        EXPECT_NEAR(taken, now + 100 * ms, ms / 20) << request;
    }
}

} // namespace
