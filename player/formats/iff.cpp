/*
 * Walks the chunks of a file and, by the type of the outermost group, reads either tiles or rows
 * of bit planes. read_iff_chunk stops right behind a chunk's header and tells where the next one
 * begins, and the walks seek there, whatever has been read in between. Tiles are unpacked in
 * memory and placed from the bottom up; the clip range has to be known before them, because depth
 * becomes bytes as each tile is read. Bit-plane rows are joined into one byte a pixel, which is a
 * colour value or an index into the palette.
 */
#include "player/formats/format.h"
#include "player/formats/image_file.h"

#include <algorithm>
#include <array>
#include <optional>

// Two kinds of picture share the extension and the chunk structure: tiled renders with depth, and the old
// bit-plane pictures. All numbers are big-endian.
namespace img {

namespace {

// Some writers count the last chunk's padding and leave it out.
constexpr std::int64_t most_padding = 3;

struct iff_chunk {
    std::array<char, 4> tag{};
    std::array<char, 4> form{}; // the kind of a group of chunks
    // For a group this is before its type, as the size counts the type too.
    std::int64_t begin = 0;     // of the data
    std::int64_t end = 0;       // where the next chunk begins
    // As the file states it, even if the file is shorter; only the end is cut to the file.
    std::uint32_t size = 0;
    int alignment = 2;

    bool is(const char* name) const { return std::equal(tag.begin(), tag.end(), name); }
    bool is_form(const char* name) const { return std::equal(form.begin(), form.end(), name); }
};

// Ends are 64-bit and behind their beginnings, so that a walk always comes to the end of the file.
iff_chunk read_iff_chunk(input_file& file, int alignment)
{
    iff_chunk chunk;
    file.read_exactly(chunk.tag.data(), 4);
    chunk.size = file.big<std::uint32_t>();
    chunk.begin = file.position();
    // A FOR4 group aligns its chunks to four bytes, and they hand this down. Others take over what
    // surrounds them.
    chunk.alignment = chunk.is("FOR4") ? 4 : alignment;
    // Rounds the position in the file up, not the size: five bytes from 20 on end at 25, and with
    // an alignment of 4 the next chunk begins at 28.
    const std::int64_t end = chunk.begin + chunk.size + chunk.alignment - 1;
    chunk.end = std::min(end / chunk.alignment * chunk.alignment, file.size());
    // Behind the type come the inner chunks, so the next read goes into the group and not past it.
    if (chunk.is("FORM") || chunk.is("FOR4")) file.read_exactly(chunk.form.data(), 4);
    return chunk;
}

// The next chunk that fits. Without one the file ends early, and so says the error.
template <class Fits>
iff_chunk find_iff_chunk(input_file& file, const iff_chunk& parent, Fits fits)
{
    // The parent gives just the alignment. Its end doesn't stop the search, which goes on to the
    // end of the file.
    for (;;) {
        const iff_chunk chunk = read_iff_chunk(file, parent.alignment);
        if (fits(chunk)) return chunk;
        file.seek(chunk.end);
    }
}

iff_chunk find_iff_chunk(input_file& file, const iff_chunk& parent, const char* tag)
{
    return find_iff_chunk(file, parent, [tag](const iff_chunk& chunk) { return chunk.is(tag); });
}

// Coded bytes in memory. What is missing at their end reads as nothing.
struct coded_bytes {
    // Unpacking moves this on, so one object passed by reference goes through plane after plane.
    const std::uint8_t* next;
    const std::uint8_t* end;

    bool empty() const { return next == end; }
    std::size_t left() const { return static_cast<std::size_t>(end - next); }
};

// Both codes alternate runs and literals. What goes past the end of `to` is dropped; what the code doesn't
// reach is zero, and the result false.
void put_run(std::uint8_t*& to, std::uint8_t* end, coded_bytes& from, std::size_t count)
{
    // A run whose value is missing writes nothing. The caller's loop then stops, as no bytes are
    // left.
    if (from.empty()) return;
    count = std::min(count, static_cast<std::size_t>(end - to));
    std::memset(to, *from.next++, count);
    to += count;
}

void put_literal(std::uint8_t*& to, std::uint8_t* end, coded_bytes& from, std::size_t count)
{
    // First cut to the bytes there are, then to the room there is. A literal of six with room for
    // two copies two but skips all six, so that the next control byte is found.
    count = std::min(count, from.left());
    const std::size_t used = std::min(count, static_cast<std::size_t>(end - to));
    std::memcpy(to, from.next, used);
    to += used;
    from.next += count;
}

bool unpack_iff_rle(coded_bytes& from, std::uint8_t* to, std::size_t count)
{
    std::uint8_t* const end = to + count;
    while (to < end && !from.empty()) {
        const int control = *from.next++;
        // 0x82 is a run of three, 0x02 a literal of three.
        const std::size_t length = static_cast<std::size_t>(control & 0x7f) + 1;
        if (control & 0x80)
            put_run(to, end, from, length);
        else
            put_literal(to, end, from, length);
    }
    std::memset(to, 0, static_cast<std::size_t>(end - to));
    return to == end;
}

bool unpack_byterun1(coded_bytes& from, std::uint8_t* to, std::size_t count)
{
    std::uint8_t* const end = to + count;
    while (to < end && !from.empty()) {
        // 3 is a literal of four, 253 a run of 257 - 253 = 4, and 128 does nothing.
        const int control = *from.next++;
        if (control < 128)
            put_literal(to, end, from, static_cast<std::size_t>(control) + 1);
        else if (control > 128)
            put_run(to, end, from, static_cast<std::size_t>(257 - control));
    }
    std::memset(to, 0, static_cast<std::size_t>(end - to));
    return to == end;
}

// ---- Tiled renders ----

struct tiled_header {
    enum flag : std::uint32_t { color = 1, alpha = 2, depth = 4 };
    std::uint32_t flags = 0;
    bool wide = false; // 16 bits a value
    float near_clip = 1;
    float far_clip = 1024;

    // Four channels of 16 bits make eight bytes.
    std::size_t color_bytes() const { return (flags & alpha ? 4 : 3) * (wide ? 2 : 1); }
};

struct tile {
    std::size_t x = 0;
    std::size_t bottom = 0; // its first row, counted from the lowest of the image
    std::size_t width = 0;
    std::size_t height = 0;

    std::size_t pixels() const { return width * height; }
};

// Calls put(index in the tile, place in the plane) for all pixels: rows come bottom first.
template <class Put>
void place_tile(const image& out, const tile& where, Put put)
{
    const auto width = static_cast<std::size_t>(out.width);
    for (std::size_t y = 0, i = 0; y < where.height; y++) {
        // In an image ten rows high, a tile with bottom 4 and height 3 fills the rows 5, 4 and 3
        // from the top.
        const std::size_t row = static_cast<std::size_t>(out.height) - 1 - where.bottom - y;
        for (std::size_t x = 0; x < where.width; x++, i++)
            put(i, row * width + where.x + x);
    }
}

void read_color_tile(image& out, const tiled_header& header, const tile& where, coded_bytes data)
{
    // Values come as alpha, blue, green, red.
    const std::array<std::size_t, 4> order = {3, 0, 1, 2};
    // Without alpha the files begin with blue, so the first entry of the order is passed over.
    const std::size_t first = header.flags & tiled_header::alpha ? 0 : 1;
    const std::size_t channels = 4 - first;
    const std::size_t value_bytes = header.wide ? 2 : 1;
    const std::size_t pixel_bytes = header.color_bytes();

    // The tile itself doesn't say whether it is packed. Enough bytes for all values mean that they
    // are stored as they are, pixel by pixel; fewer mean runs.
    if (data.left() >= where.pixels() * pixel_bytes) {
        for (std::size_t c = 0; c < channels; c++) {
            std::uint8_t* plane = out.planes[order[first + c]].data();
            const std::uint8_t* from = data.next + c * value_bytes;
            // With 16 bits this picks the upper byte, which comes first in big-endian numbers.
            place_tile(out, where, [&](std::size_t i, std::size_t to) { plane[to] = from[i * pixel_bytes]; });
        }
        return;
    }

    // Compressed tiles hold one plane after another. With 16 bits the planes of the upper bytes come first,
    // and those of the lower bytes aren't needed.
    std::vector<std::uint8_t> values(where.pixels());
    // Each plane starts where the one before ended. The result isn't looked at: a tile that ends
    // early keeps zeros.
    for (std::size_t c = 0; c < channels; c++) {
        unpack_iff_rle(data, values.data(), values.size());
        std::uint8_t* plane = out.planes[order[first + c]].data();
        place_tile(out, where, [&](std::size_t i, std::size_t to) { plane[to] = values[i]; });
    }
}

// Turns a depth sample into a byte that is bright near the camera. A sample is -1 / distance, so
// the sum is far clip minus distance. With a range of 1 to 1024 a distance of 256 gives 768 / 1023
// = 0.75, or 192.
std::uint8_t depth_to_byte(float z, const tiled_header& header)
{
    // Zero means nothing was hit, and it can't be divided by.
    if (z == 0) return 0;
    const float depth = (1 / z + header.far_clip) / (header.far_clip - header.near_clip);
    // Written as a negation so that NaN, too, becomes zero. Equal clips would otherwise give an
    // infinite depth.
    if (!(depth > 0) || header.far_clip == header.near_clip) return 0;
    // The cast needs a value within a byte, so larger depths are caught first.
    return depth >= 1 ? 255 : static_cast<std::uint8_t>(depth * 255.99f);
}

void read_depth_tile(image& out, const tiled_header& header, const tile& where, coded_bytes data)
{
    std::uint8_t* plane = out.planes[4].data();
    const std::size_t count = where.pixels();
    if (data.left() >= count * 4) {
        place_tile(out, where, [&](std::size_t i, std::size_t to) {
            plane[to] = depth_to_byte(load_big<float>(data.next + 4 * i), header);
        });
        return;
    }
    std::vector<std::uint8_t> bytes(count * 4); // four planes, highest bytes first
    // Runs don't cross from one byte plane into the next, so each is unpacked on its own.
    for (std::size_t i = 0; i < 4; i++)
        unpack_iff_rle(data, bytes.data() + i * count, count);
    // Puts the four bytes of a sample together again before it is read as a float.
    place_tile(out, where, [&](std::size_t i, std::size_t to) {
        const std::uint8_t sample[4] = {bytes[i], bytes[count + i], bytes[2 * count + i],
                                        bytes[3 * count + i]};
        plane[to] = depth_to_byte(load_big<float>(sample), header);
    });
}

void read_clip_range(input_file& file, const iff_chunk& form, tiled_header& header)
{
    // The search runs ahead through the chunks of the group, and the tiles still have to be found
    // from here.
    const std::int64_t back = file.position();
    // Eight bytes are a tag and a size. Without a CLPZ chunk the defaults of the header stay.
    while (file.position() + 8 <= form.end) {
        const iff_chunk chunk = read_iff_chunk(file, form.alignment);
        if (chunk.is("CLPZ")) {
            header.near_clip = file.big<float>();
            header.far_clip = file.big<float>();
            break;
        }
        file.seek(chunk.end);
    }
    file.seek(back);
}

void read_tile(image& out, input_file& file, const tiled_header& header, const iff_chunk& chunk)
{
    const bool is_depth = chunk.is("ZBUF");
    std::size_t corners[4]; // left, bottom, right, top, all inside
    for (std::size_t& corner : corners)
        corner = file.big<std::uint16_t>();
    const auto [left, bottom, right, top] = corners;
    // A size below eight has no room for the corners and would wrap round in the subtraction
    // below.
    if (chunk.size < 8 || right < left || top < bottom || right >= static_cast<std::size_t>(out.width) ||
        top >= static_cast<std::size_t>(out.height))
        throw io::invalid_format(file.path(), "Invalid tile data");
    // Without the flag the picture has no plane for depth.
    if (is_depth && !(header.flags & tiled_header::depth)) return;

    // Corners are inclusive: left 0 and right 63 make 64 pixels.
    const tile where{left, bottom, right - left + 1, top - bottom + 1};
    const std::size_t pixel_bytes = is_depth ? 4 : header.color_bytes();
    // No more than the unpacked size is taken, so a large chunk size alone doesn't cost memory.
    std::vector<std::uint8_t> data(std::min<std::size_t>(chunk.size - 8, where.pixels() * pixel_bytes));
    const auto size = static_cast<std::int64_t>(data.size());
    // Up to three missing bytes are let through, and as the vector starts out zeroed, they read as
    // zero.
    if (file.read(data.data(), size) < size - most_padding) throw io::eof_error(file.path());
    const coded_bytes coded{data.data(), data.data() + data.size()};
    if (is_depth)
        read_depth_tile(out, header, where, coded);
    else
        read_color_tile(out, header, where, coded);
}

void read_cimg_iff(image& out, input_file& file, const iff_chunk& form)
{
    const iff_chunk chunk = find_iff_chunk(file, form, "TBHD");
    const std::uint32_t width = file.big<std::uint32_t>();
    const std::uint32_t height = file.big<std::uint32_t>();
    file.skip(4); // pixel aspect
    tiled_header header;
    header.flags = file.big<std::uint32_t>();
    header.wide = file.big<std::uint16_t>() == 1;
    file.skip(2); // number of tiles
    const std::uint32_t compression = file.big<std::uint32_t>();
    // Colour or depth is enough; alpha may come with either.
    if (!(header.flags & (tiled_header::color | tiled_header::depth)))
        throw io::invalid_format(file.path(), "Alpha-only images are not supported");
    if (compression > 1) throw io::invalid_format(file.path(), "Unsupported compression");
    file.seek(chunk.end);

    check_picture_size(file.path(), width, height, 5, file.size(), 64);
    begin_picture(out, file.path(), header.flags & tiled_header::alpha ? "BGRA" : "BGR", 8,
                  static_cast<int>(width), static_cast<int>(height));
    if (header.flags & tiled_header::depth) {
        add_plane(out, 4, 'Z');
        // Has to come before the tiles, as their samples are scaled with this range.
        read_clip_range(file, form, header);
    }
    clear_rows_from(out, 0); // tiles may leave parts of the image out

    const iff_chunk tiles =
        find_iff_chunk(file, form, [](const iff_chunk& next) { return next.is_form("TBMP"); });
    // Compares with the stated size, because the end has been cut to the file. The tiles that are
    // there still load.
    if (file.size() < tiles.begin + tiles.size - most_padding) note_early_end(out);
    while (file.position() + 8 <= tiles.end) { // less is padding
        const iff_chunk next = read_iff_chunk(file, tiles.alignment);
        if (next.is("RGBA") || next.is("ZBUF")) read_tile(out, file, header, next);
        // Goes by the chunk, since a tile may have been passed over or read in part.
        file.seek(next.end);
    }
}

// ---- Bit-plane pictures ----

// One bit of each pixel is a plane of its own in every row. The first plane holds the lowest bits.
class plane_rows
{
  public:
    // A plane's row is padded to 16 bits: 20 pixels take 35 / 16 * 2 = 4 bytes. The values
    // therefore cover 32 pixels, and callers use the first 20. values_ is sized from plane_row_,
    // so the members have to stay in this order.
    plane_rows(coded_bytes data, bool compressed, std::size_t width)
        : data_(data), compressed_(compressed), plane_row_((width + 15) / 16 * 2),
          values_(plane_row_.size() * 8)
    {
    }

    // The next `planes` planes of a row as one value a pixel; null at the end of the data.
    const std::uint8_t* read(int planes)
    {
        // The planes are added bit by bit, so what the row before left has to go.
        std::fill(values_.begin(), values_.end(), 0);
        for (int bit = 0; bit < planes; bit++) {
            if (!read_plane_row()) return nullptr;
            // The highest bit of a byte is its leftmost pixel. A pixel with 1 in the first plane
            // and 1 in the third has the value 1 + 4 = 5.
            for (std::size_t i = 0; i < plane_row_.size(); i++)
                for (std::size_t x = 0; x < 8; x++)
                    values_[i * 8 + x] |= static_cast<std::uint8_t>((plane_row_[i] >> (7 - x) & 1) << bit);
        }
        // Good until the next call, which overwrites it.
        return values_.data();
    }

  private:
    bool read_plane_row()
    {
        // A row cut short counts as missing, though its beginning was unpacked.
        if (compressed_) return unpack_byterun1(data_, plane_row_.data(), plane_row_.size());
        if (data_.left() < plane_row_.size()) return false;
        std::copy_n(data_.next, plane_row_.size(), plane_row_.begin());
        data_.next += plane_row_.size();
        return true;
    }

    coded_bytes data_;
    bool compressed_;
    std::vector<std::uint8_t> plane_row_;
    std::vector<std::uint8_t> values_;
};

void read_ilbm(image& out, input_file& file, const iff_chunk& form)
{
    const iff_chunk header = find_iff_chunk(file, form, "BMHD");
    const auto refuse = [&](const char* message) { throw io::invalid_format(file.path(), message); };
    const int width = file.big<std::uint16_t>();
    const int height = file.big<std::uint16_t>();
    if (width == 0 || height == 0) refuse("Invalid image dimensions");
    file.skip(4); // position on the screen
    const int planes = file.byte();
    if (!(planes >= 1 && planes <= 8) && planes != 24 && planes != 32) refuse("Unsupported number of planes");
    if (file.byte() != 0) refuse("Unsupported mask type");
    const int compression = file.byte();
    if (compression > 1) refuse("Unsupported compression");
    file.seek(header.end);

    std::vector<std::uint8_t> palette(3 * 256); // red, green, blue
    // Three bytes for each colour: 48 with four planes, 768 with eight. Direct colours take none.
    const std::int64_t palette_size = planes <= 8 ? 3 << planes : 0;
    // Picks up the palette on the way to the pixels. It may be read in part, as the search then
    // seeks to the chunk's end; colours it lacks stay black.
    find_iff_chunk(file, form, [&](const iff_chunk& chunk) {
        if (chunk.is("CMAP"))
            file.read_exactly(palette.data(), std::min<std::int64_t>(chunk.size, palette_size));
        return chunk.is("BODY");
    });

    check_picture_size(file.path(), width, height, planes == 32 ? 4 : 3, file.left(), 64);
    begin_picture(out, file.path(), planes == 32 ? "BGRA" : "BGR", 8, width, height);
    // Takes the rest of the file and not just the stated size of the chunk.
    std::vector<std::uint8_t> data(static_cast<std::size_t>(file.left()));
    file.read_exactly(data.data(), file.left());

    const std::size_t row_pixels = static_cast<std::size_t>(width);
    plane_rows rows({data.data(), data.data() + data.size()}, compression == 1, row_pixels);
    const auto next_values = [&](int count) {
        const std::uint8_t* values = rows.read(count);
        if (!values) throw io::eof_error(file.path());
        return values;
    };
    for (std::size_t y = 0; y < static_cast<std::size_t>(height); y++) {
        const auto row = [&](std::size_t plane) { return out.planes[plane].data() + y * row_pixels; };
        if (planes > 8) {
            // Red, green, blue and then alpha follow each other in the file, eight planes each,
            // and have to be read in this order. With 24 planes there is no fourth name, and
            // nothing is read for it. Just the real pixels are copied, without the padding.
            for (const std::size_t plane : {2, 1, 0, 3})
                if (out.names[plane]) std::memcpy(row(plane), next_values(8), row_pixels);
            continue;
        }
        // Eight planes give at most 255, so an index stays inside the 256 colours.
        const std::uint8_t* indices = next_values(planes);
        for (std::size_t x = 0; x < row_pixels; x++)
            for (std::size_t c = 0; c < 3; c++)
                row(2 - c)[x] = palette[3 * indices[x] + c];
    }
}

class iff_fmt final : public format
{
  public:
    const char* name() const override { return "iff"; }
    void load(image& out, const std::string& path, const layer&) const override
    {
        input_file file(path);
        // Outside of a group the alignment is two.
        const iff_chunk form = read_iff_chunk(file, 2);
        // The type stays zero for a chunk that isn't a group, so such a file ends at the invalid
        // signature.
        if (form.is_form("CIMG"))
            read_cimg_iff(out, file, form);
        else if (form.is_form("ILBM"))
            read_ilbm(out, file, form);
        else
            throw io::invalid_signature(path);
    }
};

const iff_fmt iff;
const format_registration registration(iff, {"iff"});

} // namespace

} // namespace img
