#include "player/views/scaled_columns.h"

#include "player/image/wide_loops.h"

#include <algorithm>

namespace views {

namespace {

constexpr std::int64_t one = 1 << 16; // positions between source values are 16.16 fixed point
constexpr std::int64_t quarters = 0xc000;

} // namespace

std::int64_t scaled_row(std::int64_t row, ratio stretch, int height, bool mirrored)
{
    const std::int64_t source = std::min<std::int64_t>(row * stretch.d / stretch.n, height - 1);
    return mirrored ? height - 1 - source : source;
}

scaled_columns::scaled_columns(int source_width, ratio stretch, std::int64_t first, std::size_t count,
                               bool mirrored)
    : first_(first), columns_(count), shares_(count)
{
    const std::int64_t last = source_width - 1;
    const std::int64_t step = (one * stretch.d + stretch.n / 2) / stretch.n;
    const bool whole = stretch.n % stretch.d == 0;
    // The rounding of the step adds up to half a source pixel in 65536 columns.
    const bool wide = stretch.of(source_width) > one / 4;
    bool mixes = false;
    for (std::size_t i = 0; i < count; ++i) {
        const std::int64_t column = first + static_cast<std::int64_t>(i);
        const std::int64_t exact = column * stretch.d;
        const std::int64_t at = whole  ? column / (stretch.n / stretch.d) * one
                                : wide ? exact / stretch.n * one + exact % stretch.n * one / stretch.n
                                       : column * step;
        const std::int64_t near = std::min(at / one, last);
        const std::int64_t share = near < last ? at & quarters : 0;
        const std::int64_t far = near + (share != 0);
        columns_[i] = {static_cast<std::int32_t>(mirrored ? last - near : near),
                       static_cast<std::int32_t>(mirrored ? last - far : far)};
        shares_[i] = static_cast<float>(share) / one;
        mixes |= share != 0;
    }
    if (!mixes) shares_.clear();
}

void scaled_columns::apply(const float* source, std::size_t skip, std::size_t count, float* to) const
{
    const mixture* const columns = columns_.data() + skip;
    if (shares_.empty()) {
        for (std::size_t i = 0; i < count; ++i)
            to[i] = source[columns[i].near];
        return;
    }
    const float* const shares = shares_.data() + skip;
    for (std::size_t i = 0; i < count; ++i) {
        const float near = source[columns[i].near];
        const float mixed = near * (1 - shares[i]) + source[columns[i].far] * shares[i];
        to[i] = shares[i] == 0 ? near : mixed; // infinity times 0 isn't 0
    }
}

} // namespace views
