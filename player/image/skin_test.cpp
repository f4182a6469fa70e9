/*
 * Packs small pictures into an archive in memory, loads them and looks at what the skin's
 * functions find and draw. The pictures live in a table that outlasts a test, so each test loads
 * its own file first.
 */
#include "player/image/skin.h"

#include "player/base/packer.h"
#include "player/image/image_record.h"

#include <gtest/gtest.h>

namespace {

std::vector<unsigned char> packed(const std::map<std::string, img::image>& images)
{
    io::memory_writer file;
    io::packer packer(file);
    io::binary_archive_writer archive(packer);
    archive.write_header();
    write_image_map(archive, images);
    // The bytes are complete only once the packer has been flushed.
    packer.flush();
    return file.bytes();
}

std::vector<unsigned char> skin_file()
{
    std::map<std::string, img::image> images;
    images["button.tga"] = img::construct_image("BGRA", 8, 64, 32);
    img::fill_image(images["button.tga"], 3, 3, 3, 255);
    images["button.tga"].attributes = {10, 5};
    images["line.tga"] = img::construct_image("BGR", 8, 1, 30);
    return packed(images);
}

// Lengths are cut, not rounded: at 1.5 the factor is 0.75, which makes 3 of the origin's 5 (3.75)
// and 22 of the line's 30 (22.5). Each case loads the file anew, so factors don't pile up.
TEST(skin, pictures_fit_the_scale_of_the_interface)
{
    const auto file = skin_file();
    const struct {
        double scale;
        int width, height, x, y, line_height;
    } cases[] = {{2, 64, 32, 10, 5, 30}, {1.5, 48, 24, 7, 3, 22}, {1, 32, 16, 5, 2, 15}};
    for (const auto& c : cases) {
        io::memory_reader reader(file);
        load_skin_images(reader, c.scale);
        const img::image* button = find_skin_image("button.tga");
        ASSERT_TRUE(button);
        EXPECT_EQ(button->width, c.width);
        EXPECT_EQ(button->height, c.height);
        EXPECT_EQ(button->attributes[0], c.x);
        EXPECT_EQ(button->attributes[1], c.y);
        img::byte_plane grey(static_cast<std::size_t>(c.width * c.height));
        img::fill_plane(grey, 3);
        EXPECT_EQ(button->planes[2], grey);
        // Loading computes spans only when it scales; full alpha makes one from edge to edge.
        if (c.scale != 2) {
            EXPECT_EQ(button->spans[3].at(0), (img::span{0, c.width}));
        }
        EXPECT_EQ(find_skin_image("line.tga")->width, 1);
        EXPECT_EQ(find_skin_image("line.tga")->height, c.line_height);
    }
    EXPECT_FALSE(find_skin_image("button"));
}

TEST(skin, gradients_take_the_first_column)
{
    std::map<std::string, img::image> images;
    img::image& ramp = images["ramp.tga"] = img::construct_image("BGR", 8, 2, 3);
    // With two pixels to a row, this sets only the first column, to 1, 2 and 3.
    for (int row = 0; row < 3; ++row)
        ramp.planes[0][row * 2] = static_cast<std::uint8_t>(row + 1);
    const auto file = packed(images);
    io::memory_reader reader(file);
    load_skin_images(reader, 2);

    img::image target = img::construct_image("BGR", 8, 4, 5);
    // The area is one row high, yet the ramp's three rows fill rows 1 to 3; the right edge, 3,
    // stays out.
    draw_skin_gradient(target, {1, 1, 3, 2}, "ramp.tga");
    draw_skin_gradient(target, {0, 0, 4, 5}, "missing.tga");
    const std::uint8_t expected[] = {0, 0, 0, 0, 0, 1, 1, 0, 0, 2, 2, 0, 0, 3, 3, 0, 0, 0, 0, 0};
    EXPECT_TRUE(std::equal(target.planes[0].begin(), target.planes[0].end(), expected));
}

TEST(skin, damage_is_noticed)
{
    auto file = skin_file();
    // One changed bit near the end is enough to fail the load.
    file[file.size() - 2] ^= 1;
    io::memory_reader reader(file);
    EXPECT_THROW(load_skin_images(reader, 1), io::decompression_error);
}

} // namespace
