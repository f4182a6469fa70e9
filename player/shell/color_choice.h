#pragma once

#include "player/image/color.h"

// False when none was chosen. The alpha stays as it is.
bool choose_color_dialog(lib::color& color);

// The colour under the pointer, remembered when a menu opens that can copy it.
void remember_picked_color(lib::color color);
void internal_copy_color();
