// pack_skin OUTPUT [NAME.svg NAME.png]...
//
// Packs the pictures of the interface for player/image/skin.h. Each comes as its source and as what was drawn
// of it at twice its size; the latter has the picture's name, since one source is drawn in several colours.
// The origin of the source's coordinates is the picture's anchor: what lies at 0,0 in the drawing is put on
// the point at which the program draws it.

#include "player/base/packer.h"
#include "player/base/paths.h"
#include "player/image/image_record.h"

#include <cstdio>
#include <fstream>
#include <png.h>
#include <sstream>
#include <stdexcept>

namespace {

constexpr int drawn_scale = 2;

struct view_box {
    int x = 0, y = 0, width = 0, height = 0;
};

view_box read_view_box(const std::string& path)
{
    std::ostringstream text;
    text << std::ifstream(path).rdbuf();
    const std::string source = text.str();
    const std::size_t at = source.find("viewBox=\"");
    view_box box;
    if (at == source.npos || std::sscanf(source.c_str() + at, "viewBox=\"%d %d %d %d\"", &box.x, &box.y,
                                         &box.width, &box.height) != 4)
        throw std::runtime_error("a viewBox of four whole numbers expected");
    return box;
}

std::vector<png_byte> read_png(const std::string& path, const view_box& box)
{
    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_file(&png, path.c_str())) throw std::runtime_error(png.message);
    png.format = PNG_FORMAT_BGRA;
    std::vector<png_byte> pixels(PNG_IMAGE_SIZE(png));
    if (!png_image_finish_read(&png, nullptr, pixels.data(), 0, nullptr))
        throw std::runtime_error(png.message);
    if (static_cast<int>(png.width) != box.width * drawn_scale ||
        static_cast<int>(png.height) != box.height * drawn_scale)
        throw std::runtime_error("the picture isn't twice as large as its viewBox");
    return pixels;
}

// Colours are multiplied by alpha, which is how the interface lays pictures over each other. An opaque
// picture needs no alpha.
img::image make_image(const std::vector<png_byte>& pixels, const view_box& box)
{
    bool opaque = true;
    for (std::size_t i = 3; i < pixels.size(); i += 4)
        opaque = opaque && pixels[i] == 255;

    img::image image =
        img::construct_image(opaque ? "BGR" : "BGRA", 8, box.width * drawn_scale, box.height * drawn_scale);
    for (std::size_t i = 0; i < image.pixel_count(); ++i) {
        const png_byte* pixel = &pixels[i * 4];
        for (std::size_t c = 0; c < 3; ++c)
            image.planes[c][i] = static_cast<std::uint8_t>((pixel[c] * pixel[3] + 127) / 255);
        if (!opaque) image.planes[3][i] = pixel[3];
    }
    if (!opaque) compute_row_spans(image, 3);
    image.attributes[0] = -box.x * drawn_scale;
    image.attributes[1] = -box.y * drawn_scale;
    return image;
}

void write(const std::string& path, const std::map<std::string, img::image>& images)
{
    io::file_replacement file(path);
    io::packer packer(file);
    io::binary_archive_writer archive(packer);
    archive.write_header();
    write_image_map(archive, images);
    packer.flush();
    file.commit();
}

} // namespace

int main(int argc, char** argv)
{
    if (argc < 2 || argc % 2 != 0) {
        std::fputs("usage: pack_skin OUTPUT [NAME.svg NAME.png]...\n", stderr);
        return 2;
    }
    std::string path;
    try {
        std::map<std::string, img::image> images;
        for (int i = 2; i < argc; i += 2) {
            path = argv[i];
            const view_box box = read_view_box(path);
            // The program asks for its pictures under these names, whatever they were drawn with.
            images[path_stem(argv[i + 1]) + ".tga"] = make_image(read_png(argv[i + 1], box), box);
        }
        path = argv[1];
        write(path, images);
        return 0;
    } catch (const io::exception& e) {
        std::fprintf(stderr, "%s: %s\n", path.c_str(), e.message());
    } catch (const std::exception& e) {
        std::fprintf(stderr, "%s: %s\n", path.c_str(), e.what());
    }
    return 1;
}
