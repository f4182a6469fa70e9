#include "player/base/exceptions.h"
#include "player/formats/format.h"
#include "player/formats/image_file.h"
#include "tests/scratch_folder.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

img::image load(const std::string& path)
{
    img::image picture;
    img::load_image(picture, path);
    return picture;
}

std::string load_error(const std::string& path)
{
    try {
        load(path);
    } catch (const io::exception& error) {
        return error.message();
    }
    return "no error";
}

std::vector<int> values(const img::byte_plane& plane)
{
    return {plane.begin(), plane.end()};
}

template <class... Numbers>
std::string big(Numbers... numbers)
{
    img::file_bytes bytes;
    (bytes.big<Numbers>(numbers), ...);
    return {bytes.begin(), bytes.end()};
}

std::string chunk(const std::string& tag, const std::string& data)
{
    return tag + big(static_cast<std::uint32_t>(data.size())) + data +
           std::string((4 - data.size() % 4) % 4, '\0');
}

using u16 = std::uint16_t;
using u32 = std::uint32_t;

std::string tile(const char* tag, int left, int bottom, int right, int top, const std::string& data)
{
    return chunk(tag, big(u16(left), u16(bottom), u16(right), u16(top)) + data);
}

// A render of 2 x 2 pixels. Flags: 1 colour, 2 alpha, 4 depth.
std::string render(u32 flags, const std::string& tiles, const std::string& more = "", u32 compression = 1)
{
    const std::string header = big(u32(2), u32(2), u16(1), u16(1), flags, u16(0), u16(1), compression);
    return chunk("FOR4", "CIMG" + chunk("TBHD", header) + more + chunk("FOR4", "TBMP" + tiles));
}

TEST(iff, depth_becomes_a_plane)
{
    const scratch_folder scratch;
    const std::string samples = big(-1.0f, -1.0f / 512, 0.0f, -0.001f); // bottom row first
    const std::string depth = tile("ZBUF", 0, 0, 1, 1, samples);
    const img::image picture = load(scratch.write("x.iff", render(4, depth)));
    EXPECT_EQ(std::string(picture.names.data(), 5), std::string("BGR\0Z", 5));
    EXPECT_THAT(values(picture.planes[4]), ElementsAre(0, 6, 255, 128));
    EXPECT_THAT(values(picture.planes[0]), ElementsAre(0, 0, 0, 0));

    // Coded samples lie in four planes, the highest bytes first: here four times -1 / 512.
    const std::string coded = tile("ZBUF", 0, 0, 1, 1, std::string("\x83\xbb\x83\0\x83\0\x83\0", 8));
    EXPECT_THAT(values(load(scratch.write("y.iff", render(4, coded))).planes[4]),
                ElementsAre(128, 128, 128, 128));

    const std::string near_is_far = chunk("CLPZ", big(5.0f, 5.0f));
    EXPECT_THAT(values(load(scratch.write("z.iff", render(4, depth, near_is_far))).planes[4]),
                ElementsAre(0, 0, 0, 0));
    // A depth tile in a file that doesn't announce depth has no place to go.
    EXPECT_EQ(load(scratch.write("n.iff", render(1, depth))).names[4], 0);
}

TEST(iff, pixels_outside_all_tiles_are_black)
{
    const scratch_folder scratch;
    const std::string path = scratch.write("x.iff", render(3, tile("RGBA", 1, 1, 1, 1, "abgr")));
    img::image picture = img::construct_image("BGRA", 8, 2, 2);
    img::fill_image(picture, 9, 9, 9, 9);
    img::load_image(picture, path);
    EXPECT_THAT(values(picture.planes[0]), ElementsAre(0, 'b', 0, 0));
    EXPECT_THAT(values(picture.planes[3]), ElementsAre(0, 'a', 0, 0));
}

TEST(iff, last_padding_may_be_missing)
{
    const scratch_folder scratch;
    std::string file = render(1, tile("RGBA", 0, 0, 1, 0, std::string("bgrbgr\0\0", 8)));
    file.resize(file.size() - 2);
    EXPECT_THAT(values(load(scratch.write("x.iff", file)).planes[2]), ElementsAre(0, 0, 'r', 'r'));
}

TEST(iff, runs_end_with_their_tile)
{
    const scratch_folder scratch;
    // Blue overruns its four pixels, green stops after one, red is missing.
    const std::string path =
        scratch.write("x.iff", render(1, tile("RGBA", 0, 0, 1, 1, std::string("\xff\x07\0\x08", 4))));
    const img::image picture = load(path);
    EXPECT_THAT(values(picture.planes[0]), ElementsAre(7, 7, 7, 7));
    EXPECT_THAT(values(picture.planes[1]), ElementsAre(0, 0, 8, 0));
    EXPECT_THAT(values(picture.planes[2]), ElementsAre(0, 0, 0, 0));
}

TEST(iff, refuses_with_the_reason)
{
    const auto bits = [](int planes, int masking, int compression) {
        return chunk("FORM", "ILBM" +
                                 chunk("BMHD", big(u16(1), u16(1), u32(0)) + char(planes) + char(masking) +
                                                   char(compression) + '\0') +
                                 chunk("BODY", ""));
    };
    // A length that leads back to where it stands when it is added in 32 bits.
    const std::string loop = "FOR4" + big(u32(100)) + "CIMGJUNK" + big(u32(0xfffffff8));
    const struct {
        std::string file;
        const char* message;
    } rows[] = {
        {render(2, ""), "Alpha-only images are not supported"},
        {render(1, "", "", 2), "Unsupported compression"},
        {render(1, tile("RGBA", 0, 0, 2, 1, "")), "Invalid tile data"},
        {render(1, tile("RGBA", 1, 0, 0, 1, "")), "Invalid tile data"},
        {bits(12, 0, 0), "Unsupported number of planes"},
        {bits(8, 1, 0), "Unsupported mask type"},
        {bits(8, 0, 2), "Unsupported compression"},
        {bits(8, 0, 0), "Unexpected end of file"},
        {chunk("FORM", "AIFF"), "Invalid signature"},
        {"RIFF", "Unexpected end of file"},
        {loop, "Unexpected end of file"},
    };
    const scratch_folder scratch;
    for (const auto& row : rows)
        EXPECT_EQ(load_error(scratch.write("x.iff", row.file)), row.message);
}

} // namespace
