#pragma once

#include "player/image/image.h"

#include <span>
#include <string>

namespace img {

// Loads the usual PNG files (grey or colour of 8 or 16 bits, with or without alpha, not interlaced) in half
// the time that libpng takes: the difference between a sequence that plays and one that doesn't. False for
// every other file and for damaged ones, which libpng then reads or refuses. The file's bytes are used up in
// any case.
bool load_plain_png(image& out, const std::string& path, std::span<unsigned char> file);

} // namespace img
