#include "installer/window/pictures.h"

#include "installer/description/picture_format.h"

#include <cmath>
#include <cstdlib>
#include <span>

namespace {

std::uint32_t readWord(std::span<const unsigned char> bytes)
{
    return bytes[0] | bytes[1] << 8 | bytes[2] << 16 | static_cast<std::uint32_t>(bytes[3]) << 24;
}

void readRaw(std::span<const unsigned char> bytes, wxImageBuffer& buffer)
{
    const std::uint32_t width = readWord(bytes), height = readWord(bytes.subspan(4));
    buffer.setSize(static_cast<int>(width), static_cast<int>(height));
    if (!buffer.allocate(true)) return;
    bytes = bytes.subspan(8);
    for (int y = 0; y < static_cast<int>(height); ++y)
        for (int x = 0; x < static_cast<int>(width); ++x, bytes = bytes.subspan(4))
            buffer.setPixel(x, y, readWord(bytes));
}

} // namespace

wxImage imageFromMemory(const void* data, std::size_t size)
{
    if (!data || !size) return {};
    wxImageBuffer buffer;
    TUtils::ErrorCode error;
    switch (pictureFormatOf({static_cast<const char*>(data), size})) {
    case PictureFormat::png:
        error = ImageLoader::LoadPNGArray(data, size, buffer);
        break;
    case PictureFormat::jpeg:
        error = ImageLoader::LoadJPGArray(data, size, buffer);
        break;
    case PictureFormat::raw:
        readRaw({static_cast<const unsigned char*>(data), size}, buffer);
        break;
    case PictureFormat::unknown:
        break;
    }
    return error ? wxImage() : buffer.toImage();
}

void wxImageBuffer::setSize(int width, int height)
{
    release();
    width_ = width;
    height_ = height;
}

bool wxImageBuffer::allocate(bool withAlpha)
{
    release();
    if (width_ <= 0 || height_ <= 0) return false;
    const std::size_t pixels = std::size_t(width_) * static_cast<std::size_t>(height_);
    if (pixels > std::size_t(maxPictureSide) * maxPictureSide) return false;
    rgb_ = static_cast<unsigned char*>(std::malloc(pixels * 3));
    if (withAlpha) alpha_ = static_cast<unsigned char*>(std::malloc(pixels));
    if (rgb_ && (alpha_ || !withAlpha)) return true;
    release();
    return false;
}

void wxImageBuffer::release()
{
    std::free(rgb_);
    std::free(alpha_);
    rgb_ = alpha_ = nullptr;
}

void wxImageBuffer::setPixel(int x, int y, std::uint32_t argb)
{
    const std::size_t at =
        static_cast<std::size_t>(y) * static_cast<std::size_t>(width_) + static_cast<std::size_t>(x);
    rgb_[at * 3] = static_cast<unsigned char>(argb >> 16);
    rgb_[at * 3 + 1] = static_cast<unsigned char>(argb >> 8);
    rgb_[at * 3 + 2] = static_cast<unsigned char>(argb);
    if (alpha_) alpha_[at] = static_cast<unsigned char>(argb >> 24);
}

wxImage wxImageBuffer::toImage()
{
    if (!rgb_) return {};
    wxImage image(width_, height_, rgb_, alpha_);
    rgb_ = alpha_ = nullptr;
    return image;
}
