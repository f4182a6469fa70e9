#pragma once

#include "player/formats/image_file.h"

#include <tiffio.h>

#include <functional>

namespace img {

// Takes one sample of `count` pixels of row y, from column x on. Called on any thread.
using take_tiff_samples =
    std::function<void(const unsigned char* values, int sample, int x, int y, int count)>;

// Reads strips or tiles that are stored plainly, with LZW or with ZIP, on all threads and in a quarter of the
// time that libtiff takes. Samples have 8, 16, 32 or 64 bits. False when the file is of another kind or
// damaged: libtiff then has the last word about every row.
bool read_tiff_samples(TIFF* tiff, const input_file& file, const take_tiff_samples& take);

// The same through libtiff, for all of its compressions. False when rows or tiles are missing or damaged:
// these aren't taken.
bool read_tiff_samples_slowly(TIFF* tiff, const take_tiff_samples& take);

} // namespace img
