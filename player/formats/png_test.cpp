/*
 * Writes made-up pictures to a scratch folder and reads them back through the public load and save
 * functions, then checks that damaged copies are refused with an exception.
 */
#include "player/formats/format.h"
#include "tests/scratch_folder.h"

#include <gtest/gtest.h>

#include <stdexcept>

namespace {

// Every value, and slopes of every kind, so that the writer uses all of the format's filters.
img::image picture(const char* names)
{
    img::image made = img::construct_image(names, 8, 256, 90);
    for (std::size_t plane = 0; plane < 4; plane++)
        for (std::size_t i = 0; i < made.planes[plane].size(); i++) {
            const std::size_t x = i % 256, y = i / 256;
            // Six slopes share the 90 rows, 15 for each. Row 20 takes the second, 20 * 3 = 60,
            // which plane 1 doubles to 120; the cast wraps larger values around.
            const std::size_t slopes[] = {x, y * 3, x + y, x / 2 + y, x * y / 8, (x * x + y) / 16};
            made.planes[plane][i] = static_cast<std::uint8_t>(slopes[y / 15] * (plane + 1));
        }
    return made;
}

TEST(png, comes_back_as_it_was)
{
    const scratch_folder scratch;
    for (const char* names : {"L", "BGR", "BGRA"}) {
        const img::image saved = picture(names);
        img::save_image(saved, scratch / "a.png");
        img::image loaded;
        img::load_image(loaded, scratch / "a.png");
        EXPECT_EQ(loaded.names, saved.names);
        EXPECT_EQ(loaded.planes, saved.planes) << names;
    }
}

TEST(png, damaged_data_is_an_error)
{
    const scratch_folder scratch;
    img::save_image(picture("BGR"), scratch / "a.png");
    std::string bytes = scratch.read("a.png");
    img::image loaded;
    // Half of the file has lost its IEND chunk, so no reader may take it for complete.
    EXPECT_THROW(img::load_image(loaded, scratch.write("short.png", bytes.substr(0, bytes.size() / 2))),
                 std::runtime_error);
    // One changed bit is enough, because the checksum of its chunk no longer fits.
    bytes[bytes.size() / 2] ^= 1;
    EXPECT_THROW(img::load_image(loaded, scratch.write("flipped.png", bytes)), std::runtime_error);
}

} // namespace
