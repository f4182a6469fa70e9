/*
 * Prepares an image for the rows of a PNG file and spreads them over its planes. begin_png must
 * come first, because split_png_row writes into the planes without checking their size or the row
 * number.
 */
#include "player/formats/png_rows.h"

#include "player/formats/image_file.h"
#include "player/image/packed_rows.h"

namespace img {

void begin_png(image& out, const std::string& path, int channels, std::int64_t width, std::int64_t height,
               std::int64_t file_bytes)
{
    // Grey with alpha becomes BGRA, since there is no layout of two planes here; split_png_row
    // then repeats the grey.
    static constexpr const char* layouts[] = {"L", "BGRA", "BGR", "BGRA"};
    if (channels < 1 || channels > 4) throw io::invalid_format(path, "Unsupported number of channels");
    // Eight pixels to a byte, and packed data that stands for a thousand times its length.
    check_picture_size(path, width, height, 4, file_bytes, 8 * 1032);
    begin_picture(out, path, layouts[channels - 1], 8, static_cast<int>(width), static_cast<int>(height));
}

void split_png_row(const std::uint8_t* row, image& out, int channels, int y)
{
    const std::size_t width = static_cast<std::size_t>(out.width);
    const std::size_t at = width * static_cast<std::size_t>(y);
    std::uint8_t* blue = out.planes[0].data() + at;
    // Grey has to leave before the other planes are touched, as the layout "L" names just one.
    if (channels == 1) {
        std::memcpy(blue, row, width);
        return;
    }
    std::uint8_t* green = out.planes[1].data() + at;
    std::uint8_t* red = out.planes[2].data() + at;
    // PNG stores red first, so red takes the leading place in these calls.
    if (channels == 3) {
        split_bgr24(row, red, green, blue, width);
        return;
    }
    std::uint8_t* alpha = out.planes[3].data() + at;
    if (channels == 4) {
        split_bgra32(row, red, green, blue, alpha, width);
        return;
    }
    for (std::size_t x = 0; x < width; x++) {
        blue[x] = green[x] = red[x] = row[2 * x];
        alpha[x] = row[2 * x + 1];
    }
}

} // namespace img
