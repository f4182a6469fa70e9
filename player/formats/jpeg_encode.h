#pragma once

#include "player/image/image.h"

#include <vector>

namespace img {

// The bytes of a JPEG file: 8 bits, grey or colour, without alpha. `quality` goes from 1 to 100. `compact`
// takes seven times as long and makes files 5% smaller.
std::vector<unsigned char> encode_jpeg(const image& in, int quality, bool compact);

} // namespace img
