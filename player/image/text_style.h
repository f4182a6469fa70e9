#pragma once

#include "player/image/color.h"

#include <cstdint>
#include <string>

// How a text layer looks.
struct text_style {
    std::int32_t align_x = 1; // 0 left, 1 centre, 2 right
    std::int32_t align_y = 1; // 0 top, 1 middle, 2 bottom
    std::string font = "Arial";
    std::int32_t size = 18; // pixels
    bool bold = false;
    bool italic = false;
    lib::color color{255, 255, 255, 255};
    lib::color outline_color{0, 0, 0, 0}; // alpha 0: no outline
    lib::color shadow_color{0, 0, 0, 0};  // alpha 0: no shadow
    bool has_back_color = false;
    lib::color back_color{128, 0, 0, 0};
    bool back_cover_layer = false; // behind the whole layer, not just the text
    friend bool operator==(const text_style&, const text_style&) = default;
};
