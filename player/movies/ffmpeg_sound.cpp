#include "player/movies/ffmpeg_sound.h"

#include "player/movies/ffmpeg_handles.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

namespace {

constexpr int sample_bytes = 2;

// Mixes whatever comes into one channel of 16 bits.
class mono_samples
{
  public:
    explicit mono_samples(int rate) : rate_(rate) {}

    std::span<const unsigned char> of(const AVFrame& frame)
    {
        if (!resampler_ || format_ != frame.format || own_rate_ != frame.sample_rate ||
            channels_ != frame.ch_layout.nb_channels) {
            if (!begin(frame)) return {};
        }
        const std::int64_t room = av_rescale_rnd(
            swr_get_delay(resampler_.get(), own_rate_) + frame.nb_samples, rate_, own_rate_, AV_ROUND_UP);
        buffer_.resize(static_cast<std::size_t>(room * sample_bytes));
        unsigned char* out = buffer_.data();
        const int count =
            swr_convert(resampler_.get(), &out, static_cast<int>(room),
                        const_cast<const std::uint8_t**>(frame.extended_data), frame.nb_samples);
        return {buffer_.data(), static_cast<std::size_t>(std::max(count, 0)) * sample_bytes};
    }

  private:
    bool begin(const AVFrame& frame)
    {
        AVChannelLayout layout{};
        if (frame.ch_layout.order == AV_CHANNEL_ORDER_UNSPEC)
            av_channel_layout_default(&layout, frame.ch_layout.nb_channels);
        else
            av_channel_layout_copy(&layout, &frame.ch_layout);
        AVChannelLayout mono = AV_CHANNEL_LAYOUT_MONO;
        SwrContext* made = nullptr;
        const int result =
            swr_alloc_set_opts2(&made, &mono, AV_SAMPLE_FMT_S16, rate_, &layout,
                                static_cast<AVSampleFormat>(frame.format), frame.sample_rate, 0, nullptr);
        av_channel_layout_uninit(&layout);
        resampler_.reset(made);
        format_ = frame.format;
        own_rate_ = frame.sample_rate;
        channels_ = frame.ch_layout.nb_channels;
        if (result >= 0 && frame.sample_rate > 0 && swr_init(made) >= 0) return true;
        resampler_.reset();
        return false;
    }

    int rate_;
    ffmpeg_ptr<SwrContext> resampler_;
    int format_ = -1;
    int own_rate_ = 0;
    int channels_ = 0;
    std::vector<unsigned char> buffer_;
};

// Puts blocks of samples where their times say. Sound may begin before the pictures, or after them, and have
// gaps. In joined movies each part begins with a block that only prepares the decoder, while the last one's
// rest, which is silence, isn't over yet.
class placed_blocks
{
  public:
    placed_blocks(const std::weak_ptr<wave_context>& clip, int rate) : clip_(clip), rate_(rate) {}

    // False when nobody wants them any more. `at` counts samples.
    bool add(std::span<const unsigned char> block, std::int64_t at)
    {
        const std::int64_t rounding = in_step_ ? rate_ / 50 : 0; // times are often rounded
        in_step_ = true;
        std::int64_t begin = end_;
        if (at > end_ + rounding) {
            begin = at;
        } else if (at < end_ - rounding) {
            in_step_ = at + count(block) > end_ + rate_ / 1000;
            if (!in_step_) return true;
            last_.resize(last_.size() - bytes(std::min(end_ - at, count(last_))));
            begin = last_begin_ + count(last_);
            block = block.subspan(bytes(std::min(begin - at, count(block))));
        }
        if (!write()) return false;
        last_.assign(block.begin(), block.end());
        last_begin_ = begin;
        end_ = begin + count(last_);
        return true;
    }
    bool add(std::span<const unsigned char> block) { return add(block, end_); }
    bool write() { return wave_context_write_block(clip_, last_begin_ * sample_bytes, last_); }

  private:
    static std::int64_t count(std::span<const unsigned char> block)
    {
        return std::ssize(block) / sample_bytes;
    }
    static std::size_t bytes(std::int64_t samples)
    {
        return static_cast<std::size_t>(samples * sample_bytes);
    }

    std::weak_ptr<wave_context> clip_;
    int rate_;
    bool in_step_ = false;
    std::vector<unsigned char> last_; // the next block may cut it short
    std::int64_t last_begin_ = 0;
    std::int64_t end_ = 0;
};

void load(const std::shared_ptr<const movie_file>& file, const movie_sound& sound,
          const std::weak_ptr<wave_context>& clip)
{
    int error = 0;
    const auto input = open_ffmpeg_input(file, error);
    if (!input) return;
    ffmpeg_stream stream = open_ffmpeg_stream(*input, AVMEDIA_TYPE_AUDIO);
    if (!stream.stream) return;
    const double unit = av_q2d(stream.stream->time_base);
    ffmpeg_frames frames(*input, std::move(stream));
    mono_samples mono(sound.rate);
    placed_blocks blocks(clip, sound.rate);
    while (const auto frame = frames.next()) {
        const std::span<const unsigned char> samples = mono.of(*frame);
        const double seconds = static_cast<double>(frame->best_effort_timestamp) * unit - sound.start;
        const bool wanted = frame->best_effort_timestamp == AV_NOPTS_VALUE
                                ? blocks.add(samples)
                                : blocks.add(samples, std::llround(seconds * sound.rate));
        if (!wanted) return;
    }
    blocks.write();
}

} // namespace

movie_sound find_movie_sound(AVFormatContext& input, double start, double pictures)
{
    const int index = av_find_best_stream(&input, AVMEDIA_TYPE_AUDIO, -1, -1, nullptr, 0);
    if (index < 0) return {};
    const AVStream& stream = *input.streams[index];
    movie_sound sound{stream.codecpar->sample_rate, start,
                      static_cast<double>(input.duration) / AV_TIME_BASE};
    if (stream.duration > 0) {
        const std::int64_t begin = stream.start_time == AV_NOPTS_VALUE ? 0 : stream.start_time;
        sound.duration = static_cast<double>(begin + stream.duration) * av_q2d(stream.time_base) - start;
    }
    // Browsers' recordings tell no length, cut-off ones that of a part, and some have all bits set there.
    const bool is_told = stream.duration < std::numeric_limits<std::uint32_t>::max() - 1;
    if (stream.nb_frames == 0) sound.duration = is_told ? std::max(sound.duration, pictures) : pictures;
    return sound;
}

std::shared_ptr<wave_context> load_movie_sound(std::shared_ptr<const movie_file> file,
                                               const movie_sound& sound)
{
    const double bytes = std::ceil(sound.duration * sound.rate) * sample_bytes;
    if (!(bytes > 0 && bytes < 1e12)) return nullptr;
    auto clip = make_wave_context_sized({sound.rate, 16, 1}, static_cast<std::int64_t>(bytes));
    if (!clip) return nullptr;
    wave_context_start_load(clip, [file = std::move(file), sound](const std::weak_ptr<wave_context>& target) {
        load(file, sound, target);
    });
    return clip;
}
