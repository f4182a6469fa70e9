#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace img {

// Adds one row as Targa run-length packets. Pixels have 1, 3 or 4 bytes.
void tga_encode_row(std::span<const std::uint8_t> row, std::size_t pixel_bytes,
                    std::vector<unsigned char>& to);

} // namespace img
