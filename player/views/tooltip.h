#pragma once

#include "player/image/image.h"
#include "player/widgets/handlers.h"

#include <string>

// A text in a box beside a point, inside the bounds as far as it fits there; without bounds, inside the
// image. An empty text draws nothing.
void draw_tooltip(const std::u16string& text, img::image& target, ui::point anchor,
                  const math::rect<int>* bounds = nullptr);
