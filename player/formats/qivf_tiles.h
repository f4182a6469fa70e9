#pragma once

#include "player/formats/qivf.h"

// The tiles of a movie's frames, each a JPEG stream of its own.
namespace img {

// Some lines of a frame: every one of a rectangle, or every other.
struct qivf_tile {
    int x = 0;
    int width = 0;
    int y = 0;
    int lines = 0;
    int step = 1;
};
// For a header that was checked.
std::int64_t qivf_tile_count(const qivf_header& header);
qivf_tile qivf_tile_at(const qivf_header& header, std::int64_t number);

// These throw a std::runtime_error with the reason. The stream is added to what `out` holds.
void qivf_encode_tile(const qivf_frame& frame, const qivf_tile& tile, int quality, int entropy,
                      std::vector<unsigned char>& out);
void qivf_decode_tile(qivf_frame& frame, const qivf_tile& tile, std::span<const unsigned char> stream);

// The same without exceptions: false when it failed, and `out` is empty.
bool qivf_encode_tile_checked(const qivf_frame& frame, const qivf_tile& tile, int quality, int entropy,
                              std::vector<unsigned char>& out);
bool qivf_decode_tile_checked(qivf_frame& frame, const qivf_tile& tile,
                              std::span<const unsigned char> stream);

} // namespace img
