#include "player/movies/ffmpeg_pictures.h"

#include "player/base/parallel.h"
#include "player/image/packed_rows.h"
#include "player/movies/ffmpeg_handles.h"

extern "C" {
#include <libavutil/display.h>
#include <libavutil/opt.h>
}

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <utility>

namespace {

enum standard { sd, hd, uhd, early_hd, early_sd };

struct standard_shares {
    double red, blue; // in the light
    int scaler_table;
};
constexpr standard_shares standards[] = {{0.299, 0.114, SWS_CS_ITU601},
                                         {0.2126, 0.0722, SWS_CS_ITU709},
                                         {0.2627, 0.0593, SWS_CS_BT2020},
                                         {0.212, 0.087, SWS_CS_SMPTE240M},
                                         {0.3, 0.11, SWS_CS_FCC}};

// Pictures that don't tell are taken for the first.
standard standard_of(const AVFrame& picture)
{
    switch (picture.colorspace) {
    case AVCOL_SPC_BT709:
        return hd;
    case AVCOL_SPC_BT2020_NCL:
    case AVCOL_SPC_BT2020_CL:
        return uhd;
    case AVCOL_SPC_SMPTE240M:
        return early_hd;
    case AVCOL_SPC_FCC:
        return early_sd;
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
    static const auto colors = [] {
        std::array<std::array<img::video_colors, std::size(standards)>, 2> made{};
        for (std::size_t i = 0; i < std::size(standards); i++)
            for (const bool full_range : {false, true})
                made[full_range][i] = img::make_video_colors(standards[i].red, standards[i].blue, full_range);
        made[false][sd] = img::standard_video;
        return made;
    }();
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
        const int* table = sws_getCoefficients(standards[standard].scaler_table);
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

// Blocks keep in the processor's memory what a row of the one and a column of the other share.
void turn_plane(img::byte_plane& plane, std::ptrdiff_t width, std::ptrdiff_t height, const picture_turn& turn)
{
    const std::ptrdiff_t out_width = turn.transposes ? height : width;
    const std::ptrdiff_t out_height = turn.transposes ? width : height;
    const std::ptrdiff_t right = (turn.transposes ? width : 1) * (turn.flips_x ? -1 : 1);
    const std::ptrdiff_t down = (turn.transposes ? 1 : width) * (turn.flips_y ? -1 : 1);
    img::byte_plane out(plane.size());
    const std::uint8_t* const first = plane.data() + (turn.flips_x ? -right * (out_width - 1) : 0) +
                                      (turn.flips_y ? -down * (out_height - 1) : 0);
    constexpr std::ptrdiff_t block = 32;
    const auto blocks = static_cast<int>((out_height + block - 1) / block);
    parallel_ranges(blocks, width * height, [&](int begin, int end) {
        for (std::ptrdiff_t top = begin * block; top < std::min(end * block, out_height); top += block)
            for (std::ptrdiff_t left = 0; left < out_width; left += block)
                for (std::ptrdiff_t y = top; y < std::min(top + block, out_height); y++)
                    for (std::ptrdiff_t x = left; x < std::min(left + block, out_width); x++)
                        out[static_cast<std::size_t>(y * out_width + x)] = first[x * right + y * down];
    });
    plane.swap(out);
}

} // namespace

// As the `ffmpeg` program does it, which leaves other angles than right ones to a filter.
picture_turn turn_of(const std::int32_t* matrix)
{
    if (!matrix) return {};
    double angle = -std::round(av_display_rotation_get(matrix));
    angle -= 360 * std::floor(angle / 360 + 0.9 / 360);
    const auto is_about = [&](double wanted) { return std::abs(angle - wanted) < 1; };
    if (is_about(90)) return {.transposes = true, .flips_x = matrix[3] <= 0, .flips_y = false};
    if (is_about(180)) return {.flips_x = matrix[0] < 0, .flips_y = matrix[4] < 0};
    if (is_about(270)) return {.transposes = true, .flips_x = matrix[3] < 0, .flips_y = true};
    return {.flips_y = is_about(0) && matrix[4] < 0};
}

static void turn_picture(img::image& picture, const picture_turn& turn)
{
    for (int k = 0; k < 3; k++)
        turn_plane(picture.planes[k], picture.width, picture.height, turn);
    if (!turn.transposes) return;
    std::swap(picture.width, picture.height);
    std::swap(picture.attributes[0], picture.attributes[1]);
}

static bool convert(const AVFrame& picture, img::image& out)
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

bool convert_movie_picture(const AVFrame& picture, const picture_turn& turn, img::image& out)
{
    if (!convert(picture, out)) return false;
    if (turn.transposes || turn.flips_x || turn.flips_y) turn_picture(out, turn);
    return true;
}
