/*
 * Turns the first surface of a DDS file into separate planes of blue, green, red and, where the
 * file has it, alpha. The header is read strictly in sequence; find_layout then picks a row
 * decoder or a kind of block, and with that the size of a unit: a pixel or a block of 4 x 4. From
 * there on the file is taken in rows of such units. They are loaded in ranges that share the file
 * and the planes but have buffers of their own, and decoded through a set of plane pointers.
 */
#include "player/base/parallel.h"
#include "player/formats/format.h"
#include "player/formats/image_file.h"
#include "player/image/packed_rows.h"

#include <array>

// DirectDraw surfaces: the first surface of the file, plain or in blocks of 4 x 4 pixels.
namespace img {

namespace {

// Where a row's values go: blue, green, red, alpha. Alpha is null when the file has none.
using row_planes = std::array<std::uint8_t*, 4>;

// Puts the four bits in both halves of the byte, so that 0 stays 0 and 15 becomes 255; 8 gives
// 136, which is 0x88.
std::uint8_t widen4(int value)
{
    return static_cast<std::uint8_t>(value * 17);
}
// Fills the low bits with the highest ones, so that 31 reaches 255 (248 | 7), where a mere shift
// would end at 248.
std::uint8_t widen5(int value)
{
    return static_cast<std::uint8_t>(value << 3 | value >> 2);
}
// Here 63 gives 252 | 3 = 255, and 32 gives 128 | 2 = 130.
std::uint8_t widen6(int value)
{
    return static_cast<std::uint8_t>(value << 2 | value >> 4);
}

void decode_argb4444_row(const std::uint8_t* from, const row_planes& to, std::size_t count)
{
    // The bytes 0x81 0x7f give blue 17, green 136, red 255 and alpha 119.
    for (std::size_t i = 0; i < count; i++) {
        to[0][i] = widen4(from[2 * i] & 15);
        to[1][i] = widen4(from[2 * i] >> 4);
        to[2][i] = widen4(from[2 * i + 1] & 15);
        if (to[3]) to[3][i] = widen4(from[2 * i + 1] >> 4);
    }
}

void decode_argb1555_row(const std::uint8_t* from, const row_planes& to, std::size_t count)
{
    rgb555_to_planes(from, to[0], to[1], to[2], count);
    if (!to[3]) return;
    // The top bit of a little-endian word is in the second byte of the pixel.
    for (std::size_t i = 0; i < count; i++)
        to[3][i] = from[2 * i + 1] & 0x80 ? 255 : 0;
}

void decode_rgb565_row(const std::uint8_t* from, const row_planes& to, std::size_t count)
{
    for (std::size_t i = 0; i < count; i++) {
        const int word = load_little<std::uint16_t>(from + 2 * i);
        to[0][i] = widen5(word & 31);
        to[1][i] = widen6(word >> 5 & 63);
        to[2][i] = widen5(word >> 11);
    }
}

void decode_bgr24_row(const std::uint8_t* from, const row_planes& to, std::size_t count)
{
    split_bgr24(from, to[0], to[1], to[2], count);
}

void decode_rgb24_row(const std::uint8_t* from, const row_planes& to, std::size_t count)
{
    split_bgr24(from, to[2], to[1], to[0], count);
}

void decode_bgra32_row(const std::uint8_t* from, const row_planes& to, std::size_t count)
{
    if (to[3])
        split_bgra32(from, to[0], to[1], to[2], to[3], count);
    else
        split_bgrx32(from, to[0], to[1], to[2], count);
}

void decode_rgba32_row(const std::uint8_t* from, const row_planes& to, std::size_t count)
{
    // With red and blue exchanged the other decoder fits. A null alpha is passed on and still
    // means none.
    decode_bgra32_row(from, {to[2], to[1], to[0], to[3]}, count);
}

// Two colours and what lies between them; two bits choose for each pixel. In DXT1 the order of the two tells
// whether there is a transparent fourth one. The other kinds always have four colours.
void decode_dxt_color_block(const std::uint8_t* block, const row_planes& to, std::size_t stride, bool dxt1)
{
    // The packed words are compared, not the widened colours. Equal ones count as three colours in
    // DXT1.
    const int first = load_little<std::uint16_t>(block);
    const int second = load_little<std::uint16_t>(block + 2);
    std::uint8_t palette[4][4];
    const row_planes entries = {&palette[0][0], &palette[1][0], &palette[2][0], &palette[3][0]};
    // Takes the two colours for a row of two pixels and so fills the first two entries of each
    // channel; the alpha entries are left to the lines below.
    decode_rgb565_row(block, entries, 2);
    const bool four_colors = !dxt1 || first > second;
    for (int c = 0; c < 3; c++) {
        const int a = palette[c][0];
        const int b = palette[c][1];
        // Black and then white give 85 and 170 with four colours, but 127 and a transparent black
        // with three.
        palette[c][2] = static_cast<std::uint8_t>(four_colors ? (2 * a + b) / 3 : (a + b) / 2);
        palette[c][3] = static_cast<std::uint8_t>(four_colors ? (a + 2 * b) / 3 : 0);
    }
    palette[3][0] = palette[3][1] = palette[3][2] = 255;
    palette[3][3] = four_colors ? 255 : 0;

    for (std::size_t y = 0; y < 4; y++)
        for (std::size_t x = 0; x < 4; x++) {
            // Each row of pixels has one byte, with the leftmost pixel in the lowest two bits:
            // 0xe4 picks the entries 0, 1, 2, 3.
            const int entry = block[4 + y] >> (2 * x) & 3;
            for (std::size_t c = 0; c < 4; c++)
                to[c][y * stride + x] = palette[c][entry];
        }
}

void decode_dxt3_alpha(const std::uint8_t* block, std::uint8_t* alpha, std::size_t stride)
{
    // A row takes two bytes, and the left pixel of each pair has the low half of its byte.
    for (std::size_t y = 0; y < 4; y++)
        for (std::size_t x = 0; x < 4; x++)
            alpha[y * stride + x] = widen4(block[2 * y + x / 2] >> (x % 2 * 4) & 15);
}

void decode_dxt5_alpha(const std::uint8_t* block, std::uint8_t* alpha, std::size_t stride)
{
    const int first = block[0];
    const int last = block[1];
    std::uint8_t table[8] = {block[0], block[1], 0, 0, 0, 0, 0, 255};
    // When the first value is above the last, six values go between them and overwrite the end of
    // the table: 255 and 0 give 218 for entry 2. Otherwise there are four, and entries 6 and 7
    // remain 0 and 255.
    const int steps = first > last ? 7 : 5;
    for (int i = 1; i < steps; i++)
        table[i + 1] = static_cast<std::uint8_t>(((steps - i) * first + i * last) / steps);

    // Without the two end values 48 bits are left, three for each of the 16 pixels, beginning with
    // the lowest.
    const std::uint64_t indices = load_little<std::uint64_t>(block) >> 16;
    for (std::size_t i = 0; i < 16; i++)
        alpha[i / 4 * stride + i % 4] = table[indices >> (3 * i) & 7];
}

// How the pixels lie in the file: one by one in rows, or in rows of blocks.
struct layout {
    // Null for blocks, which go through decode_blocks instead.
    void (*decode_row)(const std::uint8_t* from, const row_planes& to, std::size_t count) = nullptr;
    char dxt = 0; // '1' to '5' for blocks
    bool alpha = false;
    std::int64_t unit_bytes = 0; // of a pixel or a block

    int unit_side() const { return dxt ? 4 : 1; }
};

// Needs an alpha plane, which find_layout promises for each kind of block. The pointers are a
// copy, so moving them on by four pixels leaves the caller's as they were.
void decode_blocks(const layout& kind, const std::uint8_t* from, row_planes to, std::size_t count,
                   std::size_t stride)
{
    for (std::size_t i = 0; i < count; i++, from += kind.unit_bytes) {
        // The colours are the last 8 bytes of a block, behind any separate alpha. They must be
        // decoded first, because that sets alpha too, to 255 outside DXT1, and the calls below
        // replace it.
        decode_dxt_color_block(from + kind.unit_bytes - 8, to, stride, kind.dxt == '1');
        if (kind.dxt == '2' || kind.dxt == '3') decode_dxt3_alpha(from, to[3], stride);
        if (kind.dxt == '4' || kind.dxt == '5') decode_dxt5_alpha(from, to[3], stride);
        for (std::uint8_t*& plane : to)
            plane += 4;
    }
}

enum pixel_flags : std::uint32_t { has_alpha = 0x1, has_four_cc = 0x4, has_rgb = 0x40 };

struct pixel_format {
    std::uint32_t flags = 0;
    char four_cc[4] = {};
    std::uint32_t bits = 0;
    std::uint32_t red = 0; // masks
    std::uint32_t green = 0;
    std::uint32_t blue = 0;
};

// With the flag for a compression's name set, the bits and masks are ignored.
layout find_layout(const std::string& path, const pixel_format& format)
{
    if (format.flags & has_four_cc) {
        const char kind = format.four_cc[3];
        if (std::memcmp(format.four_cc, "DXT", 3) != 0 || kind < '1' || kind > '5')
            throw io::invalid_format(path, "Unsupported compression");
        return {nullptr, kind, true, kind == '1' ? 8 : 16};
    }
    if (!(format.flags & has_rgb)) throw io::invalid_format(path, "Unsupported format");
    if (format.bits != 16 && format.bits != 24 && format.bits != 32)
        throw io::invalid_format(path, "Unsupported bit count");

    struct row {
        std::uint32_t bits, red, green, blue;
        bool alpha; // when the file says that it has any
        decltype(layout::decode_row) decode;
    };
    static constexpr row rows[] = {
        {16, 0x0f00, 0x00f0, 0x000f, true, decode_argb4444_row},
        {16, 0x7c00, 0x03e0, 0x001f, true, decode_argb1555_row},
        {16, 0xf800, 0x07e0, 0x001f, false, decode_rgb565_row},
        {24, 0xff0000, 0xff00, 0xff, false, decode_bgr24_row},
        {24, 0xff, 0xff00, 0xff0000, false, decode_rgb24_row},
        {32, 0xff0000, 0xff00, 0xff, true, decode_bgra32_row},
        {32, 0xff, 0xff00, 0xff0000, true, decode_rgba32_row},
    };
    // The masks must match exactly. Alpha needs both a layout with bits for it and the file's
    // flag; without the flag 32 bits become three planes.
    for (const row& known : rows)
        if (known.bits == format.bits && known.red == format.red && known.green == format.green &&
            known.blue == format.blue)
            return {known.decode, 0, known.alpha && (format.flags & has_alpha), format.bits / 8};
    throw io::invalid_format(path, "Unsupported format");
}

class dds_fmt final : public format
{
  public:
    const char* name() const override { return "dds"; }
    void load(image& out, const std::string& path, const layer& which) const override;
};

void dds_fmt::load(image& out, const std::string& path, const layer&) const
{
    input_file file(path, failure_text::call);
    const auto refuse = [&](const char* message) { throw io::invalid_format(path, message); };

    char magic[4];
    file.read_exactly(magic, sizeof magic);
    if (std::memcmp(magic, "DDS ", 4) != 0) throw io::invalid_signature(path);
    if (file.little<std::uint32_t>() != 124) refuse("Invalid header size");
    const bool has_pitch = file.little<std::uint32_t>() & 0x8;
    // 64 bits hold the largest size even after rounding up: a width of 0xfffffffd in blocks
    // becomes 0x100000000 and is checked as that, instead of wrapping to 0.
    std::int64_t height = file.little<std::uint32_t>();
    if (height == 0) refuse("Invalid height");
    std::int64_t width = file.little<std::uint32_t>();
    if (width == 0) refuse("Invalid width");
    const std::int64_t pitch = file.little<std::uint32_t>();
    // 24 bytes are read by now, and the pixel format begins at 76.
    file.skip(8 + 44);
    if (file.little<std::uint32_t>() != 32) refuse("Invalid pixel format size");
    pixel_format format;
    format.flags = file.little<std::uint32_t>();
    file.read_exactly(format.four_cc, 4);
    format.bits = file.little<std::uint32_t>();
    format.red = file.little<std::uint32_t>();
    format.green = file.little<std::uint32_t>();
    format.blue = file.little<std::uint32_t>();
    const layout kind = find_layout(path, format);
    // The four letters and the 124 bytes of the header.
    constexpr std::int64_t pixels_begin = 128;

    // Pictures of blocks keep their padding.
    const int side = kind.unit_side();
    // In blocks 6 x 5 pixels become 8 x 8; with a side of 1 nothing changes.
    width = (width + side - 1) / side * side;
    height = (height + side - 1) / side * side;
    const std::int64_t used_bytes = width / side * kind.unit_bytes;
    // A pitch below what the pixels take is ignored, as is one given for blocks. With one BGR
    // pixel in a row, a pitch of 5 puts 5 bytes between row beginnings, and a pitch of 2 still
    // puts 3.
    const std::int64_t row_bytes = has_pitch && !kind.dxt ? std::max(pitch, used_bytes) : used_bytes;
    // Must come before the casts to int below.
    check_picture_size(path, width, height, kind.alpha ? 4 : 3, file.size() - pixels_begin, 8);
    begin_picture(out, path, kind.alpha ? "BGRA" : "BGR", 8, static_cast<int>(width),
                  static_cast<int>(height));

    // The last row may lack its padding: two rows of one BGR pixel with a pitch of 5 need 128 + 5
    // + 3 bytes.
    if (file.size() < pixels_begin + row_bytes * (height / side - 1) + used_bytes) note_early_end(out);
    const std::size_t stride = static_cast<std::size_t>(width);
    // Ranges can run at once because each has its own buffer, reads at given offsets and writes to
    // pixel rows of its own. Here y counts rows of units, which are four pixel rows each for
    // blocks.
    const auto load_rows = [&](int begin, int end) {
        std::vector<std::uint8_t> row(static_cast<std::size_t>(used_bytes));
        for (int y = begin; y < end; y++) {
            const std::size_t first = static_cast<std::size_t>(y) * stride * static_cast<std::size_t>(side);
            row_planes to{};
            for (std::size_t c = 0; c < (kind.alpha ? 4 : 3); c++)
                to[c] = out.planes[c].data() + first;
            const std::int64_t got = file.read_at(pixels_begin + y * row_bytes, row.data(), used_bytes);
            // The planes may still hold an earlier picture, so the whole row of units is cleared
            // before those that did arrive are decoded over it.
            if (got < used_bytes)
                for (std::uint8_t* plane : to)
                    if (plane) std::memset(plane, 0, stride * static_cast<std::size_t>(side));
            // Drops a pixel or block that is cut off in the middle.
            const auto units = static_cast<std::size_t>(got / kind.unit_bytes);
            if (kind.dxt)
                decode_blocks(kind, row.data(), to, units, stride);
            else
                kind.decode_row(row.data(), to, units);
        }
    };
    parallel_ranges(static_cast<int>(height / side), width * height, load_rows);
    // The size was compared before reading; this notes a file that became shorter meanwhile.
    if (file.has_shrunk()) note_early_end(out);
}

// Has to stand before the registration that refers to it, as objects of one file are constructed
// in order.
const dds_fmt dds;
const format_registration registration(dds, {"dds"});

} // namespace

} // namespace img
