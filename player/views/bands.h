#pragma once

#include "player/base/parallel.h"
#include "player/image/image_fp.h"
#include "player/views/compositor.h"

#include <algorithm>

namespace views {

// Few enough rows to stay in a processor's cache until the last step has used them.
inline constexpr int band_height = 4;

// Renders rows of a composite on all threads and calls use(band, top) for every few of them.
template <class Use>
void render_bands(const compositor& composite, int width, row_range rows, Use&& use)
{
    const int bands = (rows.count() + band_height - 1) / band_height;
    parallel_ranges(bands, std::int64_t{width} * rows.count(), [&](int begin, int end) {
        static thread_local img::image_fp band;
        for (int i = begin; i < end; ++i) {
            const int top = rows.top + i * band_height;
            composite.render_rows(top, std::min(band_height, rows.bottom - top), band);
            use(std::as_const(band), top);
        }
    });
}

} // namespace views
