#include "player/views/scaled_columns.h"

#include <emmintrin.h>

#include <algorithm>

namespace views {

namespace {

constexpr std::int64_t one = 1 << 16; // positions between source values are 16.16 fixed point
constexpr std::int64_t quarters = 0xc000;

// Where the values of a stretched row lie in its source.
class column_positions
{
  public:
    column_positions(int source_width, ratio stretch)
        : stretch_(stretch), step_((one * stretch.d + stretch.n / 2) / stretch.n),
          whole_(stretch.n % stretch.d == 0), wide_(stretch.of(source_width) > one / 4)
    {
    }

    std::int64_t at(std::int64_t column) const
    {
        if (whole_) return column / (stretch_.n / stretch_.d) * one;
        if (!wide_) return column * step_;
        // The rounding of the step would add up to half a source pixel in 65536 columns.
        const std::int64_t exact = column * stretch_.d;
        return exact / stretch_.n * one + exact % stretch_.n * one / stretch_.n;
    }

  private:
    ratio stretch_;
    std::int64_t step_;
    bool whole_;
    bool wide_;
};

// Four values, each between two neighbours. Where a share is nothing or all, the other neighbour doesn't
// count, even if it is infinite.
__m128 mixed(const float* source, const std::int32_t* left, __m128 share)
{
    const auto pair = [&](int i) {
        return _mm_castsi128_ps(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(source + left[i])));
    };
    const __m128 first = _mm_movelh_ps(pair(0), pair(1)), second = _mm_movelh_ps(pair(2), pair(3));
    const __m128 lefts = _mm_shuffle_ps(first, second, _MM_SHUFFLE(2, 0, 2, 0));
    const __m128 rights = _mm_shuffle_ps(first, second, _MM_SHUFFLE(3, 1, 3, 1));
    const __m128 all = _mm_set1_ps(1);
    const __m128 mixture = _mm_add_ps(_mm_mul_ps(lefts, _mm_sub_ps(all, share)), _mm_mul_ps(rights, share));

    const auto choose = [](__m128 mask, __m128 yes, __m128 no) {
        return _mm_or_ps(_mm_and_ps(mask, yes), _mm_andnot_ps(mask, no));
    };
    const __m128 left_alone = _mm_cmpeq_ps(share, _mm_setzero_ps());
    return choose(left_alone, lefts, choose(_mm_cmpeq_ps(share, all), rights, mixture));
}

} // namespace

std::int64_t scaled_row(std::int64_t row, ratio stretch, int height, bool mirrored)
{
    const std::int64_t source = std::min<std::int64_t>(row * stretch.d / stretch.n, height - 1);
    return mirrored ? height - 1 - source : source;
}

scaled_columns::scaled_columns(int source_width, ratio stretch, std::int64_t first, std::size_t count,
                               bool mirrored)
    : first_(first), left_(count), shares_(count)
{
    const column_positions positions(source_width, stretch);
    const std::int64_t last = source_width - 1;
    bool mixes = false;
    for (std::size_t i = 0; i < count; ++i) {
        const std::int64_t at = positions.at(first + static_cast<std::int64_t>(i));
        const std::int64_t column = std::min(at / one, last);
        const std::int64_t share = column < last ? at & quarters : 0;
        mixes |= share != 0;
        left_[i] = static_cast<std::int32_t>(mirrored ? last - column : column);
        shares_[i] = static_cast<float>(share) / one;
    }
    if (!mixes) {
        shares_.clear();
        return;
    }
    for (std::size_t i = 0; i < count; ++i) {
        // The neighbour of a mirrored column is on its left, and the last column has none on its right.
        if (mirrored ? left_[i] == 0 : left_[i] < last) continue;
        --left_[i];
        shares_[i] = 1 - shares_[i];
    }
}

void scaled_columns::apply(const float* source, std::size_t skip, std::size_t count, float* to) const
{
    const std::int32_t* const left = left_.data() + skip;
    if (shares_.empty()) {
        for (std::size_t i = 0; i < count; ++i)
            to[i] = source[left[i]];
        return;
    }
    const float* const shares = shares_.data() + skip;
    std::size_t i = 0;
    for (; i + 4 <= count; i += 4)
        _mm_storeu_ps(to + i, mixed(source, left + i, _mm_loadu_ps(shares + i)));
    for (; i < count; ++i) {
        const std::int32_t four[4] = {left[i], left[i], left[i], left[i]};
        _mm_store_ss(to + i, mixed(source, four, _mm_set1_ps(shares[i])));
    }
}

} // namespace views
