#include "player/movies/ffmpeg_handles.h"

#include "platform/path.h"
#include "player/movies/movie_file.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <new>
#include <utility>

namespace {

template <class T>
ffmpeg_ptr<T> made(T* thing)
{
    if (!thing) throw std::bad_alloc();
    return ffmpeg_ptr<T>(thing);
}

constexpr char movie_formats[] = "mov,matroska,avi,asf,mpegts,mpeg,mpegvideo,mxf,mxf_opatom,gxf,ogg,flv,dv,"
                                 "h264,hevc,av1,obu,m4v,ivf,yuv4mpegpipe,nut,"
                                 "mjpeg,gif,apng,rm,wtv,vc1,dirac,dnxhd,swf,bink,smk,nsv,mpjpeg,mp3,wav,flac,"
                                 "aac,aiff,ac3,eac3,caf,w64,amr";

// One reader's place in a file that it shares with others.
struct file_reading {
    std::shared_ptr<const movie_file> file;
    std::int64_t position = 0;
};

int read_bytes(void* opaque, std::uint8_t* buffer, int count)
{
    auto& reading = *static_cast<file_reading*>(opaque);
    std::int64_t done = 0;
    const int error = reading.file->file().read_at(reading.position, buffer, count, done);
    reading.position += done;
    if (done > 0) return static_cast<int>(done);
    return error ? AVERROR(error) : AVERROR_EOF;
}

std::int64_t seek_byte(void* opaque, std::int64_t offset, int whence)
{
    auto& reading = *static_cast<file_reading*>(opaque);
    std::int64_t size = 0;
    if (const int error = reading.file->file().size(size)) return AVERROR(error);
    whence &= ~AVSEEK_FORCE;
    if (whence == AVSEEK_SIZE) return size;
    if (whence == SEEK_CUR) offset += reading.position;
    if (whence == SEEK_END) offset += size;
    return offset < 0 ? AVERROR(EINVAL) : reading.position = offset;
}

void delete_io(AVIOContext* io)
{
    delete static_cast<file_reading*>(io->opaque);
    av_freep(&io->buffer);
    avio_context_free(&io);
}

AVIOContext* make_io(std::shared_ptr<const movie_file> file)
{
    constexpr int buffer_size = 32768;
    std::unique_ptr<file_reading> reading(new file_reading{.file = std::move(file)});
    auto* const buffer = static_cast<unsigned char*>(av_malloc(buffer_size));
    AVIOContext* const io =
        buffer ? avio_alloc_context(buffer, buffer_size, 0, reading.get(), read_bytes, nullptr, seek_byte)
               : nullptr;
    if (!io) {
        av_free(buffer);
        throw std::bad_alloc();
    }
    reading.release();
    return io;
}

// Files without an index are entered anywhere. Most decoders wait for a key frame then; these invent what the
// pictures before it refer to.
bool invents_pictures(const AVStream& stream)
{
    const AVCodecID codec = stream.codecpar->codec_id;
    return codec == AV_CODEC_ID_HEVC || codec == AV_CODEC_ID_MPEG4 || codec == AV_CODEC_ID_THEORA;
}

} // namespace

void ffmpeg_delete::operator()(AVFormatContext* input) const
{
    AVIOContext* const io = input->pb;
    avformat_close_input(&input);
    delete_io(io);
}

ffmpeg_ptr<AVFormatContext> open_ffmpeg_input(const std::string& path, int& error)
{
    auto file = movie_file::open(path, error);
    error = AVERROR(error);
    return file ? open_ffmpeg_input(std::move(file), error) : nullptr;
}

ffmpeg_ptr<AVFormatContext> open_ffmpeg_input(std::shared_ptr<const movie_file> file, int& error)
{
    // It would tell users on the console of every oddity of every file.
    static const bool silent = (av_log_set_level(AV_LOG_QUIET), true);
    static_cast<void>(silent);

    // To this library texts are movies of a terminal, and a playlist is one that it waits for until somebody
    // goes on writing it. What such a file names is its own choice, too: nothing is read from the network.
    AVDictionary* options = nullptr;
    av_dict_set(&options, "format_whitelist", movie_formats, 0);
    av_dict_set(&options, "protocol_whitelist", "file", 0);
    const std::string url = "file:" + platform::native_path(file->path());
    AVIOContext* const io = make_io(std::move(file));
    AVFormatContext* input = avformat_alloc_context();
    if (input) input->pb = io;
    error = input ? avformat_open_input(&input, url.c_str(), nullptr, &options) : AVERROR(ENOMEM);
    av_dict_free(&options);
    if (error < 0) { // the library has let go of the rest
        delete_io(io);
        return nullptr;
    }
    ffmpeg_ptr<AVFormatContext> opened(input);
    error = avformat_find_stream_info(input, nullptr);
    return error >= 0 ? std::move(opened) : nullptr;
}

ffmpeg_stream open_ffmpeg_stream(AVFormatContext& input, AVMediaType kind)
{
    const AVCodec* codec = nullptr;
    const int index = av_find_best_stream(&input, kind, -1, -1, &codec, 0);
    if (index < 0 || !codec) return {};
    AVStream* stream = input.streams[index];
    if (stream->disposition & AV_DISPOSITION_ATTACHED_PIC) return {}; // the cover of a piece of music

    auto decoder = made(avcodec_alloc_context3(codec));
    if (avcodec_parameters_to_context(decoder.get(), stream->codecpar) < 0) return {};
    decoder->pkt_timebase = stream->time_base;
    decoder->thread_count = 0; // one for each processor
    auto pictures = std::make_unique<picture_memory>();
    if (kind == AVMEDIA_TYPE_VIDEO) pictures->serve(*decoder);
    if (avcodec_open2(decoder.get(), codec, nullptr) < 0) return {};
    for (unsigned i = 0; i < input.nb_streams; i++)
        input.streams[i]->discard = static_cast<int>(i) == index ? AVDISCARD_DEFAULT : AVDISCARD_ALL;
    return {stream, std::move(pictures), std::move(decoder)};
}

ffmpeg_frames::ffmpeg_frames(AVFormatContext& input, ffmpeg_stream stream)
    : input_(input), stream_(std::move(stream)), packet_(made(av_packet_alloc()))
{
}

ffmpeg_ptr<AVFrame> ffmpeg_frames::next()
{
    auto frame = made(av_frame_alloc());
    for (int damaged = 0; damaged < 1000;) {
        const int result = avcodec_receive_frame(stream_.decoder.get(), frame.get());
        if (result >= 0) return frame;
        if (result == AVERROR_EOF || (at_end_ && result == AVERROR(EAGAIN))) break;
        if (result != AVERROR(EAGAIN)) {
            damaged++; // others may follow
            continue;
        }
        at_end_ = av_read_frame(&input_, packet_.get()) < 0;
        if (at_end_)
            avcodec_send_packet(stream_.decoder.get(), nullptr);
        else if (is_of_use(*packet_))
            avcodec_send_packet(stream_.decoder.get(), packet_.get());
        av_packet_unref(packet_.get());
    }
    return nullptr;
}

bool ffmpeg_frames::is_of_use(const AVPacket& packet)
{
    if (packet.stream_index != stream_.stream->index) return false;
    if (packet.dts != AV_NOPTS_VALUE && packet.dts < skipped_until_) return false;
    // The file ends within it. Transport streams call more than that corrupt.
    if (packet.flags & AV_PKT_FLAG_CORRUPT && !(input_.iformat->flags & AVFMT_TS_DISCONT)) return false;
    if (packet.flags & AV_PKT_FLAG_KEY) most_skipped_ = 0;
    return most_skipped_ == 0 || --most_skipped_ == 0;
}

void ffmpeg_frames::seek(std::int64_t time)
{
    if (!has_index_) {
        av_seek_frame(&input_, stream_.stream->index, 0, AVSEEK_FLAG_BACKWARD);
        begin_again();
        skipped_until_ = time;
        most_skipped_ = 1000;
        return;
    }
    if (av_seek_frame(&input_, stream_.stream->index, time, AVSEEK_FLAG_BACKWARD) < 0)
        av_seek_frame(&input_, -1, 0, AVSEEK_FLAG_BYTE); // from the beginning, then
    begin_again();
    if (invents_pictures(stream())) most_skipped_ = 1000; // some streams have no key frames at all
}

void ffmpeg_frames::restart(std::int64_t first_time)
{
    // Files without an index are searched by the times of decoding. The first frame's comes before the time
    // at which it shows, so that the search would end behind it.
    const int format = input_.iformat->flags;
    const bool is_searched = (format & AVFMT_TS_DISCONT) && !(format & AVFMT_NOBINSEARCH);
    if (!is_searched || av_seek_frame(&input_, -1, 0, AVSEEK_FLAG_BYTE) < 0) seek(first_time);
    begin_again();
}

void ffmpeg_frames::rewind()
{
    av_seek_frame(&input_, -1, 0, AVSEEK_FLAG_BYTE);
    begin_again();
}

void ffmpeg_frames::begin_again()
{
    skipped_until_ = no_time;
    avcodec_flush_buffers(stream_.decoder.get());
    most_skipped_ = 0;
    at_end_ = false;
}

// Some programs reserve a copy's room before they fill it.
static bool is_empty(const AVPacket& packet)
{
    return packet.size > 0 &&
           std::all_of(packet.data, packet.data + packet.size, [](int c) { return c == 0; });
}

std::int64_t ffmpeg_frames::end_of_all(std::int64_t from)
{
    const auto discard_others = [&](AVDiscard discard) {
        for (unsigned i = 0; i < input_.nb_streams; i++)
            if (input_.streams[i] != stream_.stream) input_.streams[i]->discard = discard;
    };
    discard_others(AVDISCARD_DEFAULT);
    seek(from);
    std::int64_t end = from;
    while (av_read_frame(&input_, packet_.get()) >= 0) {
        const bool is_own = packet_->stream_index == stream_.stream->index;
        if (is_own && is_empty(*packet_)) {
            end = from;
            av_packet_unref(packet_.get());
            break;
        }
        const std::int64_t begin = packet_->pts != AV_NOPTS_VALUE ? packet_->pts : packet_->dts;
        if (begin != AV_NOPTS_VALUE)
            end = std::max(end, av_rescale_q(begin + std::max<std::int64_t>(packet_->duration, 0),
                                             input_.streams[packet_->stream_index]->time_base,
                                             stream_.stream->time_base));
        av_packet_unref(packet_.get());
    }
    discard_others(AVDISCARD_ALL);
    at_end_ = true;
    return end;
}
