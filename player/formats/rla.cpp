/*
 * Decodes RLA and RPF renders into the planes of an image and registers the reader for both
 * extensions. Loading reads the front of the file in one piece, turns the header into a
 * description of the channels and adds planes for matte and depth before any row is decoded. The
 * offset table then gives each scanline its range, some sampled rows settle the byte order of
 * floats, and the rows are unpacked in parallel, each into its own output row. Whole-number
 * colours become three byte planes, float colours one plane of packed film codes. Data missing
 * inside rows becomes zeros and a noted fault, not an exception.
 */
#include "player/formats/film_codes.h"
#include "player/formats/format.h"
#include "player/formats/image_file.h"

#include "player/base/parallel.h"
#include "player/image/color_encoding.h"

#include <algorithm>
#include <atomic>
#include <cmath>

// RLA and RPF: renders with matte and depth. Numbers are big-endian, but some programs write floats in the
// other order.
namespace img {

namespace {

using bytes = std::span<const unsigned char>;

constexpr int float_type = 4;
constexpr std::size_t header_size = 740;
// With the offsets of all scanlines and what a renderer may have put behind them.
constexpr std::int64_t most_front = header_size + 4 * 65536 + 86;

// The values of a channel.
struct rla_samples {
    bool floats = false;
    // Ignored when `floats` is set. Otherwise 8 to 32, as `read_header` turns other numbers into
    // 8.
    int bits = 8; // of whole numbers
    bool little_endian = false;

    float value(const unsigned char* from) const
    {
        return little_endian ? load_little<float>(from) : load_big<float>(from);
    }
};

struct rla_channels {
    int count = 0;
    rla_samples samples;
};

struct rla_header {
    int width = 0;
    int height = 0;
    // The first stored scanline is then the lowest row of the picture.
    bool bottom_up = false;
    rla_samples colors;
    rla_channels matte;
    rla_channels auxiliary;
    bool depth_buffer = false; // four bytes for each pixel, in place of auxiliary channels
    // Zero or negative. Zero means that the file gave no usable scale, and depth is then taken
    // from the reciprocal of z.
    float depth_scale = 0;
};

// The capital letters behind the first "(" name what the renderer has put into the file.
std::string rla_program_letters(bytes program)
{
    std::string letters;
    auto c = std::find(program.begin(), program.end(), '(');
    // Ends at a zero byte or at the end of the field, so "Renderer (Z;P)" gives "ZP", and a text
    // without "(" gives nothing.
    for (; c != program.end() && *c; ++c)
        if (*c >= 'A' && *c <= 'Z') letters += static_cast<char>(*c);
    return letters;
}

// Checks the header and starts the picture in `out`. The planes for matte and depth are left to
// the caller, which knows from the result whether they are needed.
rla_header read_header(const input_file& whole, bytes file, image& out)
{
    const std::string& path = whole.path();
    // This one check covers all reads at fixed offsets below; only the part behind the row offsets
    // needs its own.
    if (file.size() < header_size) throw io::eof_error(path);
    const auto unsigned_at = [&](std::size_t offset) { return int{load_big<std::uint16_t>(&file[offset])}; };
    const auto signed_at = [&](std::size_t offset) { return int{load_big<std::int16_t>(&file[offset])}; };
    const int left = signed_at(8), right = signed_at(10), bottom = signed_at(12), top = signed_at(14);
    const int revision = unsigned_at(26);
    if (unsigned_at(20) != 3) throw io::invalid_format(path, "Unsupported variant");
    if (revision != 0xfffe && revision != 0xfffd) throw io::invalid_format(path, "Invalid RLA/RPF file");
    // Four bytes are compared, so the terminating zero counts and "rgba" is refused.
    if (std::memcmp(&file[580], "rgb", 4) != 0) throw io::invalid_format(path, "Unsupported color space");
    if (right < left) throw io::invalid_format(path, "Invalid image width");

    // The older kind tells the type, the newer one the number of bits.
    const auto samples = [&](std::size_t type, std::size_t bits_at) {
        const int bits = unsigned_at(bits_at);
        const bool floats = unsigned_at(type) == float_type || (revision == 0xfffd && bits == 32);
        return rla_samples{floats, bits > 8 && bits <= 32 ? bits : 8};
    };
    rla_header header;
    header.width = right - left + 1;
    // The edges are inclusive and may come in either order: bottom 0 and top 1 are two rows,
    // stored from the bottom up.
    header.height = std::abs(bottom - top) + 1;
    header.bottom_up = bottom < top;
    header.colors = samples(18, 658);
    header.matte = {unsigned_at(22), samples(660, 662)};
    header.auxiliary = {unsigned_at(24), samples(664, 666)};

    const std::string letters = rla_program_letters(file.subspan(400, 64));
    // Auxiliary channels win over a depth buffer, so a scanline never has both.
    header.depth_buffer = header.auxiliary.count == 0 && letters.find('Z') != letters.npos;
    const std::size_t behind_offsets = header_size + 4 * static_cast<std::size_t>(header.height);
    if (letters.find('P') != letters.npos && behind_offsets + 86 <= file.size() &&
        load_little<std::uint16_t>(&file[behind_offsets]) == 1000)
        header.depth_scale = std::min(0.0f, 2 * load_little<float>(&file[behind_offsets + 82]));

    check_picture_size(path, header.width, header.height, 5, whole.size(), 64);
    begin_picture(out, path, header.colors.floats ? "V" : "BGR", header.colors.floats ? 32 : 8, header.width,
                  header.height);
    out.frame = unsigned_at(16);
    // The middle of the outer window relative to the picture's own corner. With a window from 0 to
    // 99 and left at 10, this is 49 - 10 = 39.
    out.attributes[0] = ((unsigned_at(0) + unsigned_at(2)) >> 1) - left;
    out.attributes[1] = ((unsigned_at(4) + unsigned_at(6)) >> 1) - std::min(bottom, top);
    return header;
}

// The next record: its length and so many bytes. Behind the end of the file there are only empty ones.
bytes take_record(bytes& rest)
{
    if (rest.size() < 2) return {};
    const std::size_t length = load_big<std::uint16_t>(rest.data());
    // A length that goes past the end is cut to what is there; the unpacking functions notice the
    // shortage by the row they can't fill.
    const bytes record = rest.subspan(2, std::min(length, rest.size() - 2));
    rest = rest.subspan(2 + record.size());
    return record;
}

// These are false when some of the row is missing, which is zero then.

// Packets that would pass the end of the row are cut off.
bool unpack_runs(bytes record, std::span<std::uint8_t> row)
{
    // A packet needs its count and at least one byte of data. Negative counts announce literals,
    // the others a run of one more: fd 01 02 03 gives 1, 2, 3, and 02 07 gives 7, 7, 7. Each pass
    // fills at least one byte of the row, so the loop ends.
    while (!row.empty() && record.size() >= 2) {
        const int n = static_cast<std::int8_t>(record[0]);
        record = record.subspan(1);
        const std::size_t count = std::min<std::size_t>(n < 0 ? -n : n + 1, row.size());
        if (n < 0) {
            const bytes literals = record.first(std::min(count, record.size()));
            std::ranges::copy(literals, row.begin());
            row = row.subspan(literals.size());
            record = record.subspan(literals.size());
        } else {
            std::fill_n(row.begin(), count, record[0]);
            row = row.subspan(count);
            record = record.subspan(1);
        }
    }
    // The plane may still hold an earlier frame, so the missing part must be overwritten.
    std::ranges::fill(row, std::uint8_t{0});
    return row.empty();
}

// Brings one record to a byte per pixel. Float records hold plain values without packets; whole
// numbers are packed with all first bytes of the row ahead of all second ones.
bool rla_unpack_channel(bytes record, std::span<std::uint8_t> row, const rla_samples& samples)
{
    if (samples.floats) {
        for (std::size_t x = 0; x < row.size(); x++)
            row[x] = 4 * x + 4 <= record.size() ? normalized_float_to_byte(samples.value(&record[4 * x])) : 0;
        return record.size() >= 4 * row.size();
    }
    // The highest bytes of all values come first, and where they are whole they are enough.
    const int rest = samples.bits % 8;
    if (rest == 0) return unpack_runs(record, row);
    std::vector<std::uint8_t> halves(2 * row.size());
    const bool whole = unpack_runs(record, halves);
    // Shifting by the bits beyond a multiple of eight leaves the top eight. With 10 bits, 512 is
    // 02 00, and 0x0200 >> 2 is 128.
    for (std::size_t x = 0; x < row.size(); x++)
        row[x] = static_cast<std::uint8_t>((halves[x] << 8 | halves[row.size() + x]) >> rest);
    return whole;
}

// Colours as film codes. Rows of more than 65535 bytes have a length that says nothing, so it isn't used.
bool read_float_colors(bytes& rest, std::uint8_t* words, std::size_t width, const rla_samples& samples)
{
    // Built once and shared by all rows; the language makes other threads wait while the first one
    // builds it.
    static const film_coder code;
    const std::size_t size = 4 * width;
    bool whole = true;
    // Each channel is combined with the word by OR, so bits of an earlier frame have to go first.
    std::fill_n(words, size, std::uint8_t{0});
    // Red, green and blue follow each other in the file and land in ten bits each from the top
    // down. The lowest two bits stay zero.
    for (const int shift : {22, 12, 2}) {
        // Skips the length; the size of the row comes from the width instead.
        rest = rest.subspan(std::min<std::size_t>(2, rest.size()));
        const bytes row = rest.first(std::min(size, rest.size()));
        rest = rest.subspan(row.size());
        whole = whole && row.size() == size;
        for (std::size_t at = 0; at + 4 <= row.size(); at += 4) {
            const std::uint32_t word = load_little<std::uint32_t>(words + at) |
                                       static_cast<std::uint32_t>(code(samples.value(&row[at]))) << shift;
            std::memcpy(words + at, &word, 4);
        }
    }
    return whole;
}

// The depth's four bytes are channels of their own.
bool rla_read_depth_buffer(bytes& rest, std::span<std::uint8_t> row, float scale)
{
    std::vector<std::uint8_t> channels(4 * row.size());
    bool whole = true;
    // `&=` still evaluates its right side after a failure. All four records must be taken, or the
    // later bytes would come from the wrong place.
    for (std::size_t i = 0; i < 4; i++)
        whole &= unpack_runs(take_record(rest), std::span(channels).subspan(i * row.size(), row.size()));
    for (std::size_t x = 0; x < row.size(); x++) {
        std::uint32_t bits = 0;
        for (std::size_t i = 0; i < 4; i++)
            bits = bits << 8 | channels[i * row.size() + x];
        const float z = std::bit_cast<float>(bits);
        // Both ways make values nearer to zero brighter. For z = -4 a scale of -16 gives 1 - 0.25
        // = 0.75, and no scale gives 0.25.
        row[x] = normalized_float_to_byte(scale != 0 ? 1 - z / scale : -1 / z);
    }
    return whole;
}

// Takes the records in their stored order: three colours, all mattes, then depth. `rest` is a copy
// that moves forward with each one, so nothing may be skipped without being taken. It writes only
// to row `y`, which lets several rows be read at once.
bool rla_read_scanline(bytes rest, const rla_header& header, image& out, std::size_t y)
{
    const auto width = static_cast<std::size_t>(header.width);
    const auto row = [&](std::size_t plane) {
        return std::span(out.planes[plane].data() + y * width, width);
    };
    // Float colours fill a single plane, so matte and depth move up. `load` must place the planes
    // by the same rule.
    const std::size_t matte_plane = header.colors.floats ? 1 : 3;
    bool whole = true;
    if (header.colors.floats)
        whole = read_float_colors(rest, out.planes[0].data() + 4 * y * width, width, header.colors);
    else
        for (const std::size_t plane : {2, 1, 0})
            whole &= rla_unpack_channel(take_record(rest), row(plane), header.colors);

    for (int i = 0; i < header.matte.count; i++) {
        const bytes record = take_record(rest);
        // Only the first matte is shown, but the others are still taken to get to the depth behind
        // them.
        if (i == 0) whole &= rla_unpack_channel(record, row(matte_plane), header.matte.samples);
    }
    if (header.auxiliary.count == 0 && !header.depth_buffer) return whole;
    // A scanline that ends before its depth isn't counted as damaged for that alone.
    if (rest.empty()) {
        std::ranges::fill(row(matte_plane + 1), std::uint8_t{0});
    } else if (header.auxiliary.count > 0) {
        whole &= rla_unpack_channel(take_record(rest), row(matte_plane + 1), header.auxiliary.samples);
        // Turned round, so that 0 becomes 255 and values of 1.0 or more become 0.
        for (std::uint8_t& depth : row(matte_plane + 1))
            depth = 255 - depth;
    } else {
        whole &= rla_read_depth_buffer(rest, row(matte_plane + 1), header.depth_scale);
    }
    return whole;
}

// Tells by its values in which order a program writes floats. One count serves the whole file: black rows
// could be read either way.
class byte_order_guess
{
  public:
    // Walks the records just as `rla_read_scanline` does, so a change to the layout belongs in
    // both.
    void look_at(bytes rest, const rla_header& header)
    {
        const auto width = static_cast<std::size_t>(header.width);
        for (int i = 0; i < 3; i++)
            if (header.colors.floats && rest.size() > 2) {
                rest = rest.subspan(2);
                const bytes row = rest.first(std::min(4 * width, rest.size()));
                count(row);
                rest = rest.subspan(row.size());
            } else {
                take_record(rest);
            }
        for (const rla_channels& channels : {header.matte, header.auxiliary})
            for (int i = 0; i < channels.count; i++) {
                const bytes record = take_record(rest);
                if (channels.samples.floats) count(record);
            }
    }
    // A tie, as with nothing but zeros, leaves big-endian.
    bool is_little_endian() const { return odd_little_ < odd_big_; }

  private:
    void count(bytes values)
    {
        const auto is_odd = [](float value) {
            // The negated comparison also catches NaN. A 1.0 read in the wrong order has the bits
            // 0x0000803f, about 4.6e-41, and counts as odd.
            return !(std::abs(value) < 1e9f) || (value != 0 && std::abs(value) < 1e-20f);
        };
        for (std::size_t at = 0; at + 4 <= values.size(); at += 4) {
            odd_big_ += is_odd(load_big<float>(&values[at]));
            odd_little_ += is_odd(load_little<float>(&values[at]));
        }
    }

    std::size_t odd_big_ = 0;
    std::size_t odd_little_ = 0;
};

void add_plane(image& out, std::size_t plane, char name)
{
    out.names[plane] = name;
    out.bits[plane] = 8;
    out.planes[plane].resize(out.pixel_count());
}

class rla_fmt final : public format
{
  public:
    const char* name() const override { return "rla"; }

    void load(image& out, const std::string& path, const layer&) const override
    {
        const input_file file(path);
        std::vector<unsigned char> front(most_front);
        // Keeps only the bytes that were read, so the later checks against `front.size()` speak of
        // the real file.
        front.resize(static_cast<std::size_t>(file.read_at(0, front.data(), most_front)));
        rla_header header = read_header(file, front, out);
        const std::size_t matte_plane = header.colors.floats ? 1 : 3;
        if (header.matte.count > 0) add_plane(out, matte_plane, 'A');
        if (header.auxiliary.count > 0 || header.depth_buffer) add_plane(out, matte_plane + 1, 'Z');

        const auto height = static_cast<std::size_t>(header.height);
        // Edges are signed 16-bit numbers, so there are at most 65536 rows and their table fits
        // into `front`.
        if (front.size() < header_size + 4 * height) throw io::eof_error(path);
        std::vector<std::int64_t> offsets(height);
        for (std::size_t i = 0; i < height; i++) {
            offsets[i] = load_big<std::uint32_t>(&front[header_size + 4 * i]);
            if (offsets[i] > file.size()) throw io::invalid_format(path, "Invalid row offset");
        }
        // A scanline ends where another one begins.
        std::vector<std::int64_t> ends = offsets;
        ends.push_back(file.size());
        std::ranges::sort(ends);

        const auto read_line = [&](std::size_t i, std::vector<unsigned char>& line) {
            // Searches for a strictly greater end, so rows that share an offset get the same data
            // rather than none. With offsets 900 and 800 in a file of 1000 bytes, the rows end at
            // 1000 and 900.
            const auto next = std::ranges::upper_bound(ends, offsets[i]);
            // A render that was stopped hasn't reached some rows.
            const bool there = offsets[i] >= std::int64_t{header_size} && next != ends.end();
            line.resize(there ? static_cast<std::size_t>(*next - offsets[i]) : 0);
            line.resize(static_cast<std::size_t>(
                file.read_at(offsets[i], line.data(), static_cast<std::int64_t>(line.size()))));
        };
        if (header.colors.floats || header.matte.samples.floats || header.auxiliary.samples.floats) {
            constexpr std::size_t enough_rows = 64;
            byte_order_guess order;
            std::vector<unsigned char> line;
            // Looks at 64 rows at most, spread over the height: 1080 rows give steps of 17.
            for (std::size_t i = 0; i < height; i += height / enough_rows + 1) {
                read_line(i, line);
                order.look_at(line, header);
            }
            // Has to happen before the rows are read in parallel, as the threads share this header
            // without a lock.
            for (rla_samples* const samples :
                 {&header.colors, &header.matte.samples, &header.auxiliary.samples})
                samples->little_endian = order.is_little_endian();
        }

        // Threads only ever set it to false, so their order doesn't matter.
        std::atomic<bool> whole = true;
        const auto read_rows = [&](int begin, int end) {
            std::vector<unsigned char> line;
            for (auto i = static_cast<std::size_t>(begin); i < static_cast<std::size_t>(end); i++) {
                read_line(i, line);
                if (!rla_read_scanline(line, header, out, header.bottom_up ? height - 1 - i : i))
                    whole = false;
            }
        };
        parallel_ranges(header.height, static_cast<std::int64_t>(out.pixel_count()), read_rows);
        if (!whole) note_early_end(out);
    }
};

// Stands before the registration that refers to it, since objects of a file are built in order of
// declaration.
const rla_fmt rla;
const format_registration registration(rla, {"rla", "rpf"});

} // namespace

} // namespace img
