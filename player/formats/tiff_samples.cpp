/*
 * Turns the strips or tiles of a TIFF file into rows of single samples and hands these to a
 * callback. The fast way asks libtiff only for the layout and the place of each tile, before any
 * thread starts. Then the threads read and unpack tiles on their own, and each row has its bytes
 * swapped, its samples split and its differences summed, as needed. The threads share one flag
 * that stops them at the first damaged tile, while buffers belong to a single thread. The slow way
 * lets libtiff unpack everything on the calling thread and shares only the splitting of samples.
 */
#include "player/formats/tiff_samples.h"

#include "player/base/parallel.h"
#include "player/formats/byte_sums.h"
#include "player/formats/lzw.h"
#include "player/image/packed_rows.h"

#include <libdeflate.h>

#include <algorithm>
#include <atomic>
#include <memory>
#include <new>
#include <optional>
#include <vector>

namespace img {

namespace {

// What a byte of the file may stand for at most. LZW makes 3,838 of a code of 12 bits.
constexpr std::size_t most_packing = 4096;

// Bounds the list of places, which takes 16 bytes for each tile, and lets tile numbers be counted
// in an int.
constexpr std::int64_t most_tiles = 1 << 20;

// A thread gives larger memory back.
constexpr std::size_t most_kept = 16 << 20;

// Strips are tiles as wide as the picture, but the last one ends with it.
struct tile_layout {
    int width = 0; // of the picture
    int height = 0;
    int tile_width = 0;
    int tile_height = 0;
    bool strips = false;
    int across = 0;
    int down = 0;
    int planes = 1;  // tiles for the same place, each with one sample
    int samples = 0; // in each pixel of a tile
    int bytes = 0;   // of a sample
    int compression = 0;
    // Stays like this for plain data, as find_layout returns before it asks for the predictor.
    int differences = PREDICTOR_NONE;
    bool swapped = false;

    // Counts the whole width of a tile, also where it reaches beyond the picture. A tile 64 wide
    // with 4 samples has 256 values in a row, or 512 bytes at 16 bits.
    std::size_t row_values() const
    {
        return static_cast<std::size_t>(tile_width) * static_cast<std::size_t>(samples);
    }
    std::size_t row_bytes() const { return row_values() * static_cast<std::size_t>(bytes); }
};

// T must have the size that libtiff writes for this tag, since the pointer goes through variable
// arguments unchecked. Larger values become INT32_MAX: the default for rows per strip, 0xFFFFFFFF,
// thus stays positive and is cut to the picture's height by the callers.
template <class T>
int get(TIFF* tiff, std::uint32_t tag)
{
    T value{};
    TIFFGetFieldDefaulted(tiff, tag, &value);
    return static_cast<int>(std::min<std::int64_t>(value, INT32_MAX));
}

// Rounds up without a sum that could overflow: 301 columns in tiles of 64 make 300 / 64 + 1 = 5.
int tiles_for(int size, int tile_size)
{
    return (size - 1) / tile_size + 1;
}

// Empty for whatever the fast way doesn't handle. Code further on relies on these checks and
// doesn't repeat them.
std::optional<tile_layout> find_layout(TIFF* tiff)
{
    tile_layout tiles;
    tiles.width = get<std::uint32_t>(tiff, TIFFTAG_IMAGEWIDTH);
    tiles.height = get<std::uint32_t>(tiff, TIFFTAG_IMAGELENGTH);
    tiles.strips = !TIFFIsTiled(tiff);
    tiles.tile_width = tiles.strips ? tiles.width : get<std::uint32_t>(tiff, TIFFTAG_TILEWIDTH);
    tiles.tile_height = tiles.strips ? std::min(tiles.height, get<std::uint32_t>(tiff, TIFFTAG_ROWSPERSTRIP))
                                     : get<std::uint32_t>(tiff, TIFFTAG_TILELENGTH);
    tiles.samples = get<std::uint16_t>(tiff, TIFFTAG_SAMPLESPERPIXEL);
    // Separate planes are treated as more tiles of one sample each: 3 samples in 1 plane become 1
    // sample in 3 planes.
    if (get<std::uint16_t>(tiff, TIFFTAG_PLANARCONFIG) == PLANARCONFIG_SEPARATE)
        std::swap(tiles.samples, tiles.planes);
    const int bits = get<std::uint16_t>(tiff, TIFFTAG_BITSPERSAMPLE);
    if (bits != 8 && bits != 16 && bits != 32 && bits != 64) return {};
    tiles.bytes = bits / 8;
    // Single bytes have no order, so they skip the swap even in a file of the other byte order.
    tiles.swapped = TIFFIsByteSwapped(tiff) && tiles.bytes > 1;
    if (checked_image_size(tiles.tile_width, tiles.tile_height, std::int64_t{tiles.samples} * tiles.bytes) ==
        0)
        return {};
    tiles.across = tiles_for(tiles.width, tiles.tile_width);
    tiles.down = tiles_for(tiles.height, tiles.tile_height);
    const std::int64_t count = std::int64_t{tiles.across} * tiles.down * tiles.planes;
    // The count has to agree with libtiff's, because the place of a tile in the picture is later
    // worked out from its number alone.
    if (count > most_tiles || count != (tiles.strips ? TIFFNumberOfStrips(tiff) : TIFFNumberOfTiles(tiff)))
        return {};

    tiles.compression = get<std::uint16_t>(tiff, TIFFTAG_COMPRESSION);
    if (tiles.compression == COMPRESSION_NONE) return tiles;
    // Both codes stand for the same zlib data, so one is enough from here on.
    if (tiles.compression == COMPRESSION_DEFLATE) tiles.compression = COMPRESSION_ADOBE_DEFLATE;
    if (tiles.compression != COMPRESSION_LZW && tiles.compression != COMPRESSION_ADOBE_DEFLATE) return {};
    tiles.differences = get<std::uint16_t>(tiff, TIFFTAG_PREDICTOR);
    // The floating point predictor spreads the bytes of a value over the row, which means nothing
    // for values of one byte.
    const bool is_known = tiles.differences <= PREDICTOR_HORIZONTAL ||
                          (tiles.differences == PREDICTOR_FLOATINGPOINT && tiles.bytes > 1);
    if (!is_known || get<std::uint16_t>(tiff, TIFFTAG_FILLORDER) != FILLORDER_MSB2LSB) return {};
    return tiles;
}

// Memory of one thread, kept from frame to frame.
struct workspace {
    workspace()
    {
        if (!inflater) throw std::bad_alloc();
    }

    // A decompressor must not be used by two threads at once, so each workspace owns one.
    std::unique_ptr<libdeflate_decompressor, void (*)(libdeflate_decompressor*)> inflater{
        libdeflate_alloc_decompressor(), libdeflate_free_decompressor};
    lzw_unpacker lzw;
    // This and the next buffer only grow, so they may be larger than the current tile, and bytes
    // behind it are left from earlier ones.
    lib::plane<unsigned char> packed;
    lib::plane<unsigned char> unpacked;
    std::vector<unsigned char> split;
    std::vector<unsigned char> joined;
};

// --- Rows

template <class T>
void swap_bytes(unsigned char* row, std::size_t values)
{
    for (std::size_t i = 0; i < values; i++) {
        const T value = load_big<T>(row + i * sizeof(T));
        std::memcpy(row + i * sizeof(T), &value, sizeof(T));
    }
}

// Undoes horizontal differences in place. Sums wrap around at the size of T, as the differences
// did: 65535 and then 2 give 65535 and 1 at 16 bits. Samples must be split before, so that the
// value to the left is of the same sample.
template <class T>
void add_up(unsigned char* values, std::size_t count)
{
    T sum = 0;
    for (std::size_t i = 0; i < count; i++) {
        sum = static_cast<T>(sum + load_little<T>(values + i * sizeof(T)));
        std::memcpy(values + i * sizeof(T), &sum, sizeof(T));
    }
}

// Floats come as their highest bytes, all of a row, then the next ones.
template <class T>
void join_bytes(const unsigned char* bytes, unsigned char* values, std::size_t count)
{
    // With two values of 16 bits, the bytes 3F 40 80 00 become 3F80 and 4000. The target can't be
    // the source, as the first value written would cover bytes that the second still needs.
    for (std::size_t i = 0; i < count; i++) {
        T value = 0;
        // The byte is widened before the shift, which goes up to 56 bits for the largest type.
        for (std::size_t k = 0; k < sizeof(T); k++)
            value |= static_cast<T>(static_cast<T>(bytes[k * count + i]) << 8 * (sizeof(T) - 1 - k));
        std::memcpy(values + i * sizeof(T), &value, sizeof(T));
    }
}

// Puts all first samples of the row before all second ones, and so on: RGBRGB becomes RRGGBB. The
// target needs room for samples * count values and must not overlap the row.
template <class T>
void split_samples(const unsigned char* row, unsigned char* to, std::size_t samples, std::size_t count)
{
    if (samples == 3 && sizeof(T) == 1) return split_bgr24(row, to, to + count, to + 2 * count, count);
    for (std::size_t k = 0; k < samples; k++)
        for (std::size_t i = 0; i < count; i++, to += sizeof(T))
            std::memcpy(to, row + (i * samples + k) * sizeof(T), sizeof(T));
}

// Changes the row in place when it has one sample, so it must be writable and is good for one pass
// only. T is chosen by size alone: floats travel as unsigned integers of the same bits.
template <class T>
void take_row(unsigned char* row, const tile_layout& tiles, int sample, int x, int y, workspace& work,
              const take_tiff_samples& take)
{
    const auto width = static_cast<std::size_t>(tiles.tile_width);
    const auto samples = static_cast<std::size_t>(tiles.samples);
    const std::size_t bytes = width * sizeof(T); // of one sample
    const bool in_bytes = tiles.differences == PREDICTOR_FLOATINGPOINT;
    // Has to come before the sums, which work on whole values. Floating point differences are of
    // bytes, already ordered from the highest down in either kind of file.
    if (tiles.swapped && !in_bytes) swap_bytes<T>(row, tiles.row_values());
    unsigned char* values = row;
    if (samples > 1) {
        work.split.resize(samples * bytes);
        values = work.split.data();
        // Here the row has the highest bytes of all samples, then the next ones, so it is split
        // byte by byte. Two pixels with samples A and B of 16 bits come as the high bytes ABAB,
        // then the low bytes ABAB. The split gives AAAA, two high and two low bytes, which is what
        // join_bytes expects.
        if (in_bytes)
            split_samples<std::uint8_t>(row, values, samples, bytes);
        else
            split_samples<T>(row, values, samples, width);
    }
    for (int k = 0; k < tiles.samples; k++, values += bytes) {
        unsigned char* whole = values;
        // The sum over floating point bytes runs through the whole row, from the highest bytes on
        // into the next ones, so it must be done before they are joined.
        if (in_bytes || (tiles.differences == PREDICTOR_HORIZONTAL && sizeof(T) == 1))
            add_up_bytes(values, bytes);
        else if (tiles.differences == PREDICTOR_HORIZONTAL)
            add_up<T>(values, width);
        if (in_bytes) {
            work.joined.resize(bytes);
            whole = work.joined.data();
            join_bytes<T>(values, whole, width);
        }
        // Columns beyond the right edge are unpacked but not handed on: at x = 256 in a picture
        // 301 wide, a tile of 64 gives 45. The memory is used again for the next row, so the
        // callback has to copy what it keeps.
        take(whole, sample + k, x, y, std::min(tiles.tile_width, tiles.width - x));
    }
}

// Null when the tile is damaged.
unsigned char* read_tile(const input_file& file, const tile_layout& tiles, std::uint64_t offset,
                         std::uint64_t packed_size, std::size_t size, workspace& work)
{
    const auto file_size = static_cast<std::uint64_t>(file.size());
    // The order of the tests keeps the subtraction from wrapping around. The last one refuses
    // sizes that so few bytes can't make, before memory is taken for them: 1 MiB needs at least
    // 256 packed bytes.
    if (offset > file_size || packed_size > file_size - offset || size / most_packing > packed_size)
        return nullptr;
    const std::size_t room = packed_size + sizeof(std::uint64_t);
    if (work.packed.size() < room) work.packed.resize(room);
    const auto expected = static_cast<std::int64_t>(packed_size);
    if (file.read_at(static_cast<std::int64_t>(offset), work.packed.data(), expected) != expected)
        return nullptr;

    // Plain data is used where it was read. Bytes beyond the expected size are ignored, but fewer
    // mean damage.
    if (tiles.compression == COMPRESSION_NONE) return packed_size >= size ? work.packed.data() : nullptr;
    if (tiles.compression == COMPRESSION_LZW)
        return work.lzw.unpack({work.packed.data(), packed_size}, size).data();
    if (work.unpacked.size() < size) work.unpacked.resize(size);
    std::size_t done = 0;
    // With a place for the real size, libdeflate also reports success for output that is too
    // short, hence the second test below. Output that doesn't fit is an error.
    const bool whole = libdeflate_zlib_decompress(work.inflater.get(), work.packed.data(), packed_size,
                                                  work.unpacked.data(), size, &done) == LIBDEFLATE_SUCCESS;
    return whole && done == size ? work.unpacked.data() : nullptr;
}

} // namespace

// When this returns false, the callback may already have had rows from other tiles, so a caller
// has to let later rows replace them.
bool read_tiff_samples(TIFF* tiff, const input_file& file, const take_tiff_samples& take)
{
    const std::optional<tile_layout> layout = find_layout(tiff);
    if (!layout) return false;
    const tile_layout& tiles = *layout;
    const int count = tiles.across * tiles.down * tiles.planes;
    // Not for several threads: the library may read these from the file when it's asked.
    struct place {
        std::uint64_t offset;
        std::uint64_t size;
    };
    std::vector<place> places;
    for (int i = 0; i < count; i++)
        places.push_back({TIFFGetStrileOffset(tiff, static_cast<std::uint32_t>(i)),
                          TIFFGetStrileByteCount(tiff, static_cast<std::uint32_t>(i))});

    const auto take_any_row = tiles.bytes == 1   ? take_row<std::uint8_t>
                              : tiles.bytes == 2 ? take_row<std::uint16_t>
                              : tiles.bytes == 4 ? take_row<std::uint32_t>
                                                 : take_row<std::uint64_t>;
    // Checked before each tile, so that the other threads stop soon after one finds damage.
    std::atomic<bool> complete = true;
    const auto read = [&](int begin, int end) {
        thread_local std::optional<workspace> work;
        for (int i = begin; i < end && complete; i++) {
            if (!work) work.emplace();
            // Numbers run along a row of tiles, then down, then through the planes. With 5 across,
            // 4 down and tiles of 64, number 47 is plane 2, column 2 and row 1, so x = 128 and y =
            // 64.
            const int sample = i / (tiles.across * tiles.down);
            const int x = i % tiles.across * tiles.tile_width;
            const int y = i / tiles.across % tiles.down * tiles.tile_height;
            const int rows = std::min(tiles.tile_height, tiles.height - y);
            // The last strip holds only the rows that are left, while a tile is always stored in
            // full. At a height of 203 and 64 rows each, the last strip unpacks to 11 rows, but a
            // tile to 64, of which 11 are taken.
            const std::size_t size =
                tiles.row_bytes() * static_cast<std::size_t>(tiles.strips ? rows : tiles.tile_height);
            const place& at = places[static_cast<std::size_t>(i)];
            unsigned char* row = read_tile(file, tiles, at.offset, at.size, size, *work);
            if (!row) {
                complete = false;
                return;
            }
            for (int k = 0; k < rows; k++, row += tiles.row_bytes())
                take_any_row(row, tiles, sample, x, y + k, *work, take);
            // Must follow the last use of row, which may point into this memory. The next tile on
            // this thread makes a new workspace.
            if (size > most_kept) work.reset();
        }
    };
    // The ranges use local variables by reference and the flag is read right after, so all of them
    // must be done when this call returns.
    parallel_ranges(count, std::int64_t{tiles.width} * tiles.height, read);
    return complete;
}

bool read_tiff_samples_slowly(TIFF* tiff, const take_tiff_samples& take)
{
    const int width = get<std::uint32_t>(tiff, TIFFTAG_IMAGEWIDTH);
    const int height = get<std::uint32_t>(tiff, TIFFTAG_IMAGELENGTH);
    const int bytes = get<std::uint16_t>(tiff, TIFFTAG_BITSPERSAMPLE) / 8;
    const int samples = get<std::uint16_t>(tiff, TIFFTAG_SAMPLESPERPIXEL);
    const bool separate = get<std::uint16_t>(tiff, TIFFTAG_PLANARCONFIG) == PLANARCONFIG_SEPARATE;
    const auto split = bytes == 1   ? split_samples<std::uint8_t>
                       : bytes == 2 ? split_samples<std::uint16_t>
                       : bytes == 4 ? split_samples<std::uint32_t>
                                    : split_samples<std::uint64_t>;
    std::vector<unsigned char> apart;
    // Rows with one sample go on as they are. Others are split first: with 100 pixels of 16 bits,
    // sample 1 starts at byte 200.
    const auto take_row = [&](const unsigned char* row, int sample, int x, int y, int count) {
        if (separate || samples == 1) return take(row, sample, x, y, count);
        const auto sample_bytes = static_cast<std::size_t>(count * bytes);
        apart.resize(sample_bytes * static_cast<std::size_t>(samples));
        split(row, apart.data(), static_cast<std::size_t>(samples), static_cast<std::size_t>(count));
        for (int k = 0; k < samples; k++)
            take(apart.data() + sample_bytes * static_cast<std::size_t>(k), k, x, y, count);
    };

    bool whole = true;
    const auto read_strips = [&](int sample) {
        const int strip_rows = std::min(height, get<std::uint32_t>(tiff, TIFFTAG_ROWSPERSTRIP));
        std::vector<unsigned char> row(TIFFScanlineSize64(tiff));
        for (int top = 0; top < height; top += strip_rows)
            for (int y = top; y < std::min(top + strip_rows, height); y++) {
                // Rows are asked for from the top down, plane by plane, because libtiff can't step
                // back within a packed strip without starting it again.
                if (TIFFReadScanline(tiff, row.data(), static_cast<std::uint32_t>(y),
                                     static_cast<std::uint16_t>(sample)) < 0) {
                    // Only this strip is given up. Its rows up to here have been taken, and the
                    // outer loop goes on with the next strip.
                    whole = false;
                    break; // the library would go on with the strip before
                }
                take_row(row.data(), sample, 0, y, width);
            }
    };
    const auto read_tiles = [&](int sample) {
        const int tile_width = get<std::uint32_t>(tiff, TIFFTAG_TILEWIDTH);
        const int tile_height = get<std::uint32_t>(tiff, TIFFTAG_TILELENGTH);
        // The step from row to row is that of the full tile, even where the picture ends within
        // it.
        const std::size_t row_bytes = TIFFTileRowSize64(tiff);
        std::vector<unsigned char> tile(TIFFTileSize64(tiff));
        for (int y = 0; y < height; y += tile_height)
            for (int x = 0; x < width; x += tile_width) {
                if (TIFFReadTile(tiff, tile.data(), static_cast<std::uint32_t>(x),
                                 static_cast<std::uint32_t>(y), 0, static_cast<std::uint16_t>(sample)) < 0) {
                    // Nothing of this tile is handed on, as the buffer may still hold parts of the
                    // one before.
                    whole = false;
                    continue;
                }
                for (int row = 0; row < std::min(tile_height, height - y); row++)
                    take_row(tile.data() + static_cast<std::size_t>(row) * row_bytes, sample, x, y + row,
                             std::min(tile_width, width - x));
            }
    };
    // Separate planes need a pass for each sample. Otherwise one pass reads whole pixels, and
    // take_row gives out their samples.
    for (int sample = 0; sample < (separate ? samples : 1); sample++)
        if (TIFFIsTiled(tiff))
            read_tiles(sample);
        else
            read_strips(sample);
    return whole;
}

} // namespace img
