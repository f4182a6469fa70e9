#pragma once

extern "C" {
#include <libavcodec/avcodec.h>
}

#include <cstddef>
#include <mutex>

// Where a decoder puts its pictures: into large pages, which serve others after them. Making as many single
// pages can take longer than decoding what they hold. Lives as long as the decoder; pictures may live longer.
class picture_memory
{
  public:
    picture_memory() = default;
    ~picture_memory() { av_buffer_pool_uninit(&blocks_); }
    picture_memory(const picture_memory&) = delete;
    picture_memory& operator=(const picture_memory&) = delete;

    void serve(AVCodecContext& decoder); // before it's opened

  private:
    static int give(AVCodecContext* decoder, AVFrame* picture, int flags);
    bool lay_out(AVCodecContext& decoder, AVFrame& picture);
    AVBufferRef* take_block(std::size_t bytes);

    std::mutex mutex_; // decoders ask on threads of their own
    AVBufferPool* blocks_ = nullptr;
    std::size_t block_bytes_ = 0;
};
