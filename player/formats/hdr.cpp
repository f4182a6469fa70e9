/*
 * Unpacks run-length coded rows of red, green, blue and exponent bytes into one plane of 32-bit
 * words, each with three ten-bit codes. The whole file is read into memory, and hdr_reader hands
 * it out from front to back with a bounds check. The first four bytes of a row choose between two
 * unpackers, which fill the same four row buffers, and a table turns these into codes. Nothing
 * marks the start of a row but the end of the one before, so an unpacker has to take exactly the
 * bytes of its row.
 */
#include "player/formats/format.h"
#include "player/formats/image_file.h"

#include "player/image/tables.h"

#include <algorithm>

// Radiance pictures: red, green and blue share one exponent. They become film codes, which keep their range.
namespace img {

namespace {

// What is left of a file in memory.
class hdr_reader
{
  public:
    hdr_reader(const std::string& path, std::span<const unsigned char> bytes) : path_(path), rest_(bytes) {}

    // The other reads go through here, so a short file ends in an exception in this one place. The
    // span points into the caller's bytes and is good as long as they are.
    std::span<const unsigned char> take(std::size_t count)
    {
        if (count > rest_.size()) throw io::eof_error(path_);
        const auto taken = rest_.first(count);
        rest_ = rest_.subspan(count);
        return taken;
    }
    std::uint8_t byte() { return take(1)[0]; }
    // Without its line feed.
    std::string line()
    {
        // Without a line feed the length is all that's left, and taking one byte more raises the
        // end-of-file error.
        const auto length =
            static_cast<std::size_t>(std::find(rest_.begin(), rest_.end(), '\n') - rest_.begin());
        const auto text = take(length + 1);
        return {text.begin(), text.end() - 1};
    }
    [[noreturn]] void fail(const char* message) const { throw io::invalid_format(path_, message); }

  private:
    // A reference: the path has to outlive the reader.
    const std::string& path_;
    std::span<const unsigned char> rest_;
};

struct hdr_size {
    int width = 0;
    int height = 0;
};

hdr_size hdr_read_header(hdr_reader& file)
{
    // The signature line is skipped here with the others, up to the empty line that ends the
    // header.
    do {
    } while (!file.line().empty());
    hdr_size size;
    // The height comes first. Any other order or sign of the axes is refused.
    if (std::sscanf(file.line().c_str(), "-Y %d +X %d", &size.height, &size.width) != 2)
        file.fail("Invalid/unsupported orientation");
    if (size.width < 8 || size.width > 32767 || size.height < 1) file.fail("Invalid/unsupported dimensions");
    return size;
}

// All red bytes of a row, or all green ones and so on.
void hdr_unpack_component(hdr_reader& file, std::span<std::uint8_t> row)
{
    while (!row.empty()) {
        const std::uint8_t count = file.byte();
        // 136 repeats one byte eight times, while 128 and below are that many literal bytes. A
        // length of zero would get nowhere and is refused below.
        const std::size_t length = count > 128 ? count - 128u : count;
        if (length == 0 || length > row.size()) file.fail("Invalid or corrupt file data");
        if (count > 128)
            std::fill_n(row.begin(), length, file.byte());
        else
            std::ranges::copy(file.take(length), row.begin());
        row = row.subspan(length);
    }
}

// Pixel by pixel. 1, 1, 1, n repeats the pixel before it n times; several in a row are one longer number.
void hdr_unpack_pixels(hdr_reader& file, std::span<const unsigned char> first,
                       const std::array<std::span<std::uint8_t>, 4>& row)
{
    const std::size_t width = row[0].size();
    int shift = 0;
    for (std::size_t x = 0; x < width;) {
        // The caller has already taken the first pixel to look at it. It can't be a repeat, as no
        // pixel stands before it.
        const auto pixel = x == 0 ? first : file.take(4);
        if (x > 0 && pixel[0] == 1 && pixel[1] == 1 && pixel[2] == 1) {
            // A repeat of 87 followed by one of 2 adds 87 + 2 * 256 = 599 pixels. From the fourth
            // in a row on the shift isn't done, and the count is set to the width, which is too
            // much as x is above zero, so the check refuses it.
            const std::size_t count = shift < 24 ? std::size_t{pixel[3]} << shift : width;
            if (count > width - x) file.fail("Invalid or corrupt file data");
            for (const auto& component : row)
                std::fill_n(component.begin() + static_cast<std::ptrdiff_t>(x), count, component[x - 1]);
            x += count;
            shift += 8;
        } else {
            for (std::size_t i = 0; i < 4; i++)
                row[i][x] = pixel[i];
            x++;
            // A real pixel ends the number, so the next repeat counts in ones again.
            shift = 0;
        }
    }
}

class hdr_fmt final : public format
{
  public:
    const char* name() const override { return "hdr"; }

    void load(image& out, const std::string& path, const layer&) const override
    {
        const std::vector<unsigned char> bytes = read_file(path);
        hdr_reader file(path, bytes);
        if (bytes.size() < 2 || bytes[0] != '#' || bytes[1] != '?') throw io::invalid_signature(path);
        const auto [width, height] = hdr_read_header(file);
        check_picture_size(path, width, height, 4, static_cast<std::int64_t>(bytes.size()), 64);
        begin_picture(out, path, "V", 32, width, height);

        const auto w = static_cast<std::size_t>(width);
        std::vector<std::uint8_t> components(4 * w);
        std::array<std::span<std::uint8_t>, 4> row;
        for (std::size_t i = 0; i < 4; i++)
            row[i] = std::span(components).subspan(i * w, w);
        for (std::size_t y = 0; y < static_cast<std::size_t>(height); y++) {
            // Either the marker 2, 2 and the width, which is dropped, or already the first pixel,
            // which has to be passed on.
            const auto first = file.take(4);
            if (first[0] == 2 && first[1] == 2 && load_big<std::uint16_t>(&first[2]) == width)
                for (const auto& component : row)
                    hdr_unpack_component(file, component);
            else
                hdr_unpack_pixels(file, first, row);
            for (std::size_t x = 0; x < w; x++) {
                // The table has 256 entries for each exponent, one for each value of the byte that
                // goes with it.
                const std::int32_t* codes = rgbe_to_code_table.data() + std::size_t{row[3][x]} * 256;
                // Red lies in bits 22 to 31, green in 12 to 21 and blue in 2 to 11. The lowest two
                // stay zero.
                const std::uint32_t word = static_cast<std::uint32_t>(codes[row[0][x]]) << 22 |
                                           static_cast<std::uint32_t>(codes[row[1][x]]) << 12 |
                                           static_cast<std::uint32_t>(codes[row[2][x]]) << 2;
                std::memcpy(out.planes[0].data() + 4 * (y * w + x), &word, 4);
            }
        }
    }
};

// Has to stand above the registration, which gets a reference to it: objects of a file are built
// in order.
const hdr_fmt hdr;
const format_registration registration(hdr, {"hdr"}, file_colors::linear);

} // namespace

} // namespace img
