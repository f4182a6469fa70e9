#pragma once

#include "player/movies/picture_memory.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libswresample/swresample.h>
#include <libswscale/swscale.h>
}

#include <limits>
#include <memory>
#include <string>

class movie_file;

// What the library makes, each freed as it wants to be.
struct ffmpeg_delete {
    void operator()(AVFrame* frame) const { av_frame_free(&frame); }
    void operator()(AVPacket* packet) const { av_packet_free(&packet); }
    void operator()(AVCodecContext* codec) const { avcodec_free_context(&codec); }
    void operator()(AVFormatContext* input) const; // of open_ffmpeg_input
    void operator()(SwrContext* resampler) const { swr_free(&resampler); }
    void operator()(SwsContext* scaler) const { sws_freeContext(scaler); }
};
template <class T>
using ffmpeg_ptr = std::unique_ptr<T, ffmpeg_delete>;

// Looks at a file's streams. Null when that fails, and `error` says why.
ffmpeg_ptr<AVFormatContext> open_ffmpeg_input(std::shared_ptr<const movie_file> file, int& error);
ffmpeg_ptr<AVFormatContext> open_ffmpeg_input(const std::string& path, int& error);
// The stream to play of its kind, with a decoder for it; null when there is none. Packets of all other
// streams are left out from now on.
struct ffmpeg_stream {
    AVStream* stream = nullptr;
    std::unique_ptr<picture_memory> pictures; // goes after the decoder
    ffmpeg_ptr<AVCodecContext> decoder;
};
ffmpeg_stream open_ffmpeg_stream(AVFormatContext& input, AVMediaType kind);

// Sends one packet after the other and takes every frame that comes of it.
class ffmpeg_frames
{
  public:
    ffmpeg_frames(AVFormatContext& input, ffmpeg_stream stream);

    // The next frame as it is shown; null at the end. What is damaged is left out.
    ffmpeg_ptr<AVFrame> next();
    // Goes on at the last point before this time from which frames can be decoded.
    void seek(std::int64_t time);
    void restart(std::int64_t first_time); // at the beginning, where the first frame has this time
    void rewind();                         // to the file's first byte, where restart() has ended elsewhere
    // From now on seek() passes over all packets since the beginning. The library would guess where to go.
    void distrust_index() { has_index_ = false; }
    AVStream& stream() const { return *stream_.stream; }
    bool is_at_end() const { return at_end_; }
    // When the last packet of any stream is over, in this stream's time. Is at the end afterwards.
    std::int64_t end_of_all(std::int64_t from);

  private:
    static constexpr std::int64_t no_time = std::numeric_limits<std::int64_t>::min();

    void begin_again();
    bool is_of_use(const AVPacket& packet);

    AVFormatContext& input_;
    ffmpeg_stream stream_;
    ffmpeg_ptr<AVPacket> packet_;
    int most_skipped_ = 0; // packets before the next key frame
    std::int64_t skipped_until_ = no_time;
    bool has_index_ = true;
    bool at_end_ = false;
};
