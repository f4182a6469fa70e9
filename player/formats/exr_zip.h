#pragma once

#include "player/formats/image_file.h"

#include <array>
#include <cstdint>
#include <span>

namespace img {

// Adds the pixels of a scan line file with ZIP compression to its header, in a third of the time that the
// library takes. `start` ends with the table of chunks, which is filled here. The planes are those of all
// channels in the order of their names, made of halves.
void exr_add_zip_pixels(file_bytes& start, int width, int height,
                        std::span<const std::uint16_t* const> channels);

} // namespace img
