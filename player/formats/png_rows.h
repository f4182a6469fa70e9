#pragma once

#include "player/image/image.h"

#include <cstdint>
#include <string>

// Rows of PNG files as planes, for both of their readers.
namespace img {

// `channels` are 1 to 4: grey, grey and alpha, colour, colour and alpha. Throws when the size is no good.
void begin_png(image& out, const std::string& path, int channels, std::int64_t width, std::int64_t height,
               std::int64_t file_bytes);
void split_png_row(const std::uint8_t* row, image& out, int channels, int y);

} // namespace img
