#include "player/movies/picture_memory.h"

#include "platform/system.h"

extern "C" {
#include <libavutil/imgutils.h>
#include <libavutil/pixdesc.h>
}

#include <algorithm>
#include <cstdint>

namespace {

constexpr std::size_t large_page = 2 << 20;
constexpr std::size_t read_behind = 64; // by decoders, at the end of a picture

AVBufferRef* make_block(void*, std::size_t bytes)
{
    void* const pages = platform::map_pages(bytes);
    if (!pages) return nullptr;
    const auto free_block = [](void* size, std::uint8_t* block) {
        platform::unmap_pages(block, reinterpret_cast<std::size_t>(size));
    };
    AVBufferRef* const block = av_buffer_create(static_cast<std::uint8_t*>(pages), bytes, free_block,
                                                reinterpret_cast<void*>(bytes), 0);
    if (!block) platform::unmap_pages(pages, bytes);
    return block;
}

} // namespace

void picture_memory::serve(AVCodecContext& decoder)
{
    decoder.opaque = this;
    decoder.get_buffer2 = give;
#if LIBAVCODEC_VERSION_MAJOR < 60 // later ones take it for granted
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wdeprecated-declarations"
    decoder.thread_safe_callbacks = 1;
#pragma GCC diagnostic pop
#endif
}

int picture_memory::give(AVCodecContext* decoder, AVFrame* picture, int flags)
{
    auto& memory = *static_cast<picture_memory*>(decoder->opaque);
    const bool may_choose = decoder->codec->capabilities & AV_CODEC_CAP_DR1;
    if (may_choose && memory.lay_out(*decoder, *picture)) return 0;
    return avcodec_default_get_buffer2(decoder, picture, flags);
}

// False for what the library shall do itself: small pictures and unusual formats.
bool picture_memory::lay_out(AVCodecContext& decoder, AVFrame& picture)
{
    const auto format = static_cast<AVPixelFormat>(picture.format);
    const AVPixFmtDescriptor* const about = av_pix_fmt_desc_get(format);
    if (!about || about->flags & (AV_PIX_FMT_FLAG_PAL | AV_PIX_FMT_FLAG_HWACCEL)) return false;

    int width = picture.width, height = picture.height, alignment[AV_NUM_DATA_POINTERS];
    avcodec_align_dimensions2(&decoder, &width, &height, alignment);
    int lines[4];
    const auto fits = [&](const int& line) { return line % std::max(alignment[&line - lines], 1) == 0; };
    do {
        if (av_image_fill_linesizes(lines, format, width) < 0) return false;
        width += 16;
    } while (!std::all_of(lines, lines + 4, fits));

    const std::ptrdiff_t distances[4] = {lines[0], lines[1], lines[2], lines[3]};
    std::size_t planes[4], bytes = read_behind;
    if (av_image_fill_plane_sizes(planes, format, height, distances) < 0) return false;
    for (const std::size_t plane : planes)
        bytes += plane;
    if (bytes < large_page / 2) return false;
    picture.buf[0] = take_block((bytes + large_page - 1) / large_page * large_page);
    if (!picture.buf[0]) return false;

    std::uint8_t* at = picture.buf[0]->data;
    for (int i = 0; i < 4 && planes[i] > 0; at += planes[i++]) {
        picture.data[i] = at;
        picture.linesize[i] = lines[i];
    }
    picture.extended_data = picture.data;
    return true;
}

AVBufferRef* picture_memory::take_block(std::size_t bytes)
{
    const std::lock_guard lock(mutex_);
    if (bytes != block_bytes_) {
        av_buffer_pool_uninit(&blocks_);
        blocks_ = av_buffer_pool_init2(bytes, nullptr, make_block, nullptr);
        block_bytes_ = blocks_ ? bytes : 0;
    }
    return blocks_ ? av_buffer_pool_get(blocks_) : nullptr;
}
