#pragma once

#include "player/image/color.h"

// Colours from elsewhere. False when none was chosen, or there is none.

// The alpha stays as it is.
bool choose_color_dialog(lib::color& color);
// A text such as "255 128 0".
bool clipboard_get_color(lib::color& color);
