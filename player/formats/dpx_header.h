#pragma once

#include "player/formats/image_file.h"

#include <cstdint>

namespace img {

// How the pixels of a DPX or Cineon file are stored. The four first bytes tell the kind and the byte order.
struct dpx_layout {
    bool big_endian = false;
    int width = 0;
    int height = 0;
    int bits = 10; // 8, 10, 12 or 16 for each value
    bool alpha = false;
    bool filled = true; // values of 10 and 12 bits don't share words across their borders
    bool bottom_up = false;
    std::int64_t offset = 0;       // of the first row
    std::int64_t line_padding = 0; // after each row

    // Words as images hold them, needing no work at all.
    bool packed_words() const { return bits == 10 && !alpha; }
};

// Checks the header, then gives the image its size, its attributes and the planes that the pixels will fill:
// 8-bit colour, or one plane of packed 10-bit codes in the file's byte order.
dpx_layout read_dpx_layout(input_file& file, image& out);

} // namespace img
