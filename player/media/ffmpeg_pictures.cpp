#include "player/media/ffmpeg_pictures.h"

#include "player/base/parallel.h"
#include "player/image/packed_rows.h"
#include "player/media/ffmpeg_handles.h"

extern "C" {
#include <libavutil/opt.h>
}

namespace {

enum standard { sd, hd, uhd };

// Pictures that don't tell are taken for the first.
standard standard_of(const AVFrame& picture)
{
    switch (picture.colorspace) {
    case AVCOL_SPC_BT709:
        return hd;
    case AVCOL_SPC_BT2020_NCL:
    case AVCOL_SPC_BT2020_CL:
        return uhd;
    default:
        return sd;
    }
}

bool is_full_range(const AVFrame& picture)
{
    switch (picture.format) { // older names for formats of that range
    case AV_PIX_FMT_YUVJ420P:
    case AV_PIX_FMT_YUVJ422P:
    case AV_PIX_FMT_YUVJ444P:
    case AV_PIX_FMT_YUVJ440P:
    case AV_PIX_FMT_YUVJ411P:
        return true;
    default:
        return picture.color_range == AVCOL_RANGE_JPEG;
    }
}

void convert_yuv420(const AVFrame& picture, img::image& out)
{
    static const img::video_colors colors[2][3] = {
        {img::standard_video, img::make_video_colors(0.2126, 0.0722, false),
         img::make_video_colors(0.2627, 0.0593, false)},
        {img::make_video_colors(0.299, 0.114, true), img::make_video_colors(0.2126, 0.0722, true),
         img::make_video_colors(0.2627, 0.0593, true)},
    };
    const img::video_colors& own = colors[is_full_range(picture)][standard_of(picture)];
    const auto width = static_cast<std::size_t>(out.width);
    parallel_ranges(out.height, static_cast<std::int64_t>(out.pixel_count()), [&](int begin, int end) {
        for (std::ptrdiff_t y = begin; y < end; y++) {
            const std::size_t row = width * static_cast<std::size_t>(y);
            img::yuv422_to_planes(picture.data[0] + y * picture.linesize[0],
                                  picture.data[1] + y / 2 * picture.linesize[1],
                                  picture.data[2] + y / 2 * picture.linesize[2], &out.planes[0][row],
                                  &out.planes[1][row], &out.planes[2][row], width, own);
        }
    });
}

void split_bgrx(const AVFrame& picture, img::image& out)
{
    const auto width = static_cast<std::size_t>(out.width);
    parallel_ranges(out.height, static_cast<std::int64_t>(out.pixel_count()), [&](int begin, int end) {
        for (std::ptrdiff_t y = begin; y < end; y++) {
            const std::size_t row = width * static_cast<std::size_t>(y);
            img::split_bgrx32(picture.data[0] + y * picture.linesize[0], &out.planes[0][row],
                              &out.planes[1][row], &out.planes[2][row], width);
        }
    });
}

// Making a scaler takes as long as some frames, so each thread keeps its last one.
struct kept_scaler {
    ffmpeg_ptr<SwsContext> scaler;
    int width = 0;
    int height = 0;
    int format = AV_PIX_FMT_NONE;
    int standard = sd;
    bool full_range = false;

    SwsContext* fitting(const AVFrame& picture)
    {
        const int wanted_standard = standard_of(picture);
        const bool wanted_range = is_full_range(picture);
        if (scaler && width == picture.width && height == picture.height && format == picture.format &&
            standard == wanted_standard && full_range == wanted_range)
            return scaler.get();

        scaler.reset(sws_alloc_context());
        if (!scaler) return nullptr;
        width = picture.width;
        height = picture.height;
        format = picture.format;
        standard = wanted_standard;
        full_range = wanted_range;
        const struct {
            const char* name;
            int value;
        } options[] = {{"srcw", width}, {"srch", height},           {"src_format", format},
                       {"dstw", width}, {"dsth", height},           {"dst_format", AV_PIX_FMT_BGR0},
                       {"threads", 0},  {"sws_flags", SWS_BILINEAR}};
        for (const auto& option : options)
            av_opt_set_int(scaler.get(), option.name, option.value, 0);
        if (sws_init_context(scaler.get(), nullptr, nullptr) < 0) {
            scaler.reset();
            return nullptr;
        }
        constexpr int tables[] = {SWS_CS_ITU601, SWS_CS_ITU709, SWS_CS_BT2020};
        const int* table = sws_getCoefficients(tables[standard]);
        sws_setColorspaceDetails(scaler.get(), table, full_range, table, 1, 0, 1 << 16, 1 << 16);
        return scaler.get();
    }
};

bool convert_other(const AVFrame& picture, img::image& out)
{
    thread_local kept_scaler kept;
    SwsContext* scaler = kept.fitting(picture);
    const ffmpeg_ptr<AVFrame> packed(av_frame_alloc());
    if (!scaler || !packed || sws_scale_frame(scaler, packed.get(), &picture) < 0) return false;
    split_bgrx(*packed, out);
    return true;
}

} // namespace

bool convert_movie_picture(const AVFrame& picture, img::image& out)
{
    if (img::checked_image_size(picture.width, picture.height, 3) == 0) return false;
    img::allocate_image(out, "BGR", 8, picture.width, picture.height);
    out.attributes[0] = picture.width / 2;
    out.attributes[1] = picture.height / 2;
    switch (picture.format) {
    case AV_PIX_FMT_YUV420P:
    case AV_PIX_FMT_YUVJ420P:
        convert_yuv420(picture, out);
        return true;
    case AV_PIX_FMT_BGR0:
        split_bgrx(picture, out);
        return true;
    default:
        return convert_other(picture, out);
    }
}
