#pragma once

#include "player/image/image.h"

#include <cstdint>

struct AVFrame;

// How a camera was held. Rows become columns before anything is flipped.
struct picture_turn {
    bool transposes = false;
    bool flips_x = false;
    bool flips_y = false;
};
picture_turn turn_of(const std::int32_t* matrix); // a file's display matrix, or null

// A decoded picture, turned, in 8-bit blue, green and red, by its own size, format and colours. Pictures that
// don't tell of their colours have those of standard definition. False when the format can't be converted.
bool convert_movie_picture(const AVFrame& picture, const picture_turn& turn, img::image& out);
