#include "player/movies/ffmpeg_add_sound.h"

#include "platform/replace_file.h"
#include "player/movies/ffmpeg_handles.h"

#include <algorithm>
#include <cstring>
#include <memory>

namespace {

AVCodecID plain_codec(int bits)
{
    switch (bits) {
    case 8:
        return AV_CODEC_ID_PCM_U8;
    case 16:
        return AV_CODEC_ID_PCM_S16LE;
    case 24:
        return AV_CODEC_ID_PCM_S24LE;
    case 32:
        return AV_CODEC_ID_PCM_S32LE;
    default:
        return AV_CODEC_ID_NONE;
    }
}

// Packets of sound, one after the other.
class sound_writer
{
  public:
    int begin(AVFormatContext& output, const sound_track& track)
    {
        format_ = track.format;
        samples_ = track.samples;
        stream_ = avformat_new_stream(&output, nullptr);
        packet_.reset(av_packet_alloc());
        if (!stream_ || !packet_) return AVERROR(ENOMEM);
        unit_ = {1, format_.rate};
        stream_->time_base = unit_;
        if (track.compressed) return begin_encoder();

        AVCodecParameters& plain = *stream_->codecpar;
        plain.codec_type = AVMEDIA_TYPE_AUDIO;
        plain.codec_id = plain_codec(format_.bits);
        plain.sample_rate = format_.rate;
        plain.bits_per_coded_sample = format_.bits;
        plain.block_align = static_cast<int>(format_.frame_bytes());
        plain.bit_rate = std::int64_t{plain.block_align} * 8 * format_.rate;
        av_channel_layout_default(&plain.ch_layout, format_.channels);
        return plain.codec_id == AV_CODEC_ID_NONE ? AVERROR(EINVAL) : 0;
    }

    // Writes what sounds before the given time; all that is left for a time of AV_NOPTS_VALUE.
    int write_until(AVFormatContext& output, std::int64_t time, AVRational unit)
    {
        while (!at_end_ && (time == AV_NOPTS_VALUE || av_compare_ts(position_, unit_, time, unit) <= 0)) {
            const int result = encoder_ ? write_encoded(output) : write_plain(output);
            if (result < 0) return result;
        }
        return 0;
    }

  private:
    int begin_encoder()
    {
        const AVCodec* codec = avcodec_find_encoder(AV_CODEC_ID_AAC);
        encoder_.reset(codec ? avcodec_alloc_context3(codec) : nullptr);
        if (!encoder_) return AVERROR_ENCODER_NOT_FOUND;
        encoder_->sample_rate = format_.rate;
        encoder_->sample_fmt = AV_SAMPLE_FMT_FLTP;
        encoder_->bit_rate = 128'000 * format_.channels;
        encoder_->time_base = unit_;
        encoder_->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
        av_channel_layout_default(&encoder_->ch_layout, format_.channels);
        const int result = avcodec_open2(encoder_.get(), codec, nullptr);
        return result < 0 ? result : avcodec_parameters_from_context(stream_->codecpar, encoder_.get());
    }

    std::int64_t frames_left() const { return std::ssize(samples_) / format_.frame_bytes() - position_; }

    int write_plain(AVFormatContext& output)
    {
        const std::int64_t count = std::min<std::int64_t>(frames_left(), format_.rate / 10 + 1);
        at_end_ = count <= 0;
        if (at_end_) return 0;
        const int result = av_new_packet(packet_.get(), static_cast<int>(count * format_.frame_bytes()));
        if (result < 0) return result;
        std::memcpy(packet_->data, samples_.data() + position_ * format_.frame_bytes(),
                    static_cast<std::size_t>(packet_->size));
        packet_->pts = packet_->dts = position_;
        packet_->duration = count;
        position_ += count;
        return write(output);
    }

    int write_encoded(AVFormatContext& output)
    {
        const auto count = static_cast<int>(std::min<std::int64_t>(frames_left(), encoder_->frame_size));
        at_end_ = count <= 0;
        ffmpeg_ptr<AVFrame> frame;
        if (!at_end_) {
            frame.reset(av_frame_alloc());
            if (!frame) return AVERROR(ENOMEM);
            frame->format = encoder_->sample_fmt;
            frame->nb_samples = count;
            frame->sample_rate = format_.rate;
            frame->pts = position_;
            av_channel_layout_copy(&frame->ch_layout, &encoder_->ch_layout);
            if (const int result = av_frame_get_buffer(frame.get(), 0); result < 0) return result;
            fill(*frame);
            position_ += count;
        }
        if (const int result = avcodec_send_frame(encoder_.get(), frame.get()); result < 0) return result;
        for (;;) {
            const int result = avcodec_receive_packet(encoder_.get(), packet_.get());
            if (result == AVERROR(EAGAIN) || result == AVERROR_EOF) return 0;
            if (result < 0) return result;
            if (const int written = write(output); written < 0) return written;
        }
    }

    void fill(AVFrame& frame) const
    {
        const int bytes = format_.bits / 8;
        const unsigned char* sample = samples_.data() + position_ * format_.frame_bytes();
        for (int i = 0; i < frame.nb_samples; i++)
            for (int channel = 0; channel < format_.channels; channel++, sample += bytes) {
                std::uint32_t value = 0; // its highest byte first
                for (int k = 0; k < bytes && k < 4; k++)
                    value |= std::uint32_t{sample[bytes - 1 - k]} << (24 - 8 * k);
                if (bytes == 1) value ^= 0x80000000; // bytes have no sign
                reinterpret_cast<float*>(frame.extended_data[channel])[i] =
                    static_cast<float>(static_cast<std::int32_t>(value)) / 2147483648.0f;
            }
    }

    int write(AVFormatContext& output)
    {
        packet_->stream_index = stream_->index;
        av_packet_rescale_ts(packet_.get(), unit_, stream_->time_base);
        return av_interleaved_write_frame(&output, packet_.get());
    }

    wave_format format_;
    std::span<const unsigned char> samples_;
    AVStream* stream_ = nullptr;
    AVRational unit_{1, 1};
    ffmpeg_ptr<AVCodecContext> encoder_;
    ffmpeg_ptr<AVPacket> packet_;
    std::int64_t position_ = 0; // in frames of samples
    bool at_end_ = false;
};

int copy_pictures(AVFormatContext& input, AVStream& from, AVFormatContext& output, AVStream& to,
                  sound_writer& sound)
{
    const ffmpeg_ptr<AVPacket> packet(av_packet_alloc());
    if (!packet) return AVERROR(ENOMEM);
    for (;;) {
        const int read = av_read_frame(&input, packet.get());
        if (read == AVERROR_EOF) return sound.write_until(output, AV_NOPTS_VALUE, {1, 1});
        if (read < 0) return read;
        if (packet->stream_index != from.index) {
            av_packet_unref(packet.get());
            continue;
        }
        int result = sound.write_until(output, packet->dts, from.time_base);
        packet->stream_index = to.index;
        av_packet_rescale_ts(packet.get(), from.time_base, to.time_base);
        if (result >= 0) result = av_interleaved_write_frame(&output, packet.get());
        if (result < 0) return result;
    }
}

int write_with_sound(AVFormatContext& input, AVFormatContext& output, const sound_track& track)
{
    const int index = av_find_best_stream(&input, AVMEDIA_TYPE_VIDEO, -1, -1, nullptr, 0);
    if (index < 0) return index;
    AVStream& from = *input.streams[index];
    AVStream* to = avformat_new_stream(&output, nullptr);
    if (!to) return AVERROR(ENOMEM);
    int result = avcodec_parameters_copy(to->codecpar, from.codecpar);
    to->time_base = from.time_base;
    to->avg_frame_rate = from.avg_frame_rate;

    sound_writer sound;
    if (result >= 0) result = sound.begin(output, track);
    if (result >= 0) result = avformat_write_header(&output, nullptr);
    if (result >= 0) result = copy_pictures(input, from, output, *to, sound);
    return result < 0 ? result : av_write_trailer(&output);
}

} // namespace

int ffmpeg_add_sound(const std::string& pictures, const sound_track& sound, const std::string& path)
{
    if (!is_valid(sound.format)) return AVERROR(EINVAL);
    int result = 0;
    const auto input = open_ffmpeg_input(pictures, result);
    if (!input) return result;
    platform::file_replacement file;
    if (const int error = file.open(path)) return AVERROR(error);

    AVFormatContext* output = nullptr;
    result = avformat_alloc_output_context2(&output, nullptr, "mov", nullptr);
    if (result < 0) return result;
    result = avio_open(&output->pb, ("file:" + file.temporary_path()).c_str(), AVIO_FLAG_WRITE);
    if (result >= 0) result = write_with_sound(*input, *output, sound);
    const int closed = avio_closep(&output->pb);
    avformat_free_context(output);
    if (result < 0 || closed < 0) return std::min(result, closed);
    return -file.commit();
}
