/*
 * Holds the interface's pictures in one table shared by loading, look-up and drawing. Loading
 * unpacks an archive into it and then scales each picture in place. Look-ups hand out pointers
 * into the table, so a later load can change or end what they point to.
 */
#include "player/image/skin.h"

#include "player/base/packer.h"
#include "player/image/compositing.h"
#include "player/image/image_record.h"
#include "player/image/resize.h"

#include <algorithm>

namespace {

constexpr double stored_scale = 2;

std::map<std::string, img::image>& images()
{
    static std::map<std::string, img::image> table;
    return table;
}

void scale_image(img::image& image, double scale)
{
    const auto scaled = [scale](std::int32_t length) { return static_cast<std::int32_t>(length * scale); };
    // Lines of one pixel stay visible.
    const auto scaled_side = [&](std::int32_t side) { return std::max(scaled(side), std::min(side, 1)); };
    // A width of 1 at 0.75 truncates to 0 and is raised to 1; an empty side stays 0.
    resize_image(image, scaled_side(image.width), scaled_side(image.height));
    image.attributes[0] = scaled(image.attributes[0]);
    image.attributes[1] = scaled(image.attributes[1]);
    // Resizing drops the spans, so they can only be computed after it, for the new size.
    if (image.names[3]) compute_row_spans(image, 3);
}

} // namespace

void load_skin_images(io::binary_reader& file, double interface_scale)
{
    io::unpacker unpacker(file);
    io::binary_archive_reader archive(unpacker);
    archive.read_header();
    read_image_map(archive, images());
    unpacker.check_end();

    const double scale = interface_scale / stored_scale;
    // At interface scale 2 the pictures stay as read, and no spans are computed.
    if (scale == 1) return;
    for (auto& [name, image] : images())
        scale_image(image, scale);
}

const img::image* find_skin_image(std::string_view name)
{
    const auto found = images().find(std::string(name));
    return found == images().end() ? nullptr : &found->second;
}

void draw_skin_gradient(img::image& target, const math::rect<int>& area, std::string_view name)
{
    const img::image* picture = find_skin_image(name);
    // Without a first column there would be nothing to read in the planes.
    if (!picture || picture->width == 0 || !picture->has_color()) return;
    for (int row = 0; row < picture->height; ++row) {
        const auto value = [&](int plane) {
            return picture->planes[plane][static_cast<std::size_t>(row) * picture->width];
        };
        const std::uint8_t alpha = picture->has_alpha() ? value(3) : 255;
        img::fill_rect(target, {area.left, area.top + row, area.right, area.top + row + 1},
                       {alpha, value(2), value(1), value(0)});
    }
}
