/*
 * Unpacks a PNG that is in memory as a whole: take_apart checks the chunks and joins the IDAT data
 * in place, libdeflate inflates it into one block of rows, and the rows then have their filters
 * undone, are cut to 8 bits and go to split_png_row. The filters refer to the finished row above,
 * so the loop has to run from the top down. A result of false can come after begin_png has set up
 * `out`.
 */
#include "player/formats/png_plain.h"

#include "player/formats/image_file.h"
#include "player/formats/png_rows.h"

#include <libdeflate.h>

#include <cstdlib>
#include <memory>
#include <optional>
#include <string_view>

namespace img {

namespace {

struct plain_png {
    int width = 0, height = 0;
    int sample_bytes = 0;
    int channels = 0;
    // Points into the caller's buffer and owns nothing, so it is good only as long as that buffer.
    std::span<unsigned char> packed; // the data of all IDAT chunks
};

// Moves the packed data together where it stands.
std::optional<plain_png> take_apart(std::span<unsigned char> file)
{
    plain_png png;
    std::size_t at = 8; // behind the signature
    // Length, type and checksum take 12 bytes besides the data. As `length` may not exceed what is
    // left after them, `at` can't run past the end.
    while (file.size() - at >= 12) {
        const std::size_t length = load_big<std::uint32_t>(&file[at]);
        if (length > file.size() - at - 12) return {};
        unsigned char* const data = &file[at + 8];
        const std::string_view type(reinterpret_cast<const char*>(data) - 4, 4);
        if (libdeflate_crc32(0, data - 4, length + 4) != load_big<std::uint32_t>(data + length)) return {};
        at += length + 12;

        if (type == "IHDR") {
            if (length != 13 || png.width) return {};
            png.width = load_big<std::int32_t>(data);
            png.height = load_big<std::int32_t>(data + 4);
            const int depth = data[8];
            const int color = data[9]; // 0 grey, 2 colours, 4 more: with alpha
            // The mask lets 0, 2, 4 and 6 through and refuses palettes, which are 3. Of the last
            // three bytes, the third is nonzero for interlaced files.
            if ((depth != 8 && depth != 16) || (color & ~6) || data[10] || data[11] || data[12]) return {};
            png.sample_bytes = depth / 8;
            png.channels = (color & 2 ? 3 : 1) + (color & 4 ? 1 : 0);
        } else if (type == "IDAT") {
            if (png.packed.empty()) png.packed = {data, 0};
            // The target is never behind the source, since the 12 bytes around the data drop out:
            // after a first IDAT of 100 bytes, the data of one that follows directly stands 112
            // bytes from the start and moves to 100. Chunks not yet examined stay intact, and
            // memmove allows the overlap.
            std::memmove(png.packed.data() + png.packed.size(), data, length);
            png.packed = {png.packed.data(), png.packed.size() + length};
        } else if (type == "IEND") {
            if (png.width <= 0 || png.height <= 0 || png.packed.empty()) return {};
            return png;
        } else if (type == "tRNS" || (type[0] >= 'A' && type[0] <= 'Z' && type != "PLTE")) {
            // tRNS would change the picture, and a capital first letter marks a chunk that a
            // reader must understand. PLTE is a mere suggestion when the pixels aren't indices.
            return {};
        }
    }
    return {};
}

// The filters predict a byte from those of the pixel before, of the row above, and of the pixel before that.
// The one in png_encode.cpp takes nearly twice as long here, where each byte waits for the one before.
std::uint8_t paeth(int before, int above, int corner)
{
    // With the estimate before + above - corner, the distance to `before` shrinks to above -
    // corner, and so on. For 10, 20 and 12 the distances are 8, 2 and 6, so `above` wins. Ties
    // must go to `before` first, then `above`, as the format demands.
    const int from_before = std::abs(above - corner);
    const int from_above = std::abs(before - corner);
    const int from_corner = std::abs(before + above - 2 * corner);
    if (from_before <= from_above && from_before <= from_corner) return static_cast<std::uint8_t>(before);
    return static_cast<std::uint8_t>(from_above <= from_corner ? above : corner);
}

template <std::size_t pixel>
void undo_filter(int filter, std::uint8_t* row, const std::uint8_t* above, std::size_t count)
{
    // Zeros stand for the missing pixel left of the first one. Filter 0 matches no case and leaves
    // the row as it is.
    std::uint8_t before[pixel] = {};
    std::uint8_t corner[pixel] = {};
    switch (filter) {
    case 1:
        for (std::size_t i = pixel; i < count; i++)
            row[i] += row[i - pixel];
        break;
    case 2:
        for (std::size_t i = 0; i < count; i++)
            row[i] += above[i];
        break;
    case 3:
        for (std::size_t i = 0; i < count; i += pixel)
            for (std::size_t k = 0; k < pixel; k++)
                row[i + k] = before[k] =
                    static_cast<std::uint8_t>(row[i + k] + (before[k] + above[i + k]) / 2);
        break;
    case 4:
        for (std::size_t i = 0; i < count; i += pixel)
            for (std::size_t k = 0; k < pixel; k++) {
                row[i + k] = before[k] =
                    static_cast<std::uint8_t>(row[i + k] + paeth(before[k], above[i + k], corner[k]));
                // Only now, as the prediction above still needed the old corner; this byte is the
                // corner for the next pixel.
                corner[k] = above[i + k];
            }
        break;
    }
}

using undo_function = void (*)(int filter, std::uint8_t* row, const std::uint8_t* above, std::size_t count);
// One to four channels of one or two bytes give 1, 2, 3, 4, 6 or 8, so the null entries aren't
// reached.
constexpr undo_function undo_for_pixel_bytes[] = {nullptr,        undo_filter<1>, undo_filter<2>,
                                                  undo_filter<3>, undo_filter<4>, nullptr,
                                                  undo_filter<6>, nullptr,        undo_filter<8>};

} // namespace

bool load_plain_png(image& out, const std::string& path, std::span<unsigned char> file)
{
    const std::optional<plain_png> png = take_apart(file);
    if (!png) return false;
    begin_png(out, path, png->channels, png->width, png->height, static_cast<std::int64_t>(file.size()));

    // Each row has a byte in front that names its filter.
    const std::size_t pixel_bytes = static_cast<std::size_t>(png->channels * png->sample_bytes);
    const std::size_t row_bytes = static_cast<std::size_t>(png->width) * pixel_bytes;
    byte_plane rows((row_bytes + 1) * static_cast<std::size_t>(png->height));
    const std::unique_ptr<libdeflate_decompressor, void (*)(libdeflate_decompressor*)> inflater{
        libdeflate_alloc_decompressor(), libdeflate_free_decompressor};
    // Without a place for the actual size, libdeflate succeeds only if the data fills `rows`
    // exactly; too little is a failure as well.
    if (!inflater || libdeflate_zlib_decompress(inflater.get(), png->packed.data(), png->packed.size(),
                                                rows.data(), rows.size(), nullptr) != LIBDEFLATE_SUCCESS)
        return false;

    // For 16 bits it takes the high bytes, which come first. The filters work on whole samples, so
    // `above` must stay the full row and not this one.
    std::vector<std::uint8_t> narrow(png->sample_bytes == 2 ? row_bytes / 2 : 0);
    const std::vector<std::uint8_t> above_first(row_bytes);
    const std::uint8_t* above = above_first.data();
    std::uint8_t* row = rows.data();
    for (int y = 0; y < png->height; y++, row += row_bytes) {
        const int filter = *row++;
        if (filter > 4) return false;
        undo_for_pixel_bytes[pixel_bytes](filter, row, above, row_bytes);
        for (std::size_t i = 0; i < narrow.size(); i++)
            narrow[i] = row[2 * i];
        split_png_row(narrow.empty() ? row : narrow.data(), out, png->channels, y);
        above = row;
    }
    return true;
}

} // namespace img
