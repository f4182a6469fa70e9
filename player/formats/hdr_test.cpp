/*
 * Builds small files as strings, loads them through a scratch folder and compares single pixels or
 * the error message. Expected pixels are packed from three codes into the same 32-bit layout as
 * the loaded words, where 685 stands for a light of 1.0 and 95 for none.
 */
#include "player/formats/format_testing.h"
#include "player/formats/image_file.h"

#include <cmath>

namespace {

img::image load(const std::string& file)
{
    const scratch_folder scratch;
    img::image picture;
    img::load_image(picture, scratch.write("frame.hdr", file));
    return picture;
}

std::string error_of(const std::string& file)
{
    try {
        load(file);
    } catch (const io::exception& e) {
        return e.message();
    }
    return "";
}

std::uint32_t word(const img::image& picture, std::size_t pixel)
{
    return img::load_little<std::uint32_t>(picture.planes[0].data() + 4 * pixel);
}

std::uint32_t codes(std::uint32_t red, std::uint32_t green, std::uint32_t blue)
{
    return red << 22 | green << 12 | blue << 2;
}

// Two rows of eight pixels. The %s has to pass as plain text.
const std::string head = "#?RADIANCE\nEXPOSURE=%s\n\n-Y 2 +X 8\n";
const std::string white = "\x80\x80\x80\x81"; // 128 / 256 * 2
const std::string black(4, '\0');

TEST(hdr_read, rows_of_every_kind)
{
    // Red, blue and exponent are runs of eight. Green is a run of four and then four literal
    // zeros, so it is missing from pixel 4 on.
    const std::string packed =
        std::string("\2\2\0\x08", 4) + std::string("\x88\x80\x84\x80\4\0\0\0\0\x88\x80", 11) + "\x88\x81";
    // One pixel and two repeats, then one and four: 3 + 5 = 8.
    const std::string repeated = white + "\1\1\1\2" + black + "\1\1\1\4";
    const img::image picture = load(head + packed + repeated);
    EXPECT_EQ(picture.names[0], 'V');
    EXPECT_EQ(picture.attributes[0], 4);
    EXPECT_EQ(word(picture, 3), codes(685, 685, 685));
    EXPECT_EQ(word(picture, 4), codes(685, 95, 685));
    for (std::size_t x = 0; x < 8; x++)
        EXPECT_EQ(word(picture, 8 + x), x < 3 ? codes(685, 685, 685) : codes(95, 95, 95)) << x;
}

TEST(hdr_read, repeats_of_more_than_255_pixels)
{
    // 1 + 0x57 + 2 * 256 = 600, so the last pixel is reached only if the second repeat counts in
    // 256s.
    const img::image picture = load("#?\n\n-Y 1 +X 600\n" + white + "\1\1\1\x57" + "\1\1\1\2");
    EXPECT_EQ(word(picture, 599), codes(685, 685, 685));
}

TEST(hdr_read, errors)
{
    EXPECT_EQ(error_of("P6 1 1 255\n"), "Invalid signature");
    EXPECT_EQ(error_of("#?RADIANCE\n\n+Y 480 -X 640\n"), "Invalid/unsupported orientation");
    EXPECT_EQ(error_of("#?RADIANCE\n\n-Y 480 +X 7\n"), "Invalid/unsupported dimensions");
    EXPECT_EQ(error_of("#?RADIANCE\nno end"), "Unexpected end of file");
    // Eight repeats where seven pixels are left.
    EXPECT_EQ(error_of(head + white + "\1\1\1\x08"), "Invalid or corrupt file data");
    EXPECT_EQ(error_of(head + std::string("\2\2\0\x08\0", 5)), "Invalid or corrupt file data");
    // A run of nine in a row of eight. The line above has a length of zero, and the one below ends
    // after the red bytes.
    EXPECT_EQ(error_of(head + std::string("\2\2\0\x08\x89\1", 6)), "Invalid or corrupt file data");
    EXPECT_EQ(error_of(head + std::string("\2\2\0\x08\x88\1", 6)), "Unexpected end of file");
}

} // namespace
