#pragma once

#include "player/base/geometry.h"
#include "player/base/parallel.h"

#include <cstddef>
#include <cstdint>

namespace img {

// Which part of a picture covers which part of another one.
struct placement {
    int left = 0; // on the target
    int top = 0;
    int columns = 0;
    int rows = 0;
    int source_left = 0;
    int source_top = 0;
};

struct extent {
    int width = 0;
    int height = 0;
};

// Lays the source's origin on a position of the target and cuts off what lies outside of the target or of the
// clip rectangle, if there is one. Positions come from files and typed fields: they may be anywhere.
inline placement place(extent target, extent source, math::point2<int> origin, math::point2<int> position,
                       const math::rect<int>* clip)
{
    using rect = math::rect<std::int64_t>;
    const std::int64_t x = std::int64_t{position.x} - origin.x;
    const std::int64_t y = std::int64_t{position.y} - origin.y;
    rect window{0, 0, target.width, target.height};
    if (clip) window = intersection(window, rect{clip->left, clip->top, clip->right, clip->bottom});
    const rect part = intersection(window, rect{x, y, x + source.width, y + source.height});
    if (part.empty()) return {};
    return {static_cast<int>(part.left),     static_cast<int>(part.top),      static_cast<int>(part.width()),
            static_cast<int>(part.height()), static_cast<int>(part.left - x), static_cast<int>(part.top - y)};
}

// Calls row(source index, target index, count) for each row, on all threads when there are enough pixels.
// `pixels_at_once` is how many of them take the time of one that is composited.
template <class Row>
void for_each_row(const placement& at, int target_width, int source_width, Row&& row, int pixels_at_once = 1)
{
    const auto index = [](int width, int x, int y) {
        return static_cast<std::size_t>(y) * static_cast<std::size_t>(width) + static_cast<std::size_t>(x);
    };
    parallel_ranges(at.rows, std::int64_t{at.rows} * at.columns / pixels_at_once, [&](int begin, int end) {
        for (int y = begin; y < end; ++y)
            row(index(source_width, at.source_left, at.source_top + y),
                index(target_width, at.left, at.top + y), static_cast<std::size_t>(at.columns));
    });
}

} // namespace img
