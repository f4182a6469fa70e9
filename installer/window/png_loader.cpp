#include "installer/window/pictures.h"

#include <png.h>

#include <cstring>
#include <new>
#include <span>
#include <stdexcept>
#include <vector>

using TUtils::ErrorCode;

namespace {

constexpr char here[] = "ImageLoader::LoadPNGArray";
enum { formatError = 3, memoryError, unsupportedError, internalError }; // the utility library's result codes

// Its errors are exceptions: a longjmp would leave our objects behind.
struct Reader {
    png_structp png = png_create_read_struct(
        PNG_LIBPNG_VER_STRING, nullptr,
        [](png_structp, png_const_charp text) { throw std::runtime_error(text); },
        [](png_structp, png_const_charp) {});
    png_infop info = png ? png_create_info_struct(png) : nullptr;

    Reader() = default;
    ~Reader() { png_destroy_read_struct(&png, &info, nullptr); }
    Reader(const Reader&) = delete;
    Reader& operator=(const Reader&) = delete;
};

void readBytes(png_structp png, png_bytep to, std::size_t count)
{
    auto& bytes = *static_cast<std::span<const unsigned char>*>(png_get_io_ptr(png));
    if (count > bytes.size()) png_error(png, "The picture ends early");
    std::memcpy(to, bytes.data(), count);
    bytes = bytes.subspan(count);
}

std::uint32_t argb(unsigned alpha, unsigned red, unsigned green, unsigned blue)
{
    return alpha << 24 | red << 16 | green << 8 | blue;
}

ErrorCode read(const Reader& reader, std::size_t size, wxImageBuffer& buffer)
{
    png_structp png = reader.png;
    png_infop info = reader.info;
    png_read_info(png, info);
    const std::size_t width = png_get_image_width(png, info), height = png_get_image_height(png, info);
    // Packed data stands for a thousand times its length at most.
    if (png_get_rowbytes(png, info) * height / 1032 > size) return ErrorCode::make(here, formatError);
    png_set_packing(png);
    png_set_expand(png);
    png_set_strip_16(png);
    png_set_gray_to_rgb(png);
    png_set_interlace_handling(png);
    png_read_update_info(png, info);

    const unsigned channels = png_get_channels(png, info);
    if (channels != 3 && channels != 4) return ErrorCode::make(here, unsupportedError);
    buffer.setSize(static_cast<int>(width), static_cast<int>(height));
    if (!buffer.allocate(channels == 4)) return ErrorCode::make(here, memoryError);

    const std::size_t rowBytes = png_get_rowbytes(png, info);
    std::vector<unsigned char> pixels(rowBytes * height);
    std::vector<png_bytep> rows(height);
    for (std::size_t y = 0; y < height; ++y)
        rows[y] = &pixels[y * rowBytes];
    png_read_image(png, rows.data());
    png_read_end(png, nullptr);
    for (int y = 0; y < static_cast<int>(height); ++y) {
        const unsigned char* pixel = rows[static_cast<std::size_t>(y)];
        for (int x = 0; x < static_cast<int>(width); ++x, pixel += channels)
            buffer.setPixel(x, y, argb(channels == 4 ? pixel[3] : 255, pixel[0], pixel[1], pixel[2]));
    }
    return {};
}

} // namespace

ErrorCode ImageLoader::LoadPNGArray(const void* data, std::size_t size, wxImageBuffer& buffer)
try {
    if (!data || !size) return ErrorCode::make(here, memoryError, "Can't read NULL PNG data");
    std::span bytes(static_cast<const unsigned char*>(data), size);
    if (size < 8 || png_sig_cmp(bytes.data(), 0, 8)) return ErrorCode::make(here, formatError);
    const Reader reader;
    if (!reader.info) return ErrorCode::make(here, internalError);
    png_set_read_fn(reader.png, &bytes, readBytes);
    return read(reader, size, buffer);
} catch (const std::bad_alloc&) {
    return ErrorCode::make(here, memoryError);
} catch (const std::runtime_error&) {
    return ErrorCode::make(here, formatError);
}
