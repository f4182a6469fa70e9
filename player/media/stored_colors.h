#pragma once

#include "player/base/geometry.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

// Colour settings as img::transfer stores them, from what users see: whole numbers, of which some hold
// hundredths or thousandths.

template <int scale>
std::int32_t stored_times(double shown)
{
    return math::nearest(shown * scale);
}

inline std::int32_t stored_gamma(double shown)
{
    return shown < 0.01 ? 10000 : std::max(math::nearest(100 / shown), 1);
}

inline std::int32_t stored_saturation(double shown)
{
    return std::max(math::nearest(std::round(shown) + 100), 0);
}

// The nearest whole degree within -180 to 180.
inline std::int32_t normalize_hue(double angle)
{
    const std::int32_t a = math::nearest(angle);
    if (a > 180) return (a - 181) % 360 - 179;
    if (a < -180) return 179 - static_cast<std::int32_t>((-std::int64_t{a} - 181) % 360);
    return a;
}
