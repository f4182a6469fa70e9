#include "player/image/color.h"

#include "player/image/color_encoding.h"

namespace img {

color_fp color_fp_from_color(lib::color color)
{
    const auto linear = [](int byte) { return static_cast<float>(srgb_to_linear(byte / 255.0)); };
    return {static_cast<float>(color.alpha / 255.0), linear(color.red), linear(color.green),
            linear(color.blue)};
}

} // namespace img
