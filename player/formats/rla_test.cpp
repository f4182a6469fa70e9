/*
 * Tests the RLA and RPF reader on small files that are built in memory, written to a scratch
 * folder and loaded through the general image loader. The helpers encode numbers, floats and
 * records, and `rla_file` joins them with a valid default header and a computed offset table. Each
 * test changes a few header fields, adds scanlines and compares planes, film codes, faults or
 * error messages.
 */
#include "player/formats/format_testing.h"
#include "player/formats/image_file.h"

namespace {

// Two bytes, high one first. Bits above the lower 16 are lost.
std::string number(int value)
{
    return {static_cast<char>(value >> 8), static_cast<char>(value)};
}

std::string real(float value)
{
    const auto bits = std::bit_cast<std::uint32_t>(value);
    return number(static_cast<int>(bits >> 16)) + number(static_cast<int>(bits & 0xffff));
}

std::string record(const std::string& data)
{
    return number(static_cast<int>(data.size())) + data;
}

// 3 x 2 pixels. The scanlines are stored in the order of their rows, the bottom one first.
struct rla_file {
    std::string header = std::string(740, '\0');
    std::string between; // offsets and scanlines
    std::vector<std::string> scanlines;

    // The smallest header that passes the checks: bytes for all samples, no matte and no depth.
    rla_file()
    {
        set(8, number(10) + number(12) + number(0) + number(1)); // left, right, bottom, top
        set(0, number(0) + number(99) + number(0) + number(49));
        set(16, number(86));
        set(20, number(3));
        set(26, number(0xfffe));
        set(580, "rgb");
    }
    // Overwrites without changing the size, as long as the bytes fit in the header. Returns the
    // file itself so that calls can be chained.
    rla_file& set(std::size_t offset, const std::string& bytes)
    {
        header.replace(offset, bytes.size(), bytes);
        return *this;
    }
    std::string bytes() const
    {
        std::string file = header;
        // Scanlines start behind the header, the table and `between`. Offsets are written with an
        // upper half of zero, so a test file has to stay below 65536 bytes.
        std::size_t offset = header.size() + 4 * scanlines.size() + between.size();
        for (const std::string& line : scanlines) {
            file += number(0) + number(static_cast<int>(offset));
            offset += line.size();
        }
        file += between;
        for (const std::string& line : scanlines)
            file += line;
        return file;
    }
};

img::image load(const rla_file& file)
{
    const scratch_folder scratch;
    img::image picture = img::construct_image("BGRAZ", 8, 3, 2);
    // Any 77 left in a result shows that the reader didn't overwrite a part of the old picture.
    for (auto& plane : picture.planes)
        img::fill_plane(plane, 77); // the frame shown before
    img::load_image(picture, scratch.write("frame.rla", file.bytes()));
    return picture;
}

std::string error_of(const rla_file& file)
{
    try {
        load(file);
    } catch (const io::exception& e) {
        return e.message();
    }
    return "";
}

std::vector<int> plane(const img::image& picture, std::size_t i)
{
    return {picture.planes[i].begin(), picture.planes[i].end()};
}

// 1, 2, 3 as literals: fd is -3, which announces three bytes.
const std::string literals = record("\xfd\1\2\3");
// 7 three times: a count of 2 stands for one more.
const std::string run = record("\2\7");

TEST(rla_read, bytes_with_matte_and_depth)
{
    rla_file file;
    file.set(22, number(2)).set(24, number(1));
    const std::string depth = real(0) + real(0.5f) + real(2);
    file.set(664, number(4));
    // Red, green, blue, two mattes and depth. The second matte differs from the first, so a reader
    // that took the wrong one would fail.
    file.scanlines = {literals + run + run + run + literals + record(depth),
                      run + literals + run + literals + run + record(depth)};
    const img::image picture = load(file);
    EXPECT_EQ(std::string(picture.names.data(), 5), "BGRAZ");
    EXPECT_EQ(plane(picture, 2), (std::vector{7, 7, 7, 1, 2, 3}));
    EXPECT_EQ(plane(picture, 1), (std::vector{1, 2, 3, 7, 7, 7}));
    EXPECT_EQ(plane(picture, 3), (std::vector{1, 2, 3, 7, 7, 7}));
    // Depth is inverted: 0 gives 255, 0.5 gives 255 - 128 = 127, and 2 is limited to 1 and gives
    // 0.
    EXPECT_EQ(plane(picture, 4), (std::vector{255, 127, 0, 255, 127, 0}));
    EXPECT_EQ(picture.frame, 86);
    EXPECT_EQ(picture.attributes[0], 39);
    EXPECT_EQ(picture.attributes[1], 24);
}

TEST(rla_read, floats_with_a_depth_buffer)
{
    rla_file file;
    file.set(26, number(0xfffd)).set(658, number(32)).set(400, "Renderer (Z;P)");
    const std::string colors = number(12) + real(0) + real(1) + real(100);
    // -2, -4 and -8, a byte of each at a time; the scale is -16.
    const std::string depth = record("\2\xc0") + record(std::string("\xfd\0\x80\0", 4)) +
                              record(std::string("\2\0", 2)) + record(std::string("\2\0", 2));
    file.scanlines = {colors + colors + colors + depth, ""};
    // 86 bytes behind the offsets: the number 1000 and, at byte 82, the float -8, both
    // little-endian. The reader doubles the latter.
    file.between = "\xe8\3" + std::string(80, '\0') + std::string("\0\0\0\xc1", 4);
    const img::image picture = load(file);
    // The matte's place stays unnamed when there is none, and depth keeps its own behind it.
    EXPECT_EQ(std::string(picture.names.data(), 3), std::string("V\0Z", 3));
    const auto word = [&](std::size_t x) {
        // Skips the 12 bytes of the upper row: the first scanline belongs to the lower one.
        return img::load_little<std::uint32_t>(picture.planes[0].data() + 12 + 4 * x);
    };
    EXPECT_EQ(word(0), 95u << 22 | 95 << 12 | 95 << 2);
    EXPECT_EQ(word(1), 685u << 22 | 685 << 12 | 685 << 2);
    EXPECT_EQ(word(2), 1023u << 22 | 1023 << 12 | 1023 << 2);
    // The upper row has an empty scanline and becomes zero. Below, -2 gives 1 - 2/16 = 0.875 and
    // 224, and -4 gives 0.75 and 192.
    EXPECT_EQ(plane(picture, 2), (std::vector{0, 0, 0, 224, 192, 224}));
}

// A row's upper bytes come before all lower ones.
TEST(rla_read, ten_bits_lie_in_two_bytes)
{
    rla_file file;
    file.set(22, number(1)).set(658, number(10)).set(662, number(10)).set(14, number(0)); // one row
    // Six literals, upper bytes 0, 2, 3 and then lower bytes 4, 0, ff. Two bits are dropped, so 4,
    // 512 and 1023 become 1, 128 and 255.
    const std::string ramp = record(std::string("\xfa\0\2\3\4\0\xff", 7));                // 4, 512 and 1023
    file.scanlines = {ramp + ramp + ramp + ramp};
    const img::image picture = load(file);
    for (const std::size_t k : {0, 1, 2, 3})
        EXPECT_EQ(plane(picture, k), (std::vector{1, 128, 255}));
    EXPECT_EQ(picture.fault, "");
}

TEST(rla_read, floats_in_the_order_that_makes_sense)
{
    rla_file file;
    file.set(18, number(4)).set(14, number(0));
    std::string swapped = real(0) + real(1) + real(0.5f);
    for (std::size_t i = 0; i < swapped.size(); i += 4)
        std::reverse(&swapped[i], &swapped[i] + 4);
    // The green row is all zeros and fits either order, so the other two must decide for the whole
    // file.
    file.scanlines = {record(swapped) + record(real(0) + real(0) + real(0)) + record(swapped)};
    const img::image picture = load(file);
    const auto word = [&](std::size_t x) {
        return img::load_little<std::uint32_t>(picture.planes[0].data() + 4 * x);
    };
    EXPECT_EQ(word(0), 95u << 22 | 95 << 12 | 95 << 2);
    EXPECT_EQ(word(1), 685u << 22 | 95 << 12 | 685 << 2);
}

TEST(rla_read, damaged_rows)
{
    rla_file file;
    // A run of 128 for three pixels is cut off, and three announced literals have only one byte.
    // Blue finds no record at all.
    file.scanlines = {record("\x7f\5") + record("\xfd\1") + "\0"};
    file.set(14, number(0)); // one row
    const img::image picture = load(file);
    EXPECT_EQ(plane(picture, 2), (std::vector{5, 5, 5}));
    EXPECT_EQ(plane(picture, 1), (std::vector{1, 0, 0}));
    EXPECT_EQ(plane(picture, 0), (std::vector{0, 0, 0}));
    EXPECT_EQ(picture.fault, "Unexpected end of file");
}

TEST(rla_read, errors)
{
    const rla_file file;
    EXPECT_EQ(error_of(rla_file(file).set(20, number(1))), "Unsupported variant");
    EXPECT_EQ(error_of(rla_file(file).set(26, number(0xfffc))), "Invalid RLA/RPF file");
    EXPECT_EQ(error_of(rla_file(file).set(580, "rgba")), "Unsupported color space");
    EXPECT_EQ(error_of(rla_file(file).set(10, number(9))), "Invalid image width");
    // The header is complete, but its two rows have no offsets behind it.
    EXPECT_EQ(error_of(file), "Unexpected end of file");
    rla_file far;
    far.scanlines = {"", ""};
    far.between = number(0);
    far.set(14, number(2)); // the third row's offset is what comes next
    // Read as one number this is 65536, far beyond the 752 bytes of the file. The first two
    // offsets equal the file's size, which is still accepted.
    far.between = number(1) + number(0);
    EXPECT_EQ(error_of(far), "Invalid row offset");
}

} // namespace
