#pragma once

#include "player/base/geometry.h"
#include "player/base/streams.h"
#include "player/image/image.h"

#include <string_view>

// The pictures of which the interface is drawn. They are loaded before other threads start and never change
// afterwards. Colours are multiplied by alpha; the origin is the point that is put where a picture is drawn.

// Replaces all pictures by those of a file that tools/pack_skin made. They are stored for an interface at
// scale 2 and brought to the given one. Throws what archives throw.
void load_skin_images(io::binary_reader& file, double interface_scale);

// Null when there is no such picture; names end in ".tga".
const img::image* find_skin_image(std::string_view name);

// Fills the area's rows from its top with the colours of a picture's first column: as many rows as the
// picture has, whatever the area's height.
void draw_skin_gradient(img::image& target, const math::rect<int>& area, std::string_view name);
