#include "player/movies/audio_output.h"

#include <gtest/gtest.h>

namespace {

// The device fills its buffers at once, starts late, and asks again whenever 0.1 s of them have sounded. At
// first the player is busy, too, and pushes nothing new.
TEST(audio_clock, sound_goes_on_evenly_however_late_it_starts)
{
    constexpr std::int64_t ms = 1'000'000;
    for (const int late : {0, 100, 700}) {
        audio_clock clock;
        std::int64_t pushed = 0, last = 0;
        for (int request = 0; request < 300; request++) {
            const std::int64_t now = (request < 3 ? 0 : late + (request - 3) * 100) * ms;
            if (request > 20) pushed = now - request % 5 * 20 * ms;
            clock.push(pushed);
            const std::int64_t heard = pushed + clock.frame_for(4800, false, now) * ms / 48;
            if (request > 18) {
                EXPECT_NEAR(heard - last, 100 * ms, ms / 20) << late << ": " << request;
            }
            last = heard;
        }
    }
}

} // namespace
