#include "installer/description/picture_format.h"

#include <cstdint>
#include <cstring>

PictureFormat pictureFormatOf(std::string_view file)
{
    if (file.starts_with("\x89PNG")) return PictureFormat::png;
    if (file.starts_with("\xff\xd8")) return PictureFormat::jpeg;
    std::uint32_t size[2];
    if (file.size() < sizeof size) return PictureFormat::unknown;
    std::memcpy(size, file.data(), sizeof size);
    const auto fits = [](std::uint32_t side) { return side > 0 && side < maxPictureSide; };
    const bool isWhole =
        fits(size[0]) && fits(size[1]) && file.size() >= (std::size_t(size[0]) * size[1] + 2) * 4;
    return isWhole ? PictureFormat::raw : PictureFormat::unknown;
}
