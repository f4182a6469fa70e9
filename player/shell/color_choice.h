#pragma once

#include "player/image/color.h"

// Colours from elsewhere. False when none was chosen, or there is none.

// The alpha stays as it is.
bool choose_color_dialog(lib::color& color);
// A text such as "255 128 0".
bool clipboard_get_color(lib::color& color);
void clipboard_put_color(lib::color color);

// The colour under the pointer, remembered when a menu opens that can copy it.
void remember_picked_color(lib::color color);
void internal_copy_color();
