#include "player/formats/exr_chunks.h"

#include "player/base/parallel.h"
#include "player/formats/byte_sums.h"
#include "player/formats/half_rows.h"
#include "player/formats/inflate_pair.h"

#include <OpenEXR/ImfPartType.h>
#include <OpenEXR/openexr.h>
#include <emmintrin.h>
#include <libdeflate.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <memory>
#include <new>
#include <optional>

namespace img {

namespace {

using bytes = lib::plane<std::uint8_t>;

// A channel within a stored line, which holds all samples of one channel after those of the other.
struct line_channel {
    std::size_t bytes_before; // of each pixel, in the channels before
    bool is_float;
    std::size_t first_plane;
    std::size_t last_plane;
};

struct chunk_layout {
    std::vector<line_channel> channels;
    std::size_t pixel_bytes = 0;
    Imath::V2i size; // scan lines are chunks as wide as the data window
    bool tiled = false;
    bool compressed = false;
};

std::optional<chunk_layout> find_layout(const Imf::Header& header, const exr_windows& windows,
                                        std::span<const exr_shown_channel> shown)
{
    chunk_layout layout;
    layout.tiled = header.hasType() ? header.type() == Imf::TILEDIMAGE : header.hasTileDescription();
    if (!layout.tiled && header.hasType() && header.type() != Imf::SCANLINEIMAGE) return {};
    layout.compressed = header.compression() != Imf::NO_COMPRESSION;
    if (layout.compressed && header.compression() != Imf::ZIP_COMPRESSION &&
        header.compression() != Imf::ZIPS_COMPRESSION)
        return {};
    layout.size = {windows.data_width(), header.compression() == Imf::ZIP_COMPRESSION ? 16 : 1};
    if (layout.tiled) {
        const Imf::TileDescription& tile = header.tileDescription();
        layout.size = {std::min(static_cast<int>(tile.xSize), windows.data_width()),
                       std::min(static_cast<int>(tile.ySize), windows.data_height())};
    }

    for (auto c = header.channels().begin(); c != header.channels().end(); ++c) {
        const Imf::Channel& channel = c.channel();
        if (channel.xSampling != 1 || channel.ySampling != 1) return {};
        for (const exr_shown_channel& use : shown) {
            if (use.name != c.name()) continue;
            if (channel.type == Imf::UINT) return {};
            layout.channels.push_back(
                {layout.pixel_bytes, channel.type == Imf::FLOAT, use.first_plane, use.last_plane});
        }
        layout.pixel_bytes += channel.type == Imf::HALF ? 2 : 4;
    }
    return layout;
}

std::int64_t read_callback(exr_const_context_t, void* file, void* buffer, std::uint64_t count,
                           std::uint64_t offset, exr_stream_error_func_ptr_t)
{
    try {
        return static_cast<const input_file*>(file)->read_at(static_cast<std::int64_t>(offset), buffer,
                                                             static_cast<std::int64_t>(count));
    } catch (const std::exception&) {
        return -1; // exceptions can't pass through a C library
    }
}

std::int64_t size_callback(exr_const_context_t, void* file)
{
    return static_cast<const input_file*>(file)->size();
}

// Finds the pieces of a part. Several threads may ask at once.
class chunk_finder
{
  public:
    explicit chunk_finder(const input_file& file)
    {
        exr_context_initializer_t setup = EXR_DEFAULT_CONTEXT_INITIALIZER;
        setup.error_handler_fn = [](exr_const_context_t, exr_result_t, const char*) {};
        setup.user_data = const_cast<input_file*>(&file);
        setup.read_fn = read_callback;
        setup.size_fn = size_callback;
        setup.flags = EXR_CONTEXT_FLAG_DISABLE_CHUNK_RECONSTRUCTION;
        if (exr_start_read(&context_, file.name(), &setup) != EXR_ERR_SUCCESS) context_ = nullptr;
    }
    ~chunk_finder()
    {
        if (context_) exr_finish(&context_);
    }
    chunk_finder(const chunk_finder&) = delete;
    chunk_finder& operator=(const chunk_finder&) = delete;

    explicit operator bool() const { return context_ != nullptr; }
    bool find_lines(int part, int y, exr_chunk_info_t& chunk) const
    {
        return exr_read_scanline_chunk_info(context_, part, y, &chunk) == EXR_ERR_SUCCESS;
    }
    // Of the picture at its full size.
    bool find_tile(int part, Imath::V2i place, exr_chunk_info_t& chunk) const
    {
        return exr_read_tile_chunk_info(context_, part, place.x, place.y, 0, 0, &chunk) == EXR_ERR_SUCCESS;
    }

  private:
    exr_context_t context_ = nullptr;
};

// The lines of one chunk. ZIP keeps the even bytes of all lines before the odd ones, each as its difference
// from the byte before it.
class chunk_lines
{
  public:
    bool read(const input_file& file, const exr_chunk_info_t& chunk, std::size_t size, bool may_be_packed)
    {
        if (chunk.unpacked_size != size || chunk.packed_size > size) return false;
        const auto stored = static_cast<std::int64_t>(chunk.packed_size);
        make_room(packed_, size);
        if (file.read_at(static_cast<std::int64_t>(chunk.data_offset), packed_.data(), stored) != stored)
            return false;
        // What wouldn't shrink is stored as it is.
        split_ = may_be_packed && chunk.packed_size < size;
        first_ = packed_.data();
        if (!split_) return chunk.packed_size == size;

        make_room(unpacked_, size);
        first_ = unpacked_.data();
        second_ = first_ + size / 2;
        piece_ = {packed_.data(), static_cast<std::size_t>(stored), unpacked_.data(), size};
        return true;
    }

    bool is_packed() const { return split_; }
    const pair_inflater::piece& piece() const { return piece_; }
    // After the piece has been unpacked.
    void add_up() const
    {
        // Each difference has 128 added to it, except the first byte, which is whole.
        piece_.out[0] = static_cast<std::uint8_t>(piece_.out[0] + 128);
        add_up_bytes(piece_.out, piece_.size, 128);
    }

    // Offset and count are even.
    void copy(std::size_t offset, void* to, std::size_t count) const
    {
        if (!split_) {
            std::memcpy(to, first_ + offset, count);
            return;
        }
        const std::uint8_t* even = first_ + offset / 2;
        const std::uint8_t* odd = second_ + offset / 2;
        auto* out = static_cast<std::uint8_t*>(to);
        std::size_t i = 0;
        for (; i + 16 <= count / 2; i += 16) {
            const __m128i a = _mm_loadu_si128(reinterpret_cast<const __m128i*>(even + i));
            const __m128i b = _mm_loadu_si128(reinterpret_cast<const __m128i*>(odd + i));
            _mm_storeu_si128(reinterpret_cast<__m128i*>(out + 2 * i), _mm_unpacklo_epi8(a, b));
            _mm_storeu_si128(reinterpret_cast<__m128i*>(out + 2 * i + 16), _mm_unpackhi_epi8(a, b));
        }
        for (; i < count / 2; i++) {
            out[2 * i] = even[i];
            out[2 * i + 1] = odd[i];
        }
    }

  private:
    static void make_room(bytes& buffer, std::size_t size)
    {
        if (buffer.size() < size + pair_inflater::slack) buffer.resize(size + pair_inflater::slack);
    }

    bytes packed_; // both are kept from frame to frame
    bytes unpacked_;
    pair_inflater::piece piece_;
    const std::uint8_t* first_ = nullptr;
    const std::uint8_t* second_ = nullptr;
    bool split_ = false;
};

// What a thread unpacks chunks with.
class unpacker
{
  public:
    unpacker()
    {
        if (!inflater_) throw std::bad_alloc();
    }

    bool unpack(std::span<const chunk_lines> chunks)
    {
        const bool paired = chunks.size() == 2 && chunks[0].is_packed() && chunks[1].is_packed() &&
                            pair_inflater::is_usable();
        std::array<bool, 2> done{};
        if (paired) done = pairs_.run(chunks[0].piece(), chunks[1].piece());
        for (std::size_t i = 0; i < chunks.size(); i++) {
            if (!chunks[i].is_packed()) continue;
            if (!done[i] && !unpack(chunks[i].piece())) return false;
            chunks[i].add_up();
        }
        return true;
    }

  private:
    bool unpack(const pair_inflater::piece& piece)
    {
        std::size_t done = 0;
        return libdeflate_zlib_decompress(inflater_.get(), piece.packed, piece.packed_size, piece.out,
                                          piece.size, &done) == LIBDEFLATE_SUCCESS &&
               done == piece.size;
    }

    std::unique_ptr<libdeflate_decompressor, void (*)(libdeflate_decompressor*)> inflater_{
        libdeflate_alloc_decompressor(), libdeflate_free_decompressor};
    pair_inflater pairs_;
};

// The part of one stored line that the picture shows. The chunk's own pixels are the data window here.
void place_line(const chunk_lines& lines, const chunk_layout& layout, const exr_windows& chunk, int y,
                image& out)
{
    const std::size_t skipped = chunk.skipped_columns();
    const std::size_t count = chunk.shown_columns();
    const auto width = static_cast<std::size_t>(chunk.data_width());
    const std::size_t line = static_cast<std::size_t>(y - chunk.data.min.y) * width * layout.pixel_bytes;
    for (const line_channel& channel : layout.channels) {
        const auto row = [&](std::size_t plane) {
            return reinterpret_cast<std::uint16_t*>(out.planes[plane].data()) + chunk.first_pixel(y);
        };
        const std::size_t offset = line + channel.bytes_before * width;
        std::uint16_t* to = row(channel.first_plane);
        if (channel.is_float) {
            thread_local std::vector<float> values;
            values.resize(count);
            lines.copy(offset + skipped * 4, values.data(), count * 4);
            float_row_to_half(values.data(), to, count);
        } else {
            lines.copy(offset + skipped * 2, to, count * 2);
        }
        for (std::size_t plane = channel.first_plane + 1; plane <= channel.last_plane; plane++)
            std::memcpy(row(plane), to, count * 2);
    }
}

} // namespace

bool exr_read_chunks(const exr_file& in, int part, const exr_windows& windows,
                     std::span<const exr_shown_channel> shown, image& out)
{
    const auto layout = find_layout(in.parts.header(part), windows, shown);
    if (!layout) return false;
    const chunk_finder finder(in.bytes);
    if (!finder) return false;

    // Only chunks that are shown.
    const Imath::V2i size = layout->size;
    const Imath::V2i first = (windows.overlap.min - windows.data.min) / size;
    const Imath::V2i last = (windows.overlap.max - windows.data.min) / size;
    const int across = last.x - first.x + 1;
    const auto place_of = [&](int i) { return first + Imath::V2i(i % across, i / across); };
    const auto windows_of = [&](int i) {
        exr_windows chunk = windows;
        const Imath::V2i min = windows.data.min + place_of(i) * size;
        chunk.data = exr_intersection({min, min + size - Imath::V2i(1, 1)}, windows.data);
        chunk.overlap = exr_intersection(chunk.data, windows.overlap);
        return chunk;
    };
    const auto read_chunk = [&](int i, chunk_lines& lines) {
        const exr_windows stored = windows_of(i);
        const auto pixels =
            static_cast<std::size_t>(stored.data_width()) * static_cast<std::size_t>(stored.data_height());
        exr_chunk_info_t chunk;
        return (layout->tiled ? finder.find_tile(part, place_of(i), chunk)
                              : finder.find_lines(part, stored.data.min.y, chunk)) &&
               lines.read(in.bytes, chunk, layout->pixel_bytes * pixels, layout->compressed);
    };
    const auto place_chunk = [&](int i, const chunk_lines& lines) {
        const exr_windows stored = windows_of(i);
        for (int y = stored.overlap.min.y; y <= stored.overlap.max.y; y++)
            place_line(lines, *layout, stored, y, out);
    };
    const std::size_t chunk_bytes =
        layout->pixel_bytes * static_cast<std::size_t>(size.x) * static_cast<std::size_t>(size.y);
    std::atomic<bool> complete = true;
    const auto read_chunks = [&](int begin, int end) {
        thread_local unpacker work;
        thread_local std::array<chunk_lines, 2> kept;
        std::array<chunk_lines, 2> large; // tiles may be as large as the picture: their room is given back
        std::array<chunk_lines, 2>& pair = chunk_bytes > 16'000'000 ? large : kept;
        for (int i = begin; i < end && complete; i += 2) {
            const int count = std::min(end - i, 2);
            bool good = true;
            for (int k = 0; k < count; k++)
                good = good && read_chunk(i + k, pair[k]);
            if (!good || !work.unpack(std::span(pair).first(count))) {
                complete = false;
                return;
            }
            for (int k = 0; k < count; k++)
                place_chunk(i + k, pair[k]);
        }
    };
    const std::int64_t pixels = std::int64_t{windows.width()} * windows.height();
    parallel_ranges(across * (last.y - first.y + 1), pixels, read_chunks, std::max(2, 16 / size.y));
    return complete;
}

} // namespace img
