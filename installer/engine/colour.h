#pragma once

#include "installer/engine/dialog_elements.h"

// "FF8000" with an opacity such as "50%" or "7F"; opaque without one. 0 for the colour when it can't be read.
Colour parseColour(const char* colour, const char* opacity = nullptr);
