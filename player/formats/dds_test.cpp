/*
 * Builds small DDS files in memory, writes them to a scratch folder and loads them with
 * img::load_image, so that the whole way from the file to the planes is tested. The defaults of
 * dds_header describe a single BGR pixel of 24 bits; a test states what differs, make_dds lays out
 * the bytes and load returns the picture.
 */
#include "player/base/exceptions.h"
#include "player/formats/format.h"
#include "player/formats/image_file.h"
#include "tests/scratch_folder.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAreArray;

// The tests fill this by position, so the order of the fields matters.
struct dds_header {
    std::uint32_t width = 1;
    std::uint32_t height = 1;
    std::uint32_t pixel_flags = 0x40; // 1: alpha, 4: a compression's name, 0x40: plain
    // Goes into the file as it is, so it must have four characters.
    std::string_view compression = "none";
    std::uint32_t bits = 24;
    std::uint32_t red = 0xff0000;
    std::uint32_t green = 0xff00;
    std::uint32_t blue = 0xff;
    std::uint32_t pitch = 0; // 0: not given
};

// The parts before the pixels add up to 128 bytes, where the loader expects the first row.
std::string make_dds(const dds_header& header, std::string_view pixels)
{
    img::file_bytes file;
    file.text("DDS ");
    // The flag for a pitch is set just when there is one other than 0.
    for (const std::uint32_t value :
         {124u, header.pitch ? 8u : 0u, header.height, header.width, header.pitch})
        file.little<std::uint32_t>(value);
    file.zeros(8 + 44);
    file.little<std::uint32_t>(32);
    file.little<std::uint32_t>(header.pixel_flags);
    file.text(header.compression);
    for (const std::uint32_t value : {header.bits, header.red, header.green, header.blue})
        file.little<std::uint32_t>(value);
    file.zeros(12 + 12);
    file.text(pixels);
    return {file.begin(), file.end()};
}

img::image load(const scratch_folder& scratch, const dds_header& header, std::string_view pixels)
{
    img::image picture;
    img::load_image(picture, scratch.write("x.dds", make_dds(header, pixels)));
    return picture;
}

TEST(dds, every_plain_layout)
{
    struct row {
        const char* what;
        dds_header header;
        std::string_view pixel;
        std::vector<int> values; // blue, green, red, alpha
    };
    // In 4444 the byte 0x81 holds green 8 and blue 1, which widen to 136 and 17. The name "xxxx"
    // is there to be ignored, as is the alpha flag of 565, a layout without bits for it.
    const row rows[] = {
        {"4444", {1, 1, 0x41, "xxxx", 16, 0xf00, 0xf0, 0xf}, "\x81\x7f", {17, 136, 255, 119}},
        {"4444, no alpha", {1, 1, 0x40, "xxxx", 16, 0xf00, 0xf0, 0xf}, "\x81\x7f", {17, 136, 255}},
        {"1555", {1, 1, 0x41, "xxxx", 16, 0x7c00, 0x3e0, 0x1f}, "\x1f\x84", {255, 0, 8, 255}},
        {"1555, clear", {1, 1, 0x41, "xxxx", 16, 0x7c00, 0x3e0, 0x1f}, "\x1f\x04", {255, 0, 8, 0}},
        {"555", {1, 1, 0x40, "xxxx", 16, 0x7c00, 0x3e0, 0x1f}, "\x1f\x84", {255, 0, 8}},
        {"565", {1, 1, 0x41, "xxxx", 16, 0xf800, 0x7e0, 0x1f}, "\x1f\x04", {255, 130, 0}},
        {"bgr", {1, 1, 0x40, "xxxx", 24, 0xff0000, 0xff00, 0xff}, "\1\2\3", {1, 2, 3}},
        {"rgb", {1, 1, 0x40, "xxxx", 24, 0xff, 0xff00, 0xff0000}, "\1\2\3", {3, 2, 1}},
        {"bgra", {1, 1, 0x41, "xxxx", 32, 0xff0000, 0xff00, 0xff}, "\1\2\3\4", {1, 2, 3, 4}},
        {"bgrx", {1, 1, 0x40, "xxxx", 32, 0xff0000, 0xff00, 0xff}, "\1\2\3\4", {1, 2, 3}},
        {"rgba", {1, 1, 0x41, "xxxx", 32, 0xff, 0xff00, 0xff0000}, "\1\2\3\4", {3, 2, 1, 4}},
    };
    const scratch_folder scratch;
    for (const row& r : rows) {
        const img::image picture = load(scratch, r.header, r.pixel);
        std::vector<int> values;
        // The names end with a 0, so a surplus or missing alpha plane changes the number of values
        // and fails the comparison.
        for (std::size_t plane = 0; plane < 8 && picture.names[plane]; plane++)
            values.push_back(picture.planes[plane][0]);
        EXPECT_THAT(values, ElementsAreArray(r.values)) << r.what;
    }
}

// Two colours in rising order mean a transparent fourth entry in DXT1 alone.
TEST(dds, order_of_block_colors)
{
    const scratch_folder scratch;
    // The length has to be given: taken as a C string, this would end at its first byte.
    const std::string colors("\0\0\xff\xff\xff\xff\xff\xff", 8); // black, white, every pixel the fourth entry
    // As DXT3 alpha each half byte is 15. As DXT5 alpha the two ends are equal and each index is
    // 7, the fixed 255.
    const std::string opaque(8, '\xff');
    const img::image dxt1 = load(scratch, {4, 4, 4, "DXT1"}, colors);
    EXPECT_EQ(dxt1.planes[0][0], 0);
    EXPECT_EQ(dxt1.planes[3][0], 0);
    for (const char* compression : {"DXT3", "DXT5"}) {
        const img::image other = load(scratch, {4, 4, 4, compression}, opaque + colors);
        // Two thirds of the way from black to white: (0 + 2 * 255) / 3.
        EXPECT_EQ(other.planes[0][0], 170) << compression;
        EXPECT_EQ(other.planes[3][0], 255) << compression;
    }
}

TEST(dds, blocks_keep_their_padding)
{
    const scratch_folder scratch;
    // Two by two blocks of 8 bytes each.
    const img::image picture = load(scratch, {6, 5, 4, "DXT1"}, std::string(32, '\xff'));
    EXPECT_EQ(picture.width, 8);
    EXPECT_EQ(picture.height, 8);
}

TEST(dds, rows_longer_than_their_pixels)
{
    const scratch_folder scratch;
    dds_header header{1, 2};
    header.pitch = 5;
    // The second row begins at byte 5, behind two dots of padding, and red is its third byte.
    EXPECT_EQ(load(scratch, header, "abc..def").planes[2][1], 'f');
    header.pitch = 2; // too short to be true
    EXPECT_EQ(load(scratch, header, "abcdef").planes[2][1], 'f');
}

TEST(dds, what_the_file_lacks_is_black)
{
    const scratch_folder scratch;
    img::image picture = img::construct_image("BGR", 8, 2, 3);
    // Any value that the loader neither decodes nor clears would show up as 9.
    img::fill_image(picture, 9, 9, 9, 9);
    // A row takes 6 bytes, so 9 of them end in the middle of the second: its first pixel counts,
    // and the rest is 0.
    img::load_image(picture, scratch.write("x.dds", make_dds({2, 3}, "abcdefghi")));
    EXPECT_THAT(std::vector<int>(picture.planes[0].begin(), picture.planes[0].end()),
                testing::ElementsAre('a', 'd', 'g', 0, 0, 0));
}

TEST(dds, refuses_with_the_reason)
{
    struct row {
        dds_header header;
        const char* message;
    };
    // The order of the loader's checks shows in the messages: the last header has 8 bits too, but
    // its flags are looked at first. The width of 0xfffffffd must not wrap to 0 when it is rounded
    // up to whole blocks.
    const row rows[] = {
        {{0, 1}, "Invalid width"},
        {{1, 0}, "Invalid height"},
        {{0xfffffffd, 4, 4, "DXT1"}, "Invalid image size"},
        {{1, 1, 4, "ATI2"}, "Unsupported compression"},
        {{1, 1, 4, std::string_view("t\0\0\0", 4)}, "Unsupported compression"},
        {{1, 1, 0x40, "xxxx", 8}, "Unsupported bit count"},
        {{1, 1, 0x40, "xxxx", 32, 1, 2, 3}, "Unsupported format"},
        {{1, 1, 0x20000, "xxxx", 8}, "Unsupported format"}, // luminance
    };
    const scratch_folder scratch;
    for (const row& r : rows)
        try {
            load(scratch, r.header, "abcd");
            // Reached when nothing was thrown; an exception of another type leaves the loop and
            // fails the test.
            ADD_FAILURE() << r.message;
        } catch (const io::invalid_format& error) {
            EXPECT_STREQ(error.message(), r.message);
        }
    img::image picture;
    EXPECT_THROW(img::load_image(picture, scratch.write("text.dds", "A text, no picture")),
                 io::invalid_signature);
    EXPECT_THROW(img::load_image(picture, scratch / "missing.dds"), io::open_error);
}

} // namespace
