#pragma once

#include <cstdint>

// Compositions store these as numbers, fields as the texts "normal", "add" and so on.
namespace img {

enum class blend_type : std::int32_t { normal, add, multiply, screen, difference };

// What a picture's alpha plane says about its colours.
enum class alpha_type : std::int32_t {
    ignore, // the picture is opaque
    normal, // straight: colours are still to be multiplied
    pm,     // premultiplied
    mask    // premultiplied, with colours first clamped into 0 to alpha
};

} // namespace img
