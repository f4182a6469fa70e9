#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>

namespace img {

// The nearest half, ties to even; beyond 65520 infinity. (The image model's tables truncate instead.)
inline std::uint16_t nearest_half(float value)
{
    const std::uint32_t bits = std::bit_cast<std::uint32_t>(value);
    const std::uint32_t size = bits & 0x7fffffff;
    const std::uint32_t sign = bits >> 16 & 0x8000;
    // All cases are computed and one is chosen, so that the compiler can do several values at once.
    const std::uint32_t normal = (size - 0x38000000 + 0xfff + (size >> 13 & 1)) >> 13;
    const std::uint32_t tiny =
        std::bit_cast<std::uint32_t>(std::bit_cast<float>(size < 0x38800000 ? size : 0) + 0.5f) - 0x3f000000;
    const std::uint32_t payload = size >> 13 & 0x3ff;
    const std::uint32_t nan = 0x7c00 | payload | (payload == 0 ? 1 : 0);
    std::uint32_t half = size < 0x38800000 ? tiny : normal;
    half = size >= 0x47800000 ? 0x7c00 : half;
    half = size > 0x7f800000 ? nan : half;
    return static_cast<std::uint16_t>(sign | half);
}

inline void float_row_to_half(const float* from, std::uint16_t* to, std::size_t count)
{
    for (std::size_t i = 0; i < count; i++)
        to[i] = nearest_half(from[i]);
}

} // namespace img
