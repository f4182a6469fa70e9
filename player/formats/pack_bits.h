#pragma once

#include <cstdint>
#include <span>

namespace img {

// Unpacks one row and takes what it used off the front of `from`. A packet that would pass the end of the row
// is cut off there; what the data doesn't hold is zero, and the result false.
bool unpack_bits(std::span<const unsigned char>& from, std::span<std::uint8_t> row);

} // namespace img
