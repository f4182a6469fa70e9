#pragma once

#include <cstddef>
#include <cstdint>

namespace img {

// Makes values of the differences that compressed formats store: each byte becomes the sum of all up to it,
// with `more` added for each.
void add_up_bytes(std::uint8_t* data, std::size_t size, std::uint8_t more = 0);

} // namespace img
