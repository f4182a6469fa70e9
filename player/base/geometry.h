#pragma once

#include <cmath>
#include <cstdint>
#include <limits>

namespace math {

template <class T>
struct point2 {
    T x{};
    T y{};
    friend bool operator==(const point2&, const point2&) = default;
};

template <class T>
struct point3 {
    T x{};
    T y{};
    T z{};
    friend bool operator==(const point3&, const point3&) = default;
};

// Right and bottom are exclusive.
template <class T>
struct rect {
    T left{};
    T top{};
    T right{};
    T bottom{};

    T width() const { return right - left; }
    T height() const { return bottom - top; }
    bool empty() const { return !(left < right && top < bottom); }
    bool contains(const point2<T>& at) const
    {
        return at.x >= left && at.x < right && at.y >= top && at.y < bottom;
    }
    friend bool operator==(const rect&, const rect&) = default;
};

// What two rectangles have in common; maybe an empty one.
template <class T>
rect<T> intersection(const rect<T>& a, const rect<T>& b)
{
    return {a.left > b.left ? a.left : b.left, a.top > b.top ? a.top : b.top,
            a.right < b.right ? a.right : b.right, a.bottom < b.bottom ? a.bottom : b.bottom};
}

// The nearest whole number, halves away from zero. Values that don't fit come out as the nearest that does,
// and what isn't a number as 0: such values arrive from files and typed texts.
inline std::int32_t nearest(double value)
{
    if (std::isnan(value)) return 0;
    const double rounded = std::round(value);
    if (rounded <= std::numeric_limits<std::int32_t>::min()) return std::numeric_limits<std::int32_t>::min();
    if (rounded >= std::numeric_limits<std::int32_t>::max()) return std::numeric_limits<std::int32_t>::max();
    return static_cast<std::int32_t>(rounded);
}

// The same toward zero.
inline std::int32_t truncated(double value)
{
    return nearest(std::trunc(value));
}

// Sums of frames and positions are made in 64 bits.
inline std::int32_t saturated(std::int64_t value)
{
    constexpr std::int64_t least = std::numeric_limits<std::int32_t>::min();
    constexpr std::int64_t most = std::numeric_limits<std::int32_t>::max();
    return static_cast<std::int32_t>(value < least ? least : value > most ? most : value);
}

// Layers from scripts and files may lie at the end of the range.
inline std::int32_t sum(std::int32_t a, std::int32_t b)
{
    return saturated(std::int64_t{a} + b);
}

} // namespace math
