#include "player/formats/exr_zip.h"

#include "player/base/parallel.h"

#include <libdeflate.h>

#include <algorithm>
#include <cstring>
#include <memory>
#include <new>

namespace img {

namespace {

constexpr int lines_in_chunk = 16;

class chunk_packer
{
  public:
    chunk_packer() : packer_(libdeflate_alloc_compressor(4), libdeflate_free_compressor)
    {
        if (!packer_) throw std::bad_alloc();
    }

    // The chunk with its first line and its size in front.
    file_bytes pack(int y, std::span<const unsigned char> pixels)
    {
        sort_bytes(pixels);
        packed_.resize(libdeflate_zlib_compress_bound(packer_.get(), sorted_.size()));
        const std::size_t size = libdeflate_zlib_compress(packer_.get(), sorted_.data(), sorted_.size(),
                                                          packed_.data(), packed_.size());
        const bool is_shorter = size != 0 && size < pixels.size(); // noise stays as it is
        const std::span<const unsigned char> best = is_shorter ? std::span(packed_).first(size) : pixels;
        file_bytes chunk;
        chunk.reserve(8 + best.size());
        chunk.little<std::int32_t>(y);
        chunk.little<std::int32_t>(static_cast<std::int32_t>(best.size()));
        chunk.insert(chunk.end(), best.begin(), best.end());
        return chunk;
    }

  private:
    // First all low bytes, then all high ones, each as its distance from the one before.
    void sort_bytes(std::span<const unsigned char> pixels)
    {
        sorted_.resize(pixels.size());
        split_.resize(pixels.size());
        const std::size_t half = pixels.size() / 2;
        for (std::size_t i = 0; i < half; i++) {
            split_[i] = pixels[2 * i];
            split_[half + i] = pixels[2 * i + 1];
        }
        if (split_.empty()) return;
        sorted_[0] = split_[0];
        for (std::size_t i = 1; i < split_.size(); i++)
            sorted_[i] = static_cast<unsigned char>(split_[i] - split_[i - 1] + 128);
    }

    std::unique_ptr<libdeflate_compressor, void (*)(libdeflate_compressor*)> packer_;
    std::vector<unsigned char> split_, sorted_, packed_;
};

} // namespace

void exr_add_zip_pixels(file_bytes& start, int width, int height,
                        std::span<const std::uint16_t* const> channels)
{
    const int count = (height + lines_in_chunk - 1) / lines_in_chunk;
    const std::size_t row = 2 * static_cast<std::size_t>(width);
    std::vector<file_bytes> chunks(static_cast<std::size_t>(count));
    parallel_ranges(count, std::int64_t{width} * height, [&](int begin, int end) {
        chunk_packer packer;
        std::vector<unsigned char> pixels;
        for (int i = begin; i < end; i++) {
            const int first = i * lines_in_chunk, last = std::min(first + lines_in_chunk, height);
            pixels.resize(row * channels.size() * static_cast<std::size_t>(last - first));
            unsigned char* to = pixels.data();
            for (int y = first; y < last; y++)
                for (const std::uint16_t* const channel : channels) {
                    std::memcpy(to, channel + static_cast<std::size_t>(y) * static_cast<std::size_t>(width),
                                row);
                    to += row;
                }
            chunks[i] = packer.pack(first, pixels);
        }
    });

    unsigned char* place = start.data() + start.size() - 8 * chunks.size();
    std::uint64_t offset = start.size();
    for (const file_bytes& chunk : chunks) {
        std::memcpy(place, &offset, sizeof offset);
        place += sizeof offset;
        offset += chunk.size();
    }
    start.reserve(offset);
    for (const file_bytes& chunk : chunks)
        start.insert(start.end(), chunk.begin(), chunk.end());
}

} // namespace img
