#include "player/movies/frame_rate.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

TEST(frame_rates, hundredths_stand_for_the_rates_of_television)
{
    const struct {
        int fpcs;
        double exact;
    } cases[] = {{2398, 24000.0 / 1001}, {2400, 24},    {2997, 30000.0 / 1001},  {5994, 60000.0 / 1001},
                 {1250, 12.5},           {2983, 29.83}, {11988, 120000.0 / 1001}};
    for (const auto& [fpcs, exact] : cases)
        EXPECT_DOUBLE_EQ(exact_frame_rate(fpcs).per_second(), exact) << fpcs;
}

TEST(frame_rates, samples_of_a_frame)
{
    std::vector<std::int64_t> blocks;
    for (int i = 0; i < 7; i++)
        blocks.push_back(frame_to_audio_sample(i + 1, {2997, 100}) - frame_to_audio_sample(i, {2997, 100}));
    EXPECT_EQ(blocks, (std::vector<std::int64_t>{1602, 1601, 1602, 1601, 1602, 1602, 1601}));
    EXPECT_EQ(frame_to_audio_sample(24 * 3600, {24000, 1001}), std::int64_t{48048} * 3600);
}

} // namespace
