#pragma once

#include <cstdint>
#include <string_view>

class movie_file;

// What containers tell of their own end. `format` is the library's name for them.

// The file is shorter than its beginning says, or its last part is: a copy has broken off, say. False also
// for recordings that never said how long they would get. `frame_bytes` counts where frames aren't
// compressed.
bool ends_early(const movie_file& file, std::string_view format, std::int64_t frame_bytes);

// MXF files have their index at the end. Without it the library guesses where a picture lies.
bool lacks_index(const movie_file& file, std::string_view format);
