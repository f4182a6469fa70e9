/*
 * Turns planes of 8-bit pixels into a complete PNG file in memory. Rows are interleaved and
 * filtered in parallel, each with the filter that seems best for it, then compressed as one zlib
 * stream and wrapped in chunks with checksums. Filtering needs only the picture's own pixels,
 * never filtered ones, and so the ranges of rows are independent of each other.
 */
#include "player/formats/png_encode.h"

#include "player/base/block_memory.h"
#include "player/base/parallel.h"

#include <libdeflate.h>

#include <algorithm>
#include <array>
#include <memory>
#include <new>

namespace img {

namespace {

using row_bytes = std::vector<std::uint8_t>;
using stream_bytes = lib::plane<std::uint8_t>; // as large as the picture

// Writes a row as its distance from what a filter predicts, and returns how far that is off in all.
template <class Predict>
std::uint32_t filter(const std::uint8_t* row, const std::uint8_t* above, std::size_t step, std::size_t count,
                     std::uint8_t* to, Predict predict)
{
    // The byte `step` back belongs to the same channel of the pixel to the left. For the first
    // pixel that lies in front of the row, so `step` bytes must be readable there.
    const std::uint8_t *const left = row - step, *const corner = above - step;
    std::uint32_t distance = 0;
    for (std::size_t i = 0; i < count; i++) {
        const auto difference = static_cast<std::uint8_t>(row[i] - predict(left[i], above[i], corner[i]));
        to[i] = difference;
        // Differences wrap at 256, so 250 is as near as 6: the smaller of 250 and 256 - 250 is
        // added.
        distance += std::min<std::uint8_t>(difference, static_cast<std::uint8_t>(-difference));
    }
    return distance;
}

// Without branches, since no byte waits for the one before it.
int paeth(int left, int up, int corner)
{
    // The prediction is left + up - corner, so its distance from left is |up - corner|, and from
    // up |left - corner|. With left 10, up 20 and corner 15 these are 5 and 5, and 0 from the
    // corner, which wins. On a tie the order is left, up, corner, as readers of PNG decide it;
    // hence the strict comparisons.
    const int to_left = std::abs(up - corner), to_up = std::abs(left - corner);
    const int to_corner = std::abs(left + up - 2 * corner);
    const int nearer = to_up < to_left ? up : left;
    return to_corner < std::min(to_left, to_up) ? corner : nearer;
}

// Rows come with a pixel of zeros in front of them.
class row_filters
{
  public:
    row_filters(std::size_t step, std::size_t count) : step_(step), count_(count)
    {
        for (row_bytes& candidate : candidates_)
            candidate.resize(count);
    }
    // The filter's number and the row as it leaves the shortest stream, as far as one can guess.
    void apply(const std::uint8_t* row, const std::uint8_t* above, std::uint8_t* to)
    {
        // `k` is both the place of the candidate and the filter's number in the PNG format, so the
        // order below is fixed.
        const auto try_filter = [&](std::size_t k, auto predict) {
            return filter(row, above, step_, count_, candidates_[k].data(), predict);
        };
        const std::array distances{
            try_filter(0, [](int, int, int) { return 0; }),
            try_filter(1, [](int left, int, int) { return left; }),
            try_filter(2, [](int, int up, int) { return up; }),
            try_filter(3, [](int left, int up, int) { return (left + up) / 2; }),
            try_filter(4, paeth),
        };
        // Of equal sums the first wins, so a row of zeros is left unfiltered.
        const auto best = std::min_element(distances.begin(), distances.end()) - distances.begin();
        *to = static_cast<std::uint8_t>(best);
        std::copy_n(candidates_[best].data(), count_, to + 1);
    }

  private:
    std::size_t step_, count_;
    std::array<row_bytes, 5> candidates_;
};

stream_bytes filtered_rows(const image& in, const std::vector<int>& planes)
{
    const std::size_t step = planes.size(), count = step * static_cast<std::size_t>(in.width);
    // One byte more per row for the filter's number: 100 x 50 pixels of three channels take 301 *
    // 50 = 15050 bytes.
    stream_bytes rows((count + 1) * static_cast<std::size_t>(in.height));
    parallel_ranges(in.height, static_cast<std::int64_t>(in.pixel_count()), [&](int begin, int end) {
        row_filters filters(step, count);
        // Both start as zeros, which is what the format assumes to the left of a row and above the
        // first one. Each range has its own buffers and writes only its own rows.
        row_bytes row(step + count), above(step + count);
        // A range that starts further down fetches the row above it from the image, so the result
        // is the same however the rows are divided.
        if (begin > 0) interleave_row(in, planes, begin - 1, above.data() + step);
        for (int y = begin; y < end; y++) {
            interleave_row(in, planes, y, row.data() + step);
            filters.apply(row.data() + step, above.data() + step,
                          rows.data() + static_cast<std::size_t>(y) * (count + 1));
            // This row is the next one's `above`. The zeros in front survive, as interleaving
            // writes behind them.
            row.swap(above);
        }
    });
    return rows;
}

void add_chunk(file_bytes& to, std::string_view type, std::span<const unsigned char> data)
{
    to.big<std::uint32_t>(static_cast<std::uint32_t>(data.size()));
    // The length counts the data alone, while the checksum covers type and data, so it begins
    // behind the length.
    const std::size_t begin = to.size();
    to.text(type);
    to.insert(to.end(), data.begin(), data.end());
    to.big<std::uint32_t>(libdeflate_crc32(0, to.data() + begin, to.size() - begin));
}

stream_bytes pack(const stream_bytes& rows)
{
    constexpr int level = 4; // higher ones take longer for two percent less
    const std::unique_ptr<libdeflate_compressor, void (*)(libdeflate_compressor*)> packer(
        libdeflate_alloc_compressor(level), libdeflate_free_compressor);
    if (!packer) throw std::bad_alloc();
    // With this much room the compressor can't run out of space; the resize then cuts the buffer
    // to what was used.
    stream_bytes packed(libdeflate_zlib_compress_bound(packer.get(), rows.size()));
    packed.resize(
        libdeflate_zlib_compress(packer.get(), rows.data(), rows.size(), packed.data(), packed.size()));
    return packed;
}

} // namespace

file_bytes encode_png(const image& in, const std::vector<int>& planes)
{
    // By number of channels: grey 0, grey with alpha 4, RGB 2, RGB with alpha 6. There must be one
    // to four planes.
    static constexpr unsigned char color_types[] = {0, 4, 2, 6};
    file_bytes header;
    header.big<std::uint32_t>(static_cast<std::uint32_t>(in.width));
    header.big<std::uint32_t>(static_cast<std::uint32_t>(in.height));
    header.insert(header.end(), {8, color_types[planes.size() - 1], 0, 0, 0});

    const stream_bytes packed = pack(filtered_rows(in, planes));
    file_bytes file{0x89, 'P', 'N', 'G', '\r', '\n', 0x1a, '\n'};
    // With a single IDAT, signature and chunk framing take 8 + 25 + 12 + 12 = 57 bytes, so
    // appending needn't reallocate.
    file.reserve(packed.size() + 100);
    add_chunk(file, "IHDR", header);
    // A chunk's length must stay below 2^31. Readers join the IDAT chunks into one stream, so it
    // may be cut anywhere: 2.5 GiB become chunks of 1, 1 and 0.5 GiB.
    constexpr std::size_t longest = 1 << 30;
    for (std::size_t at = 0; at < packed.size(); at += longest)
        add_chunk(file, "IDAT", std::span(packed.data() + at, std::min(longest, packed.size() - at)));
    add_chunk(file, "IEND", {});
    return file;
}

} // namespace img
