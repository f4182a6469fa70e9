#include "player/document/state.h"

#include <algorithm>

namespace jiv {

void state::set_brush_size(int pixels)
{
    const int old = std::exchange(brush_size_, std::clamp(pixels, 1, 400));
    if (brush_size_ != old) brush_tips_.reset();
}

void state::set_brush_softness(int percent)
{
    const int old = std::exchange(brush_softness_, std::clamp(percent, 0, 100));
    if (brush_softness_ != old) brush_tips_.reset();
}

void state::set_brush_spacing(int percent)
{
    brush_spacing_ = std::clamp(percent, 5, 400);
}

int state::brush_opacity() const
{
    return math::nearest(brush_color_.alpha * 100 / 255.0);
}

void state::set_brush_opacity(int percent)
{
    brush_color_.alpha = static_cast<std::uint8_t>(std::clamp(math::nearest(percent * 2.55), 0, 255));
}

} // namespace jiv
