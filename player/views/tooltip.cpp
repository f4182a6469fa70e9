#include "player/views/tooltip.h"

#include "player/image/compositing.h"
#include "player/image/text_drawing.h"

#include <algorithm>

void draw_tooltip(const std::u16string& text, img::image& target, ui::point anchor,
                  const math::rect<int>* bounds)
{
    if (text.empty()) return;
    constexpr int wrap_width = 256;
    constexpr lib::color box_color{255, 36, 36, 36}, text_color{255, 194, 197, 201};
    const math::rect<int> inside = bounds ? *bounds : math::rect<int>{0, 0, target.width, target.height};
    const ui::point size = img::measure_text(text, wrap_width, "tooltip");

    // To the right and below, where the pointer doesn't hide it, or else on the other side.
    int x = anchor.x + 18, y = anchor.y + 16;
    if (x + size.x + 4 > inside.right) x = std::min(inside.right - 4, anchor.x - 6) - size.x;
    if (y + size.y + 3 > inside.bottom) y = std::min(inside.bottom - 3, anchor.y - 4) - size.y;
    x = std::max(x, inside.left + 4);
    y = std::max(y, inside.top + 3);

    img::fill_rect(target, {x - 4, y - 3, x + size.x + 4, y + size.y + 3}, box_color);
    img::draw_text(text, wrap_width, "tooltip", target, {x, y}, text_color, 0, 0);
}
