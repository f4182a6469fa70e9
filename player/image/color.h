#pragma once

#include <cmath>
#include <cstdint>

namespace lib {

// A colour as people pick it: sRGB-encoded bytes, alpha 255 is opaque.
struct color {
    std::uint8_t alpha = 255;
    std::uint8_t red = 0;
    std::uint8_t green = 0;
    std::uint8_t blue = 0;
    friend bool operator==(const color&, const color&) = default;
};

// `a` at t = 0, `b` at t = 1. Works on the encoded bytes, as gradients of the interface do.
inline color mix_colors(color a, color b, double t)
{
    const auto mix = [t](std::uint8_t x, std::uint8_t y) {
        return static_cast<std::uint8_t>(std::lround(x * (1 - t) + y * t));
    };
    return {mix(a.alpha, b.alpha), mix(a.red, b.red), mix(a.green, b.green), mix(a.blue, b.blue)};
}

} // namespace lib

namespace img {

// A colour in linear light; alpha 0 to 1.
struct color_fp {
    float alpha = 1;
    float red = 0;
    float green = 0;
    float blue = 0;
    friend bool operator==(const color_fp&, const color_fp&) = default;
};

color_fp color_fp_from_color(lib::color color);

} // namespace img
