#pragma once

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
}

#include <cstdint>

// What FFmpeg 5 and 7, of Debian 12 and 13, say in different words.

// In the stream's time.
inline std::int64_t duration_of(const AVFrame& picture)
{
#if LIBAVUTIL_VERSION_MAJOR < 58
    return picture.pkt_duration;
#else
    return picture.duration;
#endif
}

// How the camera was held; null when nothing tells.
inline const std::int32_t* display_matrix_of(const AVFrame& picture, const AVStream& stream)
{
    const AVFrameSideData* const own = av_frame_get_side_data(&picture, AV_FRAME_DATA_DISPLAYMATRIX);
    const std::uint8_t* matrix = own ? own->data : nullptr;
#if LIBAVCODEC_VERSION_MAJOR < 61 // later ones give the stream's to each picture
    if (!matrix) matrix = av_stream_get_side_data(&stream, AV_PKT_DATA_DISPLAYMATRIX, nullptr);
#else
    static_cast<void>(stream);
#endif
    return reinterpret_cast<const std::int32_t*>(matrix);
}

// Ends with AV_PIX_FMT_NONE; null if the encoder takes all.
inline const AVPixelFormat* formats_of(const AVCodec& encoder)
{
#if LIBAVCODEC_VERSION_INT < AV_VERSION_INT(61, 13, 100)
    return encoder.pix_fmts;
#else
    const void* formats = nullptr;
    avcodec_get_supported_config(nullptr, &encoder, AV_CODEC_CONFIG_PIX_FORMAT, 0, &formats, nullptr);
    return static_cast<const AVPixelFormat*>(formats);
#endif
}
