#pragma once

#include "player/image/image.h"

struct AVFrame;

// A decoded picture in 8-bit blue, green and red, by its own size, format and colours. Pictures that don't
// tell of their colours have those of standard definition. False when the format can't be converted.
bool convert_movie_picture(const AVFrame& picture, img::image& out);
