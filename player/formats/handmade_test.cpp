// Small files made byte by byte: what tools don't write, and what a reader has to refuse.
#include "player/base/exceptions.h"
#include "player/formats/format.h"
#include "player/formats/image_file.h"
#include "tests/scratch_folder.h"

#include <gtest/gtest.h>

#include <algorithm>

using namespace std::string_literals;

namespace {

// Goes through iterators, not through c_str, so zero bytes inside the headers survive.
std::string text_of(const img::file_bytes& bytes)
{
    return {bytes.begin(), bytes.end()};
}

// "BGR 2x1: 1,2,3 4,5,6", or the error. A picture that isn't whole ends with "...".
std::string describe(const std::string& path)
{
    // What an earlier frame left in the memory mustn't show.
    img::image picture = img::construct_image("BGRA", 8, 16, 16);
    // The old picture is larger than most cases and all 99, so a reader that leaves a pixel or a
    // plane unset shows up as 99 in the text.
    img::fill_image(picture, 99, 99, 99, 99);
    try {
        img::load_image(picture, path);
    } catch (const io::exception& e) {
        // The message takes the place of the text, so one expected string per case covers both
        // pictures and refusals.
        return e.message();
    }
    std::string text;
    for (const char name : picture.names)
        if (name) text += name;
    text += " " + std::to_string(picture.width) + "x" + std::to_string(picture.height) + ":";
    // Planes go side by side for each pixel and end at the first one without a name.
    for (std::size_t i = 0; i < picture.pixel_count(); i++)
        for (std::size_t plane = 0; plane < 8 && picture.names[plane]; plane++)
            text += (plane ? "," : " ") + std::to_string(picture.planes[plane][i]);
    // A fault noted in the picture, unlike an exception, means that it was loaded in part.
    return picture.fault.empty() ? text : text + " ...";
}

// Builds a bitmap from its fields, so a case names just what it wants to be odd. Fields are filled
// by position, as in bmp{3, 1, 8, 2} for an 8-bit row of three pixels with two colours. There the
// index 2 points behind the palette and has to read as black. A negative height means the top row
// comes first. An alpha channel that is zero everywhere is dropped if there is some colour, and
// kept if the colours are zero too.
struct bmp {
    int width = 1, height = 1, bits = 24;
    unsigned colors = 0;
    int compression = 0;
    unsigned header_size = 40;
    std::string operator()(const std::string& palette_and_pixels) const
    {
        img::file_bytes file;
        file.text("BM");
        // The offset of the pixels is among these zeros, so the pictures load only if the pixels
        // are looked for behind the header and the palette.
        file.zeros(12);
        // Changes the number alone: the header still has its 40 bytes.
        file.little<std::uint32_t>(header_size);
        file.little<std::int32_t>(width);
        file.little<std::int32_t>(height);
        file.little<std::uint16_t>(1);
        file.little<std::uint16_t>(bits);
        file.little<std::uint32_t>(compression);
        file.zeros(12);
        file.little<std::uint32_t>(colors);
        file.zeros(4);
        return text_of(file) + palette_and_pixels;
    }
};

// Makes an 18-byte header and a two-byte id, which the reader has to skip. In across_rows.tga the
// packet 0x82 is a run of three pixels in rows of two, so it has to go on into the next row. In
// short.tga a literal of four pixels has just four bytes: one whole pixel, and a rest that is
// dropped.
std::string tga(int type, int width, int height, int depth, const std::string& pixels, int color_map = 0)
{
    img::file_bytes file{2, static_cast<unsigned char>(color_map), static_cast<unsigned char>(type)};
    file.zeros(9);
    file.little<std::uint16_t>(width);
    file.little<std::uint16_t>(height);
    file.little<std::uint8_t>(depth);
    // With the bit 0x20 the first row is the top one. Grey files lack it, so the bytes 1, 2 come
    // out as 2, 1.
    file.little<std::uint8_t>(depth == 8 ? 0 : 0x20); // grey ones from the bottom up
    return text_of(file) + "id" + pixels;
}

// Makes a picture one row high. The samples come channel after channel, and surplus channels are
// masks to be ignored. CMYK is stored inverted: 0, 255, 255 with black 255 gives red 0, green 255
// and blue 255. In overrun.psd 0x80 does nothing, 0xf0 is a run of 257 - 240 = 17 cut to the two
// pixels of the row, and the literal of six gives the other channel its first two bytes.
std::string psd(int mode, int channels, int width, int depth, bool packed, const std::string& pixels)
{
    img::file_bytes file;
    file.text("8BPS\0\1"s);
    file.zeros(6);
    file.big<std::uint16_t>(channels);
    file.big<std::uint32_t>(1);
    file.big<std::uint32_t>(width);
    file.big<std::uint16_t>(depth);
    file.big<std::uint16_t>(mode);
    // Three sections, each behind its 32-bit length: two bytes, none and one. The odd sizes show
    // whether the reader skips by length.
    file.text("\0\0\0\2xx\0\0\0\0\0\0\0\1x"s);
    file.big<std::uint16_t>(packed);
    // One 16-bit length for the row of each channel. They stay zero, so the rows can be found only
    // by unpacking.
    if (packed) file.zeros(2 * channels);
    return text_of(file) + pixels;
}

// An offset table, if there is one, makes the file a packed one and begins at byte 512. Two
// offsets end at 520, where the pixels of rows.sgi start. The first offset, 523, belongs to the
// bottom row and leads to 0x82, a literal of two: 1, 2. The second, 520, leads to a run of two
// sevens, so the picture reads 7 7 1 2 from the top. With two sample bytes the upper one is kept.
std::string sgi(int sample_bytes, int channels, int width, int height, std::vector<std::uint32_t> offsets,
                const std::string& pixels)
{
    img::file_bytes file{1, 218, !offsets.empty(), static_cast<unsigned char>(sample_bytes), 0, 3};
    for (const int size : {width, height, channels})
        file.big<std::uint16_t>(size);
    // The header is padded to its fixed size, and the offsets count from the start of the file.
    file.resize(512);
    for (const std::uint32_t offset : offsets)
        file.big<std::uint32_t>(offset);
    return text_of(file) + pixels;
}

// Makes a picture one row high. Behind the 104-byte header come packets of four bytes: whether
// another follows, bits, coding and a channel mask. In run.pic the count 0x80 announces a 16-bit
// length, here 256, and the colour 3, 2, 1 is red, green, blue. In overrun.pic 0x82 means 130 -
// 127 = 3 pixels in a row of two.
std::string pic(int width, const std::string& packets_and_pixels)
{
    img::file_bytes file{0x53, 0x80, 0xf6, 0x34};
    file.zeros(84);
    file.text("PICT");
    file.big<std::uint16_t>(width);
    file.big<std::uint16_t>(1);
    file.zeros(8);
    return text_of(file) + packets_and_pixels;
}

TEST(handmade_files, load_or_are_refused)
{
    const struct {
        const char* file;
        // Bytes with zeros in them need the s suffix, or the string would end at the first zero.
        std::string bytes;
        // Null for the one picture whose text is too long to write out. Just its beginning and end
        // are checked.
        const char* expected;
    } cases[] = {
        {"up.bmp", bmp{1, 2}("\1\2\3\0\4\5\6\0"s), "BGR 1x2: 4,5,6 1,2,3"},
        {"down.bmp", bmp{1, -2}("\1\2\3\0\4\5\6\0"s), "BGR 1x2: 1,2,3 4,5,6"},
        {"palette.bmp", bmp{3, 1, 8, 2}("\1\2\3\0\4\5\6\0\1\0\2\0"s), "BGR 3x1: 4,5,6 1,2,3 0,0,0"},
        {"huge_palette.bmp", bmp{1, 1, 8, 0xffffffff}("\1\2\3\0\0"s), "BGR 1x1: 0,0,0 ..."},
        {"words.bmp", bmp{2, 1, 16}("\xff\x7f\0\x80"s), "BGR 2x1: 255,255,255 0,0,0"},
        {"short.bmp", bmp{1, -2, 32}("\1\2\3\4\5\6"s), "BGRA 1x2: 1,2,3,4 0,0,0,0 ..."},
        {"unpadded.bmp", bmp{1, 1}("\1\2\3"s), "BGR 1x1: 1,2,3"},
        {"unused.bmp", bmp{2, 1, 32}("\1\2\3\0\0\0\0\0"s), "BGR 2x1: 1,2,3 0,0,0"},
        {"clear.bmp", bmp{1, 1, 32}("\0\0\0\0"s), "BGRA 1x1: 0,0,0,0"},
        {"old.bmp", bmp{.header_size = 12}(""), "Unsupported header size"},
        {"packed.bmp", bmp{.compression = 1}(""), "Unsupported compression type"},
        {"empty.bmp", bmp{0}(""), "Invalid width"},
        {"flat.bmp", bmp{1, 0}(""), "Invalid height"},
        {"huge.bmp", bmp{30000, 30000}("\1"), "The file is too short for its image size"},
        {"endless.bmp", bmp{0x7fffffff, -0x7fffffff - 1}(""), "Invalid image size"},
        {"none.bmp", "BMP", "Unexpected end of file"},
        {"other.bmp", "PNG", "Invalid signature"},

        {"grey.tga", tga(3, 1, 2, 8, "\1\2"), "L 1x2: 2 1"},
        {"words.tga", tga(2, 2, 1, 16, "\xff\xff\0\x80"s), "BGR 2x1: 255,255,255 0,0,0"},
        {"grey_alpha.tga", tga(3, 2, 1, 16, "\1\2\3\4"), "BGRA 2x1: 1,1,1,2 3,3,3,4"},
        {"across_rows.tga", tga(10, 2, 2, 24, "\x82\1\2\3\0\4\5\6"s), "BGR 2x2: 1,2,3 1,2,3 1,2,3 4,5,6"},
        {"short.tga", tga(10, 2, 1, 24, "\3\1\2\3\4"), "BGR 2x1: 1,2,3 0,0,0 ..."},
        {"unused.tga", tga(2, 1, 1, 32, "\1\2\3\0"s), "BGR 1x1: 1,2,3"},
        {"palette.tga", tga(1, 1, 1, 8, "\1", 1), "Unsupported variant"},
        {"depth.tga", tga(2, 1, 1, 12, "\1"), "Unsupported bit depth"},
        {"header.tga", "\0\0\2"s, "Unexpected end of file"},

        {"cyan.psd", psd(4, 4, 2, 8, false, "\0\xff\xff\xff\xff\xff\xff\x80"s),
         "BGR 2x1: 255,255,0 128,128,128"},
        {"masks.psd", psd(3, 5, 1, 8, false, "\3\2\1\4\5"), "BGRA 1x1: 1,2,3,4"},
        {"grey_masks.psd", psd(1, 4, 1, 8, false, "\1\2\3\4"), "BGRA 1x1: 1,1,1,2"},
        {"deep.psd", psd(1, 1, 2, 16, false, "\1\xff\2\xff"), "L 2x1: 1 2"},
        {"overrun.psd", psd(1, 2, 2, 8, true, "\x80\xf0\1\5\2\3\4\5\6\7"), "BGRA 2x1: 1,1,1,2 1,1,1,3"},
        {"short.psd", psd(1, 1, 3, 8, true, "\1\2"), "L 3x1: 2 0 0 ..."},
        {"cmyka.psd", psd(4, 5, 1, 8, false, "\1\2\3\4\5"), "Unsupported variant"},
        {"lab.psd", psd(9, 3, 1, 8, false, "\1\2\3"), "Unsupported variant"},

        {"rows.sgi", sgi(1, 1, 2, 2, {523, 520}, "\2\7\0\x82\1\2"s), "L 2x2: 7 7 1 2"},
        {"deep.sgi", sgi(2, 1, 2, 1, {516}, "\0\x82\1\xff\2\xff"s), "L 2x1: 1 2"},
        {"overrun.sgi", sgi(1, 1, 2, 1, {516}, "\x7f\5"), "L 2x1: 5 5"},
        {"short.sgi", sgi(1, 3, 1, 1, {}, "\3\2"), "BGR 1x1: 0,2,3 ..."},
        {"two.sgi", sgi(1, 2, 1, 1, {}, "\1\2"), "Unsupported number of channels"},
        {"offset.sgi", sgi(1, 1, 1, 1, {1000000}, "\1\2"), "Invalid row offset"},

        {"run.pic", pic(256, "\0\x8\2\xe0\x80\1\0\3\2\1"s), nullptr},
        {"red.pic", pic(2, "\0\x8\0\x80\1\2"s), "BGR 2x1: 0,0,1 0,0,2"},
        {"overrun.pic", pic(2, "\0\x8\2\x80\x82\1"s), "Scanline overrun"},
        {"runs_only.pic", pic(2, "\0\x8\1\x80\x82\1"s), "Invalid/unsupported channel encoding"},
        {"chain.pic", pic(2, "\1\x8\2\x80"), "Unexpected end of file"},

        {"odd.yuv", "12345", "Unrecognized YUV resolution or format"},
    };
    const scratch_folder scratch;
    for (const auto& c : cases) {
        const std::string found = describe(scratch.write(c.file, c.bytes));
        if (c.expected)
            EXPECT_EQ(found, c.expected) << c.file;
        else
            EXPECT_TRUE(found.starts_with("BGR 256x1: 1,2,3 1,2,3") && found.ends_with(" 1,2,3 1,2,3"))
                << found;
    }
}

// The file has no header, so its length alone has to tell the resolution: 720 * 576 pixels of two
// bytes are 829440.
TEST(handmade_files, raw_video_is_known_by_its_size)
{
    const scratch_folder scratch;
    std::string frame;
    // Chroma and luma alternate. Chroma 0x80 is neutral, and luma 126 in video range becomes (126
    // - 16) * 255 / 219, about 128, so the three planes have to agree.
    for (int i = 0; i < 829440 / 2; i++)
        frame += "\x80\x7e";
    img::image picture;
    img::load_image(picture, scratch.write("a.yuv", frame));
    EXPECT_EQ(picture.width, 720);
    EXPECT_EQ(picture.height, 576);
    for (std::size_t plane = 0; plane < 3; plane++)
        EXPECT_EQ(std::count(picture.planes[plane].begin(), picture.planes[plane].end(), 128), 720 * 576);
}

// Other programs have been fed with exactly these bytes for years.
TEST(targa, packets_of_a_row)
{
    // One row with the same values in each plane, so a pixel "a" of a BGR picture is written as
    // "aaa".
    const auto row = [](std::string_view names, std::string_view values) {
        img::image picture = img::construct_image(names, 8, static_cast<int>(values.size()), 1);
        for (img::byte_plane& plane : picture.planes)
            if (!plane.empty()) std::copy(values.begin(), values.end(), plane.begin());
        return picture;
    };
    // 129 values without equal neighbours: one more than a literal packet can hold, so a second
    // packet with a single pixel has to follow.
    std::string different;
    for (int i = 0; i < 129; i++)
        different += static_cast<char>(i);
    const struct {
        const char* names;
        std::string values;
        // A packet's first byte is its length less one, plus 0x80 for a run. 200 equal pixels
        // become 0xff for 128 and 0xc7 for 72. With one or three bytes a pixel the literal takes
        // the first c along, with four the run starts there. Some strings are split because a hex
        // escape would swallow the c or a behind it.
        std::string packets;
    } cases[] = {
        {"L", "abccc",
         "\2abc\x81"
         "c"},
        {"BGR", "abccc",
         "\2aaabbbccc\x81"
         "ccc"},
        {"BGRA", "abccc",
         "\1aaaabbbb\x82"
         "cccc"},
        {"L", "ab", "\1ab"},
        {"L", "a", "\0a"s},
        {"L", std::string(200, 'a'),
         "\xff"
         "a\xc7"
         "a"},
        {"L", different, "\x7f" + different.substr(0, 128) + "\0\x80"s},
    };
    const scratch_folder scratch;
    for (const auto& c : cases) {
        img::save_image(row(c.names, c.values), scratch / "a.tga", {}, {.compression = 2});
        // The packets start right behind the 18-byte header, so no id or colour map may be
        // written.
        EXPECT_EQ(scratch.read("a.tga").substr(18), c.packets) << c.names << " " << c.values;
    }
}

TEST(saving, refuses_what_the_format_cannot_hold)
{
    const scratch_folder scratch;
    const struct {
        const char* type;
        // An empty picture, or one whose side of 65536 is just beyond a 16-bit field.
        img::image picture;
        const char* expected;
    } cases[] = {
        {"bmp", {}, "Cannot export an empty image"},
        {"png", {}, "Cannot export an empty image"},
        {"tif", {}, "Cannot export an empty image"},
        {"psd", {}, "Cannot export an empty image"},
        {"jpg", img::construct_image("LA", 8, 2, 2), "JPEG does not support two channel images"},
        {"sgi", img::construct_image("L", 8, 65536, 1), "The image is too large for this format"},
        {"tga", img::construct_image("L", 8, 1, 65536), "The image is too large for this format"},
    };
    for (const auto& c : cases) {
        // Puts an old file in the way, anew for each case. The name has no ending, so the type is
        // given on its own.
        const std::string path = scratch.write("old", "old");
        try {
            img::save_image(c.picture, path, c.type);
            ADD_FAILURE() << c.type;
        } catch (const io::exception& e) {
            EXPECT_STREQ(e.message(), c.expected) << c.type;
        }
        // The refusal has to come before the old file is touched.
        EXPECT_EQ(scratch.read("old"), "old");
    }
}

} // namespace
