/*
 * Reads uncompressed BMP pictures of 8, 16, 24 and 32 bits into separate colour planes and writes
 * 24-bit ones. Loading goes through the header strictly in file order, checks the size before the
 * picture is set up, then fills it row by row; missing pixel data is noted on the picture instead
 * of failing the load. Saving builds the whole file in memory and writes it in one go. The object
 * at the end is registered for both file extensions.
 */
#include "player/formats/format.h"
#include "player/formats/image_file.h"
#include "player/image/packed_rows.h"

#include <array>
#include <cstdlib>

namespace img {

namespace {

// Rows are padded to multiples of four bytes: 5 pixels of 24 bits are 15 bytes and take 16.
std::int64_t row_stride(std::int64_t width, int bits)
{
    return (width * (bits / 8) + 3) / 4 * 4;
}

// The palette is read from the file straight into these, so the order and the four bytes must
// stay.
struct palette_entry {
    std::uint8_t blue, green, red, unused;
};

class bmp_fmt final : public format
{
  public:
    const char* name() const override { return "bmp"; }

    void load(image& out, const std::string& path, const layer&) const override
    {
        input_file file(path, failure_text::call);
        char signature[2] = {};
        if (file.read(signature, 2) != 2 || signature[0] != 'B' || signature[1] != 'M')
            throw io::invalid_signature(path);
        file.skip(8);
        const auto pixel_offset = file.little<std::uint32_t>();
        const auto header_size = file.little<std::uint32_t>();
        if (header_size < 40) throw io::invalid_format(path, "Unsupported header size");
        const std::int64_t width = file.little<std::int32_t>();
        if (width <= 0) throw io::invalid_format(path, "Invalid width");
        const std::int64_t signed_height = file.little<std::int32_t>();
        if (signed_height == 0) throw io::invalid_format(path, "Invalid height");
        // Held in 64 bits, since the lowest 32-bit height has no positive counterpart in 32.
        const std::int64_t height = std::abs(signed_height);
        if (file.little<std::uint16_t>() != 1) throw io::invalid_format(path, "Invalid number of planes");
        const int bits = file.little<std::uint16_t>();
        if (bits != 8 && bits != 16 && bits != 24 && bits != 32)
            throw io::invalid_format(path, "Invalid/unsupported bit depth");
        if (file.little<std::uint32_t>() != 0) throw io::invalid_format(path, "Unsupported compression type");
        file.skip(12);
        const std::int64_t colors = file.little<std::uint32_t>();
        // Passes the last field of the 40 bytes and whatever a longer header adds: for 124 bytes
        // that is 4 + 84.
        file.skip(4 + std::int64_t{header_size} - 40);

        std::array<palette_entry, 256> palette{};
        if (bits == 8) {
            const std::int64_t entries = colors ? colors : 256;
            file.read_or_zero(palette.data(), 4 * std::min<std::int64_t>(entries, 256));
            file.skip(4 * (entries - 256));
        }
        // Only ever forward: an offset that points back into the header or palette is ignored.
        if (pixel_offset > file.position()) file.skip(pixel_offset - file.position());

        check_picture_size(path, width, height, bits == 32 ? 4 : 3, 3 * file.left());
        begin_picture(out, path, bits == 32 ? "BGRA" : "BGR", 8, static_cast<int>(width),
                      static_cast<int>(height));
        const std::int64_t stride = row_stride(width, bits);
        // The last row may lack its padding.
        if (file.left() < stride * (height - 1) + width * (bits / 8)) note_early_end(out);
        // Rows the loop won't reach must not keep undefined content. With 5 by 2 pixels of 24
        // bits, 31 bytes are complete without the last padding, yet still fewer than the full 32,
        // so they are cleared too.
        if (file.left() < stride * height) clear_rows_from(out, 0);
        std::vector<std::uint8_t> row(static_cast<std::size_t>(stride));
        for (std::int64_t i = 0; i < height && file.left() > 0; i++) {
            const std::int64_t bytes = file.read(row.data(), stride);
            // Only whole pixels that were really read are converted: 7 bytes of 24-bit data give
            // 2.
            const auto count = static_cast<std::size_t>(std::min(width, bytes / (bits / 8)));
            // A positive height means the bottom row comes first: of 3 rows, row 0 in the file is
            // row 2 in the picture. The planes themselves have no padding.
            const auto at = static_cast<std::size_t>(width * (signed_height < 0 ? i : height - 1 - i));
            std::uint8_t* blue = out.planes[0].data() + at;
            std::uint8_t* green = out.planes[1].data() + at;
            std::uint8_t* red = out.planes[2].data() + at;
            if (bits == 8) {
                for (std::size_t x = 0; x < count; x++) {
                    const palette_entry& color = palette[row[x]];
                    blue[x] = color.blue;
                    green[x] = color.green;
                    red[x] = color.red;
                }
            }
            if (bits == 16) rgb555_to_planes(row.data(), blue, green, red, count);
            if (bits == 24) split_bgr24(row.data(), blue, green, red, count);
            // The fourth plane exists only because begin_picture was given BGRA for this depth.
            if (bits == 32) split_bgra32(row.data(), blue, green, red, out.planes[3].data() + at, count);
        }
        if (file.has_shrunk()) note_early_end(out);
        if (bits == 32) drop_unused_alpha(out);
    }

    void save(const image& in, const std::string& path, const export_options&) const override
    {
        std::vector<int> planes = planes_to_save(in, true);
        if (planes.empty()) throw io::logic_error(path, "Cannot export an empty image");
        // A single plane goes into blue, green and red alike, which gives grey.
        if (planes.size() == 1) planes = {0, 0, 0};

        const std::int64_t stride = row_stride(in.width, 24);
        const std::int64_t pixels = stride * in.height;
        // The size field has 32 bits and must hold the 54 bytes of headers too.
        if (pixels > 0xffffffff - 54) throw io::logic_error(path, "The image is too large for this format");
        file_bytes bytes;
        bytes.reserve(static_cast<std::size_t>(54 + pixels));
        bytes.text("BM");
        bytes.little<std::uint32_t>(static_cast<std::uint32_t>(54 + pixels));
        bytes.little<std::uint32_t>(0);
        bytes.little<std::uint32_t>(54);
        bytes.little<std::uint32_t>(40);
        bytes.little<std::int32_t>(in.width);
        // Positive, so the rows have to be written from the bottom up, as the loop below does.
        bytes.little<std::int32_t>(in.height);
        bytes.little<std::uint16_t>(1);
        bytes.little<std::uint16_t>(24);
        bytes.little<std::uint32_t>(0);
        bytes.little<std::uint32_t>(static_cast<std::uint32_t>(pixels));
        bytes.zeros(16);
        // Makes room for all rows before data() is used, and leaves the padding zero.
        bytes.zeros(static_cast<std::size_t>(pixels));
        for (int y = 0; y < in.height; y++)
            interleave_row(in, planes, y, bytes.data() + 54 + stride * (in.height - 1 - y));
        write_file(path, bytes, failure_text::call);
    }
};

const bmp_fmt bmp;
// Has to follow bmp, as objects in one source file are initialised in the order they are defined.
const format_registration registration(bmp, {"bmp", "dib"});

} // namespace

} // namespace img
