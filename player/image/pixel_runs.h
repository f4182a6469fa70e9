#pragma once

#include "player/base/parallel.h"

#include <cstddef>

namespace img {

// Calls body(first pixel, number of pixels) for runs of whole rows that together cover a plane, on all
// threads when there are enough pixels.
template <class Body>
void parallel_pixels(int width, int height, Body&& body)
{
    const std::size_t row = static_cast<std::size_t>(width);
    parallel_ranges(height, std::int64_t{width} * height, [&](int begin, int end) {
        body(static_cast<std::size_t>(begin) * row, static_cast<std::size_t>(end - begin) * row);
    });
}

} // namespace img
