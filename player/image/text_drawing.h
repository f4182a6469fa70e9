#pragma once

#include "player/base/geometry.h"
#include "player/image/color.h"
#include "player/image/fonts.h"
#include "player/image/image.h"

#include <string>
#include <string_view>

// Text in 8-bit images, for the interface and for text layers. A wrap width of 0 means a single line.
namespace img {

// Colours with alpha 0 draw nothing.
inline constexpr lib::color no_color{0, 0, 0, 0};

// Width and height of the text's box.
math::point2<int> measure_text(std::u16string_view text, int wrap_width, std::string_view font_key);
math::point2<int> measure_text_in_font(std::u16string_view text, int wrap_width, const font& font);

// The box lies left (0), centred (1) or right (2) of the position, and below (0), centred (1) or above (2);
// lines within the box are aligned alike. A word that is wider than the wrap width widens the box.
void draw_text(std::u16string_view text, int wrap_width, std::string_view font_key, image& target,
               math::point2<int> position, lib::color color, int align_x, int align_y,
               lib::color outline = no_color, lib::color shadow = no_color);
void draw_text_in_font(std::u16string_view text, int wrap_width, const font& font, image& target,
                       math::point2<int> position, lib::color color, int align_x, int align_y,
                       lib::color outline = no_color, lib::color shadow = no_color);

// One line below the position and centred on it, with a part from its middle left out where it is too long,
// and its end where even that is.
void draw_text_fitted(image& target, math::point2<int> position, std::u16string_view text,
                      std::string_view font_key, int most_width, lib::color color);
std::u16string fit_text(std::u16string_view text, std::string_view font_key, int most_width);

} // namespace img
