#pragma once

#include "player/base/geometry.h"
#include "player/document/shell_services.h"

// Lengths of the interface are given for a scale of 1 and grow with it.

inline double scale()
{
    return jiv::shell.ui_scale();
}

inline int scaled(double length)
{
    return math::truncated(length * scale());
}
