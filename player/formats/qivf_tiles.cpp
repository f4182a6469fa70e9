/*
 * Divides a frame into tiles and turns each tile into a JPEG stream and back. A tile's place
 * follows from the header and its number alone: grid_of gives columns, bands and fields, and
 * qivf_tile_at makes a set of lines from a number. The encoder and the decoder both find these
 * lines with first_pixel, so they agree about which pixels a tile owns. No state is kept between
 * calls.
 */
#include "player/formats/qivf_tiles.h"

#include "player/formats/jpeg_library.h"
#include "player/image/kernels.h"
#include "player/image/packed_rows.h"

#include <algorithm>
#include <stdexcept>

namespace img {

namespace {

struct tile_grid {
    std::int64_t columns;
    std::int64_t rows;  // of whole tiles, or of bands that hold two fields
    std::int64_t lines; // of such a row
    std::int64_t fields;
};

// 64 bits keep the rounding up from wrapping at large 32-bit sizes. 70 by 65 pixels in tiles of 48
// by 16 give 117 / 48 = 2 columns and 80 / 16 = 5 rows; with two fields a band has 32 lines, and
// there are 96 / 32 = 3.
tile_grid grid_of(const qivf_header& header)
{
    const std::int64_t fields = header.field_mode == 1 ? 2 : 1;
    const std::int64_t lines = fields * header.tile_height;
    return {(std::int64_t{header.width} + header.tile_width - 1) / header.tile_width,
            (header.height + lines - 1) / lines, lines, fields};
}

std::size_t first_pixel(const qivf_frame& frame, const qivf_tile& tile, int line)
{
    return static_cast<std::size_t>(tile.y + tile.step * line) * static_cast<std::size_t>(frame.width) +
           static_cast<std::size_t>(tile.x);
}

} // namespace

std::int64_t qivf_tile_count(const qivf_header& header)
{
    const tile_grid grid = grid_of(header);
    return grid.columns * grid.rows * grid.fields;
}

qivf_tile qivf_tile_at(const qivf_header& header, std::int64_t number)
{
    const tile_grid grid = grid_of(header);
    const std::int64_t field = number % grid.fields;
    const std::int64_t cell = number / grid.fields;
    const std::int64_t x = cell % grid.columns * header.tile_width;
    const std::int64_t y = cell / grid.columns * grid.lines;
    const std::int64_t lines = std::min(header.height - y, grid.lines);
    return {static_cast<int>(x),
            static_cast<int>(std::min<std::int64_t>(header.width - x, header.tile_width)),
            static_cast<int>(y + field), static_cast<int>((lines + grid.fields - 1 - field) / grid.fields),
            static_cast<int>(grid.fields)};
}

// Rows pass through libjpeg with a fourth byte for each pixel: that is quicker to take apart, and the colours
// are the same.
void qivf_encode_tile(const qivf_frame& frame, const qivf_tile& tile, int quality, int entropy,
                      std::vector<unsigned char>& out)
{
    jpeg_compressor jpeg(out);
    jpeg->image_width = static_cast<JDIMENSION>(tile.width);
    jpeg->image_height = static_cast<JDIMENSION>(tile.lines);
    jpeg->input_components = 4;
    jpeg->in_color_space = JCS_EXT_RGBX;
    // The defaults depend on the input colour space and overwrite quality, sampling and coding, so
    // this call stands after the one and before the others.
    jpeg_set_defaults(jpeg.get());
    jpeg_set_quality(jpeg.get(), quality, TRUE);
    jpeg->comp_info[0].h_samp_factor = jpeg->comp_info[0].v_samp_factor = 1; // colours as sharp as light
    jpeg->optimize_coding = entropy == 1;
    jpeg->arith_code = entropy >= 2;
    jpeg_start_compress(jpeg.get(), TRUE);

    const auto width = static_cast<std::size_t>(tile.width);
    std::vector<unsigned char> row(width * 4);
    for (int line = 0; line < tile.lines; line++) {
        const std::size_t from = first_pixel(frame, tile, line);
        interleave_bgr_opaque(frame.planes[0].data() + from, frame.planes[1].data() + from,
                              frame.planes[2].data() + from, row.data(), width);
        JSAMPROW rows = row.data();
        jpeg_write_scanlines(jpeg.get(), &rows, 1);
    }
    jpeg_finish_compress(jpeg.get());
}

void qivf_decode_tile(qivf_frame& frame, const qivf_tile& tile, std::span<const unsigned char> stream)
{
    jpeg_decompressor jpeg(stream);
    jpeg_read_header(jpeg.get(), TRUE);
    // All three checks come before the first pixel is written, so a refused stream leaves the
    // frame as it was. The row below has room for tile.width pixels, and a wider stream would run
    // past it.
    if (jpeg->image_width != static_cast<JDIMENSION>(tile.width))
        throw std::runtime_error("Invalid compressed tile width");
    if (jpeg->image_height != static_cast<JDIMENSION>(tile.lines))
        throw std::runtime_error("Invalid compressed tile height");
    if (jpeg->num_components != 3) throw std::runtime_error("Invalid compressed number of channels");
    jpeg->out_color_space = JCS_EXT_RGBX;
    jpeg_start_decompress(jpeg.get());

    const auto width = static_cast<std::size_t>(tile.width);
    std::vector<unsigned char> row(width * 4);
    for (int line = 0; line < tile.lines; line++) {
        JSAMPROW rows = row.data();
        jpeg_read_scanlines(jpeg.get(), &rows, 1);
        const std::size_t to = first_pixel(frame, tile, line);
        split_bgrx32(row.data(), frame.planes[0].data() + to, frame.planes[1].data() + to,
                     frame.planes[2].data() + to, width);
    }
    jpeg_finish_decompress(jpeg.get());
}

bool qivf_encode_tile_checked(const qivf_frame& frame, const qivf_tile& tile, int quality, int entropy,
                              std::vector<unsigned char>& out)
{
    try {
        qivf_encode_tile(frame, tile, quality, entropy, out);
        return true;
    } catch (const std::exception&) {
        // Drops a half-written stream, and with it whatever `out` held before the call.
        out.clear();
        return false;
    }
}

bool qivf_decode_tile_checked(qivf_frame& frame, const qivf_tile& tile, std::span<const unsigned char> stream)
{
    try {
        qivf_decode_tile(frame, tile, stream);
        return true;
    } catch (const std::exception&) {
        // Lines decoded before the failure stay in the frame.
        return false;
    }
}

} // namespace img
