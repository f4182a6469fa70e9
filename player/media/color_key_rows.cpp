#include "player/media/color_key_rows.h"

#include "player/image/wide_loops.h"

#include <algorithm>

namespace {

struct key_values {
    std::int16_t blue, green, red, slope, tolerance;
};

// In 16 bits, so that many pixels go at once. That is enough within these bounds: 765 x 42 fits.
key_values values_of(const lib::color& key, int slope, int tolerance)
{
    return {key.blue, key.green, key.red, static_cast<std::int16_t>(std::clamp(slope, 0, 42)),
            static_cast<std::int16_t>(std::clamp(tolerance, 0, 765))};
}

inline std::int16_t difference(std::uint8_t value, std::int16_t key)
{
    return static_cast<std::int16_t>(value > key ? value - key : key - value);
}

inline std::uint8_t alpha_of(std::uint8_t blue, std::uint8_t green, std::uint8_t red, const key_values& key)
{
    const auto distance = static_cast<std::int16_t>(difference(blue, key.blue) +
                                                    difference(green, key.green) + difference(red, key.red));
    const auto rise =
        static_cast<std::int16_t>(static_cast<std::int16_t>(distance - key.tolerance) * key.slope);
    return static_cast<std::uint8_t>(std::clamp<std::int16_t>(static_cast<std::int16_t>(rise >> 1), 0, 255));
}

} // namespace

WIDE_LOOPS void color_key_alpha(const std::uint8_t* blue, const std::uint8_t* green, const std::uint8_t* red,
                                std::uint8_t* alpha, std::size_t count, const lib::color& key, int slope,
                                int tolerance)
{
    const key_values k = values_of(key, slope, tolerance);
    img::each_value(count, [=](std::size_t i) { alpha[i] = alpha_of(blue[i], green[i], red[i], k); });
}

WIDE_LOOPS void color_key_alpha_min(const std::uint8_t* blue, const std::uint8_t* green,
                                    const std::uint8_t* red, std::uint8_t* alpha, std::size_t count,
                                    const lib::color& key, int slope, int tolerance)
{
    const key_values k = values_of(key, slope, tolerance);
    img::each_value(
        count, [=](std::size_t i) { alpha[i] = std::min(alpha[i], alpha_of(blue[i], green[i], red[i], k)); });
}
