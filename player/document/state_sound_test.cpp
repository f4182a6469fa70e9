#include "player/document/state.h"
#include "player/movies/wave_context.h"

#include <gtest/gtest.h>

#include <cstring>
#include <vector>

namespace {

// Sample n is n / 4, so that each tells its time.
track_info counting_layer(int frames, int fpcs)
{
    track_info layer;
    layer.source_type = ti_source_type::wave;
    layer.frames = frames;
    layer.fpcs = fpcs;
    layer.audible = true;
    std::vector<std::int16_t> samples(100'000);
    for (std::size_t i = 0; i < samples.size(); i++)
        samples[i] = static_cast<std::int16_t>(i / 4);
    const auto* bytes = reinterpret_cast<const unsigned char*>(samples.data());
    layer.audio_clip = make_wave_context({48000, 16, 1}, {bytes, samples.size() * 2});
    return layer;
}

class state_sound : public testing::Test
{
  protected:
    void add(track_info layer) { document_.add_layer(std::move(layer), false); }
    const std::vector<std::int16_t>& ahead()
    {
        document_.mix_sound_ahead(second_);
        return second_;
    }
    int at(int sample) const { return second_[static_cast<std::size_t>(sample) * 2]; }

    jiv::state document_;
    std::vector<std::int16_t> second_ = std::vector<std::int16_t>(96000);
};

TEST_F(state_sound, goes_on_where_the_play_head_will_be)
{
    add(counting_layer(50, 2500)); // 1920 samples a frame
    document_.set_work_area_begin(10);
    document_.set_work_area_end(20);
    document_.set_time(15);
    document_.playing_ = document_.forward_ = true;
    document_.repeat_ = jiv::state::repeat_type::loop;
    ahead();
    EXPECT_EQ(at(0), 15 * 480);
    EXPECT_EQ(at(5 * 1920 - 4), 20 * 480 - 1);
    EXPECT_EQ(at(5 * 1920), 10 * 480);
    EXPECT_EQ(at(15 * 1920), 10 * 480);
    EXPECT_EQ(at(47996), 20 * 480 - 1);
    document_.repeat_ = jiv::state::repeat_type::none;
    ahead();
    EXPECT_EQ(at(5 * 1920 - 4), 20 * 480 - 1);
    EXPECT_EQ(at(5 * 1920), 0);
}

TEST_F(state_sound, layers_add_up_by_their_volumes)
{
    add(counting_layer(50, 2500));
    add(counting_layer(50, 2500));
    document_.layer_at(0).volume = 50;
    document_.layer_at(1).begin = 1;
    std::vector<unsigned char> bytes;
    ASSERT_TRUE(document_.mix_audio_frame(5, bytes, true));
    ASSERT_EQ(bytes.size(), 7680u);
    std::int16_t first;
    std::memcpy(&first, bytes.data(), 2);
    EXPECT_EQ(first, 5 * 480 / 2 + 4 * 480);
    document_.layer_at(1).audible = false;
    ASSERT_TRUE(document_.mix_audio_frame(5, bytes, true));
    std::memcpy(&first, bytes.data(), 2);
    EXPECT_EQ(first, 5 * 480 / 2);
}

// Twice as long, the layer sounds half as fast, and one frame goes on where the last one ended.
TEST_F(state_sound, a_retimed_layer_has_no_gaps)
{
    track_info layer = counting_layer(20, 2500);
    layer.retime = 2;
    add(layer);
    const auto clip = document_.audio_clip_for_range(0, 20, true);
    ASSERT_TRUE(clip);
    EXPECT_DOUBLE_EQ(wave_context_duration(*clip), 0.8);
    std::vector<std::int16_t> samples(20 * 1920 * 2);
    wave_context_read(*clip, 0, 1, samples, false);
    for (std::size_t i = 0; i < samples.size() / 2; i++)
        ASSERT_NEAR(samples[i * 2], static_cast<int>(i / 8), 1) << i;
}

// At 29.97 frames a second they end between two samples.
TEST_F(state_sound, no_sample_is_lost_between_frames)
{
    track_info layer = counting_layer(20, 2997);
    layer.begin = 7;
    add(layer);
    document_.set_fpcs(2997);
    const auto clip = document_.audio_clip_for_range(0, 27, true);
    ASSERT_TRUE(clip);
    std::vector<std::int16_t> samples(43243 * 2);
    wave_context_read(*clip, 0, 1, samples, false);
    for (std::size_t i = 11212; i < samples.size() / 2; i++)
        ASSERT_EQ(samples[i * 2], static_cast<int>(i - 11211) / 4) << i;
}

} // namespace
