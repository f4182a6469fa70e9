#pragma once

#include "player/image/color.h"

#include <cstddef>
#include <cstdint>

// The matte of one row of 8-bit pixels: 0 within `tolerance` of the key colour, then rising by slope / 2 for
// each step of distance. Distances are sums over the three channels, 0 to 765.
void color_key_alpha(const std::uint8_t* blue, const std::uint8_t* green, const std::uint8_t* red,
                     std::uint8_t* alpha, std::size_t count, const lib::color& key, int slope, int tolerance);
// The same for a second key: keeps what is less.
void color_key_alpha_min(const std::uint8_t* blue, const std::uint8_t* green, const std::uint8_t* red,
                         std::uint8_t* alpha, std::size_t count, const lib::color& key, int slope,
                         int tolerance);
