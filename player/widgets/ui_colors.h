#pragma once

#include "player/image/color.h"

// What the controls of the interface have in common.
namespace ui::colors {

inline constexpr lib::color text{255, 195, 197, 201};
inline constexpr lib::color disabled_text{255, 136, 136, 136};
inline constexpr lib::color highlight{255, 59, 169, 161}; // what is switched on, and marks in fields
inline constexpr lib::color typed{255, 90, 202, 193};
inline constexpr lib::color box{255, 56, 56, 56};

} // namespace ui::colors
