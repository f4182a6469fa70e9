/*
 * Checks the loading of TIFF files that command line tools make in a workshop folder. Pictures are
 * loaded with load_image and packed into one number for each pixel, so that a plain comparison of
 * vectors shows any difference. What they should be comes from libtiff's own RGBA reader, from the
 * same picture stored in another way, or from a tool that has turned it. Damaged and shortened
 * files are tried as well.
 */
#include "player/formats/samples/samples.h"

#include "player/base/exceptions.h"
#include "player/formats/format.h"

#include <tiffio.h>

namespace {

// The interface of libtiff that knows every kind of file.
std::vector<std::uint32_t> pixels_by_libtiff(const std::string& path, const img::image& picture)
{
    // The picture must be loaded before, as its size decides how many pixels libtiff is asked for.
    std::vector<std::uint32_t> pixels(picture.pixel_count());
    // Holds for the whole process and isn't set back, so libtiff's error messages stay silent in
    // later tests too.
    TIFFSetErrorHandler(nullptr);
    TIFF* const file = TIFFOpen(path.c_str(), "r");
    EXPECT_TRUE(file) << path;
    if (!file) return {};
    // Without the orientation, libtiff would put the bottom row first. The last argument tells it
    // to go on after errors.
    TIFFReadRGBAImageOriented(file, static_cast<std::uint32_t>(picture.width),
                              static_cast<std::uint32_t>(picture.height), pixels.data(), ORIENTATION_TOPLEFT,
                              0);
    TIFFClose(file);
    return pixels;
}

std::vector<std::uint32_t> pixels_by_us(const img::image& picture)
{
    std::vector<std::uint32_t> pixels;
    // Follows libtiff's packing, with red in the lowest byte: red 11, green 22, blue 33 and alpha
    // FF give FF332211 in hex. Alpha is made unsigned before the shift, since 255 << 24 doesn't
    // fit an int.
    for (std::size_t i = 0; i < picture.pixel_count(); i++)
        pixels.push_back(picture.planes[2][i] | picture.planes[1][i] << 8 | picture.planes[0][i] << 16 |
                         std::uint32_t{picture.planes[3][i]} << 24);
    return pixels;
}

// Large enough for codes of every length, and for strips and tiles side by side. Of a damaged file shows what
// there is.
TEST(tiff_files, have_the_pixels_that_libtiff_finds)
{
    const samples::workshop shop;
    // The sides are no multiples of 64, so the tiled file has partly filled tiles at the edges: 45
    // columns and 11 rows are left over. The second picture adds an alpha that changes from row to
    // row.
    ASSERT_TRUE(
        shop.run("convert -seed 5 -size 301x203 plasma: -attenuate 0.2 +noise gaussian -depth 16 a.png && "
                 "convert a.png \\( -size 301x203 gradient: \\) -compose CopyOpacity -composite b.png"));
    // Together these cover LZW, ZIP and plain data, 8 and 16 bits, big-endian values, alpha, greys
    // in both polarities, a picture in a single strip, tiles and separate planes.
    for (const std::string make :
         {"convert a.png -depth 8 -compress lzw", "convert b.png -depth 8 -compress lzw",
          "convert b.png -depth 16 -endian MSB -compress zip", "convert a.png -depth 8 -compress none",
          "convert a.png -colorspace gray -depth 8 -define tiff:rows-per-strip=203 -compress lzw",
          "convert a.png -colorspace gray -depth 8 -define quantum:polarity=min-is-white -compress none",
          "oiiotool b.png -d uint8 --compression lzw --tile 64 64 -o",
          "oiiotool a.png -d uint16 --compression zip --planarconfig separate -o"}) {
        SCOPED_TRACE(make);
        ASSERT_TRUE(shop.run(make + " a.tif"));
        std::string bytes = shop.folder().read("a.tif");
        img::image picture;
        img::load_image(picture, shop / "a.tif");
        std::vector<std::uint32_t> pixels = pixels_by_us(picture);
        EXPECT_EQ(pixels, pixels_by_libtiff(shop / "a.tif", picture));
        EXPECT_EQ(picture.fault, "");

        // Overwrites without changing the length, so everything behind the damage stays at its
        // offset.
        std::fill_n(bytes.begin() + std::ssize(bytes) / 2, 100, '\xff');
        img::load_image(picture, shop.folder().write("b.tif", bytes));
        std::vector<std::uint32_t> remains = pixels_by_us(picture);
        // A quarter of the 61,103 pixels ends in row 50, which is still within the first row of
        // tiles of 64. With separate planes, the middle of the file lies in the second of three,
        // so the upper rows of that one come before it.
        const std::size_t sound = picture.pixel_count() / 4;
        pixels.resize(sound);
        remains.resize(sound);
        EXPECT_EQ(remains, pixels);
        if (make.find("lzw") != make.npos) { // others may have just other pixels
            EXPECT_NE(picture.fault, "");
        }
    }
}

// Unlike damage within the data, which leaves a picture with a fault, a file that ends too early
// has to throw.
TEST(tiff_files, that_are_half_written_say_so)
{
    const samples::workshop shop;
    ASSERT_TRUE(shop.run("convert -size 64x64 plasma: a.tif"));
    // For a shorter file substr would return all of it and nothing would be missing, so the
    // picture has to stay large enough for this cut.
    const std::string half = shop.folder().read("a.tif").substr(0, 2000);
    img::image picture;
    EXPECT_THROW(img::load_image(picture, shop.folder().write("a.tif", half)), io::eof_error);
}

// libtiff's interface garbles the edges of some and leaves out the alpha of others.
TEST(tiff_files, of_greys_look_like_those_of_colours)
{
    const samples::workshop shop;
    // The alpha is the gradient turned upside down, so mixing up grey and alpha would show. In
    // tiles of 32, the size leaves 5 columns and 3 rows for the last ones.
    ASSERT_TRUE(shop.run("convert -size 101x35 gradient: \\( +clone -rotate 180 \\) -alpha off "
                         "-compose CopyOpacity -composite -depth 16 a.png"));
    for (const std::string alpha : {"off", "on"})
        for (const std::string depth : {"uint8", "uint16"})
            for (const std::string tiles : {"", " --tile 32 32"}) {
                SCOPED_TRACE(alpha + depth + tiles);
                const std::string write = " -d " + depth + tiles + " -o ";
                // PNG's colour types 2 and 6 force RGB without and with alpha. This keeps the
                // second file from being written as grey, though both hold the same picture.
                ASSERT_TRUE(shop.run(
                    "convert a.png -alpha " + alpha + " b.png && oiiotool b.png" + write +
                    "grey.tif && convert b.png -define png:color-type=" + (alpha == "on" ? "6" : "2") +
                    " c.png && oiiotool c.png" + write + "colour.tif"));
                img::image grey, colour;
                img::load_image(grey, shop / "grey.tif");
                img::load_image(colour, shop / "colour.tif");
                EXPECT_EQ(pixels_by_us(grey), pixels_by_us(colour));
            }
}

// Covers the four orientations that exchange width and height. The sides differ, so a picture that
// was left lying fails by its size alone.
TEST(tiff_files, that_lie_on_their_side_stand_up)
{
    const samples::workshop shop;
    ASSERT_TRUE(shop.run("convert -size 7x4 plasma:red-blue -depth 8 a.tif"));
    for (const std::string orientation : {"left-top", "right-top", "right-bottom", "left-bottom"}) {
        SCOPED_TRACE(orientation);
        // The first command only sets the tag and leaves the pixels as they are. The second turns
        // the pixels themselves, which gives the picture to compare with.
        ASSERT_TRUE(
            shop.run("convert a.tif -orient " + orientation + " b.tif && convert b.tif -auto-orient c.tif"));
        img::image lying, standing;
        img::load_image(lying, shop / "b.tif");
        img::load_image(standing, shop / "c.tif");
        EXPECT_EQ(std::pair(lying.width, lying.height), std::pair(4, 7));
        EXPECT_EQ(pixels_by_us(lying), pixels_by_us(standing));
    }
}

} // namespace
