#include "player/movies/ffmpeg_save.h"

#include "platform/replace_file.h"
#include "platform/system.h"
#include "player/base/parallel.h"
#include "player/image/packed_rows.h"
#include "player/movies/ffmpeg_add_sound.h"
#include "player/movies/ffmpeg_handles.h"
#include "player/movies/ffmpeg_versions.h"
#include "player/movies/frame_rate.h"

extern "C" {
#include <libavutil/opt.h>
#include <libavutil/pixdesc.h>
}

#include <algorithm>
#include <array>
#include <iterator>

namespace {

AVRational exact_rate(int rate)
{
    const frame_rate exact = exact_frame_rate(rate);
    AVRational reduced;
    av_reduce(&reduced.num, &reduced.den, exact.num, exact.den, 1 << 30);
    return reduced;
}

// A whole number: what is behind the point is cut off.
int constant_rate_factor(int quality)
{
    const auto q = static_cast<float>(quality);
    if (quality < 20) return 51 - q * 23 / 20;
    if (quality <= 90) return 28 - (q - 20) / 70 * 10;
    return 18 - (q - 90) / 10 * 18;
}

// QuickTime's names for pictures that aren't packed.
AVPixelFormat raw_format(unsigned tag)
{
    static constexpr struct {
        unsigned tag;
        AVPixelFormat format;
    } formats[] = {
        {MKTAG('r', 'a', 'w', ' '), AV_PIX_FMT_RGB24},   {MKTAG('2', 'v', 'u', 'y'), AV_PIX_FMT_UYVY422},
        {MKTAG('y', 'u', 'v', '2'), AV_PIX_FMT_YUYV422}, {MKTAG('y', 'u', 'v', 's'), AV_PIX_FMT_YUYV422},
        {MKTAG('2', '4', 'B', 'G'), AV_PIX_FMT_BGR24},   {MKTAG('B', 'G', 'R', 'A'), AV_PIX_FMT_BGRA},
        {MKTAG('R', 'G', 'B', 'A'), AV_PIX_FMT_RGBA},    {MKTAG('A', 'B', 'G', 'R'), AV_PIX_FMT_ABGR},
        {MKTAG('b', '4', '8', 'r'), AV_PIX_FMT_RGB48BE}};
    const auto* const found = std::ranges::find(formats, tag, [](const auto& entry) { return entry.tag; });
    return found == std::end(formats) ? AV_PIX_FMT_NONE : found->format;
}

constexpr unsigned prores[] = {MKTAG('a', 'p', 'c', 'o'), MKTAG('a', 'p', 'c', 's'),
                               MKTAG('a', 'p', 'c', 'n'), MKTAG('a', 'p', 'c', 'h'),
                               MKTAG('a', 'p', '4', 'h'), MKTAG('a', 'p', '4', 'x')};

// Which of an encoder's formats holds 8-bit colours well and is played everywhere.
AVPixelFormat format_for(const AVCodec& codec, unsigned tag)
{
    if (codec.id == AV_CODEC_ID_MJPEG) return AV_PIX_FMT_YUVJ422P;
    if (codec.id == AV_CODEC_ID_RAWVIDEO) return raw_format(tag);
    if (tag == prores[4] || tag == prores[5]) return AV_PIX_FMT_YUV444P10;
    const AVPixelFormat* const formats = formats_of(codec);
    if (!formats) return AV_PIX_FMT_YUV420P;
    for (const AVPixelFormat wanted :
         {AV_PIX_FMT_RGB24, AV_PIX_FMT_YUV420P, AV_PIX_FMT_YUV422P10, AV_PIX_FMT_YUV422P})
        for (const AVPixelFormat* own = formats; *own != AV_PIX_FMT_NONE; own++)
            if (*own == wanted) return wanted;
    return formats[0];
}

// The scaler takes colours from pairs of pixels, and would read past the end of an odd row.
img::byte_plane with_even_rows(const img::byte_plane& plane, int width)
{
    const auto row = static_cast<std::size_t>(width);
    img::byte_plane even(plane.size() / row * (row + 1));
    for (std::size_t from = 0, to = 0; to < even.size(); from += row, to += row + 1) {
        std::copy_n(&plane[from], row, &even[to]);
        even[to + row] = even[to + row - 1];
    }
    return even;
}

struct movie_settings {
    std::string format; // the end of its files' names, which is all that some formats are known by
    AVCodecID codec = AV_CODEC_ID_NONE;
    unsigned tag = 0;
    int width = 0;
    int height = 0;
    int rate = 0;
    int quality = 0;
};

class movie_writer final : public ffmpeg_save_context
{
  public:
    ~movie_writer() override
    {
        if (output_ && output_->pb) avio_closep(&output_->pb);
    }
    int begin(const std::string& path, const movie_settings& settings);
    int write_frame(const img::image& frame) override;
    int close(const sound_track* sound) override;

  private:
    int open_encoder(const movie_settings& settings);
    int encode(const AVFrame* frame);
    int convert(const img::image& from, AVFrame& to);
    int note(int result)
    {
        if (result < 0 && error_ == 0) error_ = result;
        return error_;
    }

    struct free_output {
        void operator()(AVFormatContext* output) const { avformat_free_context(output); }
    };
    std::unique_ptr<AVFormatContext, free_output> output_;
    ffmpeg_ptr<AVCodecContext> encoder_;
    ffmpeg_ptr<SwsContext> scaler_;
    AVStream* stream_ = nullptr;
    std::string path_;
    platform::file_replacement file_;
    std::int64_t frames_ = 0;
    int error_ = 0; // the first one
    bool closed_ = false;
};

int movie_writer::open_encoder(const movie_settings& settings)
{
    const AVCodec* codec = avcodec_find_encoder(settings.codec);
    if (!codec) return AVERROR_ENCODER_NOT_FOUND;
    encoder_.reset(avcodec_alloc_context3(codec));
    if (!encoder_) return AVERROR(ENOMEM);
    AVCodecContext& encoder = *encoder_;
    encoder.width = settings.width;
    encoder.height = settings.height;
    encoder.framerate = exact_rate(settings.rate);
    encoder.time_base = av_inv_q(encoder.framerate);
    encoder.gop_size = 12;
    if (settings.codec == AV_CODEC_ID_H264 || settings.codec == AV_CODEC_ID_HEVC) encoder.max_b_frames = 3;
    encoder.thread_count = 0;
    encoder.pix_fmt = format_for(*codec, settings.tag);
    if (encoder.pix_fmt == AV_PIX_FMT_NONE) return AVERROR_ENCODER_NOT_FOUND;
    if (av_pix_fmt_desc_get(encoder.pix_fmt)->flags & AV_PIX_FMT_FLAG_RGB) {
        encoder.colorspace = AVCOL_SPC_RGB;
        encoder.color_range = AVCOL_RANGE_JPEG;
    } else {
        // Others guess the colours by the picture's size if it isn't said, and QuickTime files only say all
        // or nothing.
        encoder.colorspace = AVCOL_SPC_SMPTE170M;
        encoder.color_primaries = AVCOL_PRI_BT709;
        encoder.color_trc = AVCOL_TRC_IEC61966_2_1;
        encoder.color_range = encoder.pix_fmt == AV_PIX_FMT_YUVJ422P ? AVCOL_RANGE_JPEG : AVCOL_RANGE_MPEG;
    }
    if (output_->oformat->flags & AVFMT_GLOBALHEADER) encoder.flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
    av_opt_set(encoder.priv_data, "x265-params", "log-level=none", 0); // it has a log of its own
    // Some take a bit rate beside the factor for a limit, and the factor decides nothing.
    const double factor = constant_rate_factor(settings.quality);
    const bool has_factor = av_opt_set_double(encoder.priv_data, "crf", factor, 0) == 0;
    encoder.bit_rate = has_factor ? 0 : std::int64_t{settings.rate} * settings.width * settings.height / 800;
    if (settings.codec == AV_CODEC_ID_MJPEG) {
        encoder.flags |= AV_CODEC_FLAG_QSCALE;
        // The usual quality keeps the grain; finer steps would take twice the space.
        encoder.global_quality = FF_QP2LAMBDA * (2 + std::max(50 - settings.quality, 0) / 4);
    }
    const auto* profile = std::find(std::begin(prores), std::end(prores), settings.tag);
    if (profile != std::end(prores)) encoder.profile = static_cast<int>(profile - prores);
    return avcodec_open2(&encoder, codec, nullptr);
}

int movie_writer::begin(const std::string& path, const movie_settings& settings)
{
    const AVOutputFormat* format =
        av_guess_format(settings.format.c_str(), ("movie." + settings.format).c_str(), nullptr);
    if (!format) return AVERROR_MUXER_NOT_FOUND;
    path_ = path;
    if (const int error = file_.open(path)) return AVERROR(error);
    AVFormatContext* output = nullptr;
    int result = avformat_alloc_output_context2(&output, format, nullptr, nullptr);
    output_.reset(output);
    if (result < 0) return result;

    movie_settings own = settings;
    if (own.codec == AV_CODEC_ID_NONE) own.codec = format->video_codec;
    result = open_encoder(own);
    if (result < 0 && (own.width % 2 || own.height % 2)) { // some encoders have even sizes only
        own.width -= own.width % 2;
        own.height -= own.height % 2;
        result = open_encoder(own);
    }
    if (result < 0) return result;
    stream_ = avformat_new_stream(output, nullptr);
    if (!stream_) return AVERROR(ENOMEM);
    stream_->time_base = encoder_->time_base;
    stream_->avg_frame_rate = encoder_->framerate;
    if (result = avcodec_parameters_from_context(stream_->codecpar, encoder_.get()); result < 0)
        return result;
    if (stream_->codecpar->codec_tag == 0) stream_->codecpar->codec_tag = own.tag;

    result = avio_open(&output->pb, ("file:" + file_.temporary_path()).c_str(), AVIO_FLAG_WRITE);
    return result < 0 ? result : avformat_write_header(output, nullptr);
}

int movie_writer::convert(const img::image& from, AVFrame& to)
{
    const auto width = static_cast<std::size_t>(encoder_->width);
    const auto row = static_cast<std::ptrdiff_t>(from.width);
    const std::uint8_t* planes[3] = {from.planes[0].data(), from.planes[1].data(), from.planes[2].data()};
    if (to.format != AV_PIX_FMT_YUV420P) {
        if (!scaler_) {
            const auto format = static_cast<AVPixelFormat>(to.format);
            scaler_.reset(sws_getContext(to.width, to.height, AV_PIX_FMT_GBRP, to.width, to.height, format,
                                         SWS_BILINEAR | SWS_ACCURATE_RND, nullptr, nullptr, nullptr));
            if (!scaler_) return AVERROR(ENOSYS);
            const int* table = sws_getCoefficients(SWS_CS_ITU601);
            sws_setColorspaceDetails(scaler_.get(), table, 1, table,
                                     encoder_->color_range == AVCOL_RANGE_JPEG, 0, 1 << 16, 1 << 16);
        }
        int stride = from.width;
        std::array<img::byte_plane, 3> even;
        if (to.width % 2) {
            stride++;
            for (std::size_t k = 0; k < 3; k++) {
                even[k] = with_even_rows(from.planes[k], from.width);
                planes[k] = even[k].data();
            }
        }
        const std::uint8_t* green_first[4] = {planes[1], planes[0], planes[2], nullptr};
        const int strides[4] = {stride, stride, stride, 0};
        return sws_scale(scaler_.get(), green_first, strides, 0, to.height, to.data, to.linesize);
    }
    parallel_ranges(to.height, static_cast<std::int64_t>(from.pixel_count()), [&](int begin, int end) {
        for (std::ptrdiff_t y = begin; y < end; y++) {
            const bool has_color = y % 2 == 0;
            img::planes_to_yuv420(planes[0] + y * row, planes[1] + y * row, planes[2] + y * row,
                                  to.data[0] + y * to.linesize[0],
                                  has_color ? to.data[1] + y / 2 * to.linesize[1] : nullptr,
                                  has_color ? to.data[2] + y / 2 * to.linesize[2] : nullptr, width);
        }
    });
    return 0;
}

int movie_writer::write_frame(const img::image& frame)
{
    if (error_ || closed_) return error_;
    const auto fits = [](int own, int wanted) { return own == wanted || own == wanted + 1; };
    if (!fits(frame.width, encoder_->width) || !fits(frame.height, encoder_->height))
        return note(AVERROR(EINVAL));
    for (std::size_t k = 0; k < 3; k++)
        if (frame.bits[k] != 8 || frame.planes[k].size() < frame.pixel_count()) return note(AVERROR(EINVAL));

    // The encoder holds on to frames, so each has memory of its own.
    const ffmpeg_ptr<AVFrame> picture(av_frame_alloc());
    if (!picture) return note(AVERROR(ENOMEM));
    picture->format = encoder_->pix_fmt;
    picture->width = encoder_->width;
    picture->height = encoder_->height;
    picture->pts = frames_++;
    picture->quality = encoder_->global_quality; // some encoders look here
    picture->colorspace = encoder_->colorspace;
    picture->color_primaries = encoder_->color_primaries;
    picture->color_trc = encoder_->color_trc;
    picture->color_range = encoder_->color_range;
    if (note(av_frame_get_buffer(picture.get(), 0)) || note(convert(frame, *picture))) return error_;
    return encode(picture.get());
}

// A null frame ends the movie and brings what the encoder still holds.
int movie_writer::encode(const AVFrame* frame)
{
    if (note(avcodec_send_frame(encoder_.get(), frame))) return error_;
    const ffmpeg_ptr<AVPacket> packet(av_packet_alloc());
    if (!packet) return note(AVERROR(ENOMEM));
    for (;;) {
        const int result = avcodec_receive_packet(encoder_.get(), packet.get());
        if (result == AVERROR(EAGAIN) || result == AVERROR_EOF) return error_;
        if (note(result)) return error_;
        packet->stream_index = stream_->index;
        if (packet->duration == 0) packet->duration = 1;
        av_packet_rescale_ts(packet.get(), encoder_->time_base, stream_->time_base);
        if (note(av_interleaved_write_frame(output_.get(), packet.get()))) return error_;
    }
}

int movie_writer::close(const sound_track* sound)
{
    if (closed_) return error_;
    closed_ = true;
    if (!error_) encode(nullptr);
    if (!error_) note(av_write_trailer(output_.get()));
    note(avio_closep(&output_->pb));
    if (!error_) note(sound ? ffmpeg_add_sound(file_.temporary_path(), *sound, path_) : -file_.commit());
    file_.abandon();
    return error_;
}

std::shared_ptr<ffmpeg_save_context> begin_movie(const std::string& path, const movie_settings& settings,
                                                 int& error)
{
    av_log_set_level(AV_LOG_QUIET);
    auto writer = std::make_shared<movie_writer>();
    error = settings.width > 0 && settings.height > 0 ? writer->begin(path, settings) : AVERROR(EINVAL);
    if (error < 0) return nullptr;
    error = 0;
    return writer;
}

} // namespace

std::shared_ptr<ffmpeg_save_context> ffmpeg_save_context::open(const std::string& path,
                                                               const std::string& format, int width,
                                                               int height, int rate, int quality, int& error)
{
    return begin_movie(path,
                       {.format = format,
                        .width = width,
                        .height = height,
                        .rate = rate,
                        .quality = std::clamp(quality, 0, 100)},
                       error);
}

std::shared_ptr<ffmpeg_save_context> ffmpeg_save_context::open_quicktime(const std::string& path,
                                                                         std::uint32_t codec, int width,
                                                                         int height, int rate, int quality,
                                                                         int& error)
{
    movie_settings settings{.format = "mov",
                            .tag = __builtin_bswap32(codec),
                            .width = width,
                            .height = height,
                            .rate = rate,
                            .quality = std::clamp(quality, 0, 100)};
    if (settings.tag == MKTAG(' ', ' ', ' ', ' ')) {
        settings.tag = 0;
    } else if (settings.tag == MKTAG('a', 'v', 'c', ' ')) {
        settings.codec = AV_CODEC_ID_H264;
        settings.tag = 0;
    } else {
        const AVCodecTag* const tags[] = {avformat_get_mov_video_tags(), nullptr};
        settings.codec = av_codec_get_id(tags, settings.tag);
        error = AVERROR_ENCODER_NOT_FOUND;
        // Players know such a camera's settings by its name, and look for none in the file.
        const bool is_avc_intra =
            settings.codec == AV_CODEC_ID_H264 && (settings.tag & 0xFFFF) == MKTAG('a', 'i', 0, 0);
        if (settings.codec == AV_CODEC_ID_NONE || is_avc_intra) return nullptr;
    }
    return begin_movie(path, settings, error);
}

std::string ffmpeg_error_text(int error)
{
    if (error > 0) return platform::error_text(error);
    std::array<char, AV_ERROR_MAX_STRING_SIZE> text{};
    av_strerror(error, text.data(), text.size());
    return text.data();
}
