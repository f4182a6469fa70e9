#include "player/image/color_encoding.h"

#include <cmath>

namespace img {

namespace {

// The light that film code 95 lets through; the codes above it count from there.
constexpr double black_light = 0.0107977516232771;
constexpr double light_range = 0.9892022483767229;    // 1 - black_light
constexpr double light_range_inv = 1.010915615730753; // 1 / light_range

} // namespace

double cineon_code_to_linear(int code)
{
    return cineon_code_to_linear_double(code);
}

double cineon_code_to_linear_double(double code)
{
    if (code == 95) return 0; // exactly, which the formula misses by a rounding error
    return (std::pow(10.0, (code - 685) * 0.0033333333333333335) - black_light) * light_range_inv;
}

int linear_to_cineon_code(double linear)
{
    const double light = linear * light_range + black_light;
    if (!(light > 0)) return 0;
    const double code = std::log10(light) * 300 + 685;
    if (!(code > 0)) return 0;
    return code >= 1023 ? 1023 : static_cast<int>(code);
}

double srgb_to_linear(double encoded)
{
    return encoded > 0.04045 ? std::pow((encoded + 0.055) / 1.055, 2.4) : encoded / 12.92;
}

double linear_to_srgb(double linear)
{
    return linear > 0.0031308 ? 1.055 * std::pow(linear, 0.4166666666666667) - 0.055 : 12.92 * linear;
}

void srgb_to_linear_row(const float* encoded, float* linear, std::size_t count)
{
    for (std::size_t i = 0; i < count; ++i) {
        const float v = encoded[i];
        linear[i] = v > 0.04045f ? std::pow((v + 0.055f) / 1.055f, 2.4f) : v / 12.92f;
    }
}

void linear_to_srgb_row(const float* linear, float* encoded, std::size_t count)
{
    for (std::size_t i = 0; i < count; ++i) {
        const float v = linear[i];
        encoded[i] = v > 0.0031308f ? 1.055f * std::pow(v, 0.41666667f) - 0.055f : 12.92f * v;
    }
}

std::uint16_t to_fixed_4_12(double value)
{
    const double shifted = value + 0.125;
    if (!(shifted > 0)) return 0;
    if (shifted >= 3.999755859375) return fixed_4_12_count - 1;
    return static_cast<std::uint16_t>(std::lround(shifted * 4096));
}

double from_fixed_4_12(int value)
{
    return value * 0x1p-12 - 0.125;
}

std::uint8_t normalized_float_to_byte(float value)
{
    const float sum = 1 + value; // single precision decides where a step ends
    if (!(sum > 1)) return 0;
    if (sum >= 2) return 255;
    return static_cast<std::uint8_t>((sum - 1) * 256);
}

} // namespace img
