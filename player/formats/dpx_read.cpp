#include "player/formats/dpx_format.h"
#include "player/formats/dpx_header.h"

#include "platform/system.h"
#include "player/base/parallel.h"
#include "player/image/packed_rows.h"

#include <algorithm>

namespace img {

namespace {

constexpr std::int64_t whole_words(std::int64_t bits)
{
    return (bits + 31) / 32 * 4;
}

// Rows fill whole words or not, as the program that wrote them pleased. The file's size tells.
std::int64_t row_size(const dpx_layout& layout, std::int64_t file_size)
{
    const std::int64_t values = std::int64_t{layout.width} * (layout.alpha ? 4 : 3);
    if (layout.packed_words()) return std::int64_t{layout.width} * 4;
    if (layout.bits == 10) return (values + 2) / 3 * 4;
    if (layout.bits == 12 && !layout.filled) return whole_words(values * 12);

    const std::int64_t plain = values * (layout.bits == 8 ? 1 : 2);
    const std::int64_t padded = whole_words(plain * 8);
    const std::int64_t usual = layout.bits == 8 ? padded : plain;
    const std::int64_t other = layout.bits == 8 ? plain : padded;
    const std::int64_t left = file_size - layout.offset;
    const auto total = [&](std::int64_t row) { return (row + layout.line_padding) * layout.height; };
    return left == total(other) || (left < total(usual) && left >= total(other)) ? other : usual;
}

// Whether the file has a byte for every value. What only fills the last row's last word may be missing.
bool holds_all_rows(const dpx_layout& layout, std::int64_t row_bytes, std::int64_t file_size)
{
    const std::int64_t values = std::int64_t{layout.width} * (layout.alpha ? 4 : 3);
    const std::int64_t used = layout.bits == 10                     ? row_bytes
                              : layout.bits == 12 && !layout.filled ? (values * 12 + 7) / 8
                                                                    : values * (layout.bits == 8 ? 1 : 2);
    return layout.offset + (row_bytes + layout.line_padding) * (layout.height - 1) + used <= file_size;
}

template <class T>
T load(const std::uint8_t* from, bool big_endian)
{
    return big_endian ? load_big<T>(from) : load_little<T>(from);
}

// The three ways in which rows hold values of more than 8 bits. Each returns value k of a row as 10 bits.

struct tens_in_words {
    const std::uint8_t* row;
    bool big_endian;
    std::uint32_t operator()(std::size_t k) const
    {
        return load<std::uint32_t>(row + k / 3 * 4, big_endian) >> (22 - 10 * (k % 3)) & 0x3ff;
    }
};

struct shorts {
    const std::uint8_t* row;
    bool big_endian;
    std::uint32_t operator()(std::size_t k) const
    {
        return load<std::uint16_t>(row + 2 * k, big_endian) >> 6;
    }
};

// A stream of 12-bit values that begins with the lowest bit of the first word.
struct twelves {
    const std::uint8_t* row;
    bool big_endian;
    std::uint32_t operator()(std::size_t k) const
    {
        const std::size_t bit = 12 * k;
        const std::size_t shift = bit % 32;
        std::uint64_t bits = load<std::uint32_t>(row + bit / 32 * 4, big_endian);
        if (shift > 20) bits |= std::uint64_t{load<std::uint32_t>(row + bit / 32 * 4 + 4, big_endian)} << 32;
        return static_cast<std::uint32_t>(bits >> shift >> 2 & 0x3ff);
    }
};

template <class Values>
void pack_row(const std::uint8_t* row, const dpx_layout& layout, std::uint8_t* out)
{
    const Values value{row, layout.big_endian};
    const std::size_t step = layout.alpha ? 4 : 3;
    for (std::size_t x = 0; x < static_cast<std::size_t>(layout.width); x++) {
        const std::uint32_t word =
            value(x * step) << 22 | value(x * step + 1) << 12 | value(x * step + 2) << 2;
        std::memcpy(out + 4 * x, &word, 4);
    }
}

void unpack_row(const std::uint8_t* row, const dpx_layout& layout, image& out, std::size_t y)
{
    const auto width = static_cast<std::size_t>(layout.width);
    if (layout.bits != 8) {
        const auto pack = layout.bits == 10                     ? pack_row<tens_in_words>
                          : layout.bits == 12 && !layout.filled ? pack_row<twelves>
                                                                : pack_row<shorts>;
        return pack(row, layout, out.planes[0].data() + y * width * 4);
    }
    const auto to = [&](std::size_t plane) { return out.planes[plane].data() + y * width; };
    if (layout.alpha)
        split_bgra32(row, to(2), to(1), to(0), to(3), width);
    else
        split_bgr24(row, to(2), to(1), to(0), width);
}

// One request for the whole picture, past the system's cache. Servers answer large ones slowly.
bool dpx_read_unbuffered(input_file& file, std::int64_t offset, byte_plane& words)
{
    constexpr std::int64_t sector = 512;
    constexpr std::int64_t dpx_large_read_limit = 0x1ff8800;
    const auto size = static_cast<std::int64_t>(words.size());
    if (offset % sector != 0 || size % sector != 0) return false;
    if (offset + size > dpx_large_read_limit && platform::is_remote(file.path())) return false;
    return file.read_uncached(offset, words.data(), size);
}

const dpx_fmt dpx;
const format_registration registration(dpx, {"dpx", "cin"}, file_colors::log);

} // namespace

void dpx_fmt::load(image& out, const std::string& path, const layer&) const
{
    input_file file(path);
    const std::size_t room = out.planes[0].capacity();
    const dpx_layout layout = read_dpx_layout(file, out);
    const bool is_new = out.planes[0].capacity() > room;
    const std::int64_t row_bytes = row_size(layout, file.size());
    const std::int64_t distance = row_bytes + layout.line_padding;
    const bool in_one_piece = layout.packed_words() && !layout.bottom_up && layout.line_padding == 0;
    if (in_one_piece && dpx_read_unbuffered(file, layout.offset, out.planes[0])) return;

    // Where the file ends early the picture is black.
    if (!holds_all_rows(layout, row_bytes, file.size())) note_early_end(out);
    const auto read = [&](std::int64_t row, std::uint8_t* to, std::int64_t bytes) {
        const std::int64_t done = file.read_at(layout.offset + row * distance, to, bytes);
        std::fill(to + done, to + bytes, std::uint8_t{0});
    };
    const auto read_rows = [&](int begin, int end) {
        if (in_one_piece) {
            std::uint8_t* const to = out.planes[0].data() + begin * row_bytes;
            const std::int64_t bytes = (end - begin) * row_bytes;
            if (is_new) platform::make_pages(to, static_cast<std::size_t>(bytes));
            return read(begin, to, bytes);
        }
        std::vector<std::uint8_t> row(layout.packed_words() ? 0 : static_cast<std::size_t>(row_bytes));
        for (int i = begin; i < end; i++) {
            const int y = layout.bottom_up ? layout.height - 1 - i : i;
            if (layout.packed_words()) {
                read(i, out.planes[0].data() + y * row_bytes, row_bytes);
            } else {
                read(i, row.data(), row_bytes);
                unpack_row(row.data(), layout, out, static_cast<std::size_t>(y));
            }
        }
    };
    // Threads that begin the same large page of new memory would each make one, and all but one in vain.
    constexpr std::int64_t large_page = 2 << 20;
    const std::int64_t grain = in_one_piece && is_new ? std::max<std::int64_t>(large_page / row_bytes, 1) : 0;
    parallel_ranges(layout.height, std::int64_t{layout.width} * layout.height, read_rows,
                    static_cast<int>(grain));
    if (file.has_shrunk()) note_early_end(out);
}

} // namespace img
