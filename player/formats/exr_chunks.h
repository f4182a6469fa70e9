#pragma once

#include "player/formats/exr_file.h"

#include <span>
#include <string>

namespace img {

// A channel of the file, and the planes of the picture that show it (the last one included).
struct exr_shown_channel {
    std::string name;
    std::size_t first_plane = 0;
    std::size_t last_plane = 0;
};

// Reads scan lines and tiles that are stored plainly or with ZIP, as most renderers write them, into planes
// of halves: on all threads and in half the time that the library takes or, for tiles, a quarter. False when
// the part is of another kind or damaged; the library's own reader then has the last word.
bool exr_read_chunks(const exr_file& in, int part, const exr_windows& windows,
                     std::span<const exr_shown_channel> shown, image& out);

} // namespace img
