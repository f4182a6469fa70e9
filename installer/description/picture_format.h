#pragma once

#include <string_view>

// The pictures that pages can show. A raw one is width and height, then each pixel as 0xAARRGGBB, all of them
// little-endian words.
enum class PictureFormat { unknown, png, jpeg, raw };

constexpr int maxPictureSide = 6400;

PictureFormat pictureFormatOf(std::string_view file);
