#pragma once

#include "player/formats/image_file.h"

namespace img {

// A PNG file of these planes of 8 bits: one for grey, two with alpha, three or four for colours. It takes a
// third of the time that libpng needs.
file_bytes encode_png(const image& in, const std::vector<int>& planes);

} // namespace img
