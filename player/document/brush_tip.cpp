#include "player/document/brush_tip.h"

#include <cmath>

namespace jiv {

namespace {

// The edge of a disc, from 0 outside to 1 inside.
double smooth(double x)
{
    return x * x * (3 - 2 * x);
}

std::uint8_t coverage(double light)
{
    return static_cast<std::uint8_t>(std::pow(light, 1 / 2.2) * 255.99);
}

} // namespace

void build_brush_tip(img::image& tip, int size, int softness, int phase_x, int phase_y)
{
    const int side = size + 3;
    if (tip.width == side && tip.height == side) return;
    img::image made = img::construct_image("L", 8, side, side);
    made.attributes[0] = made.attributes[1] = size / 2 + 1;

    const double radius = (size + 1) * 0.5;
    const double soft = softness / 100.0;
    const double edge = std::trunc(radius * soft * 2 + 1); // of hard brushes; soft ones are all edge
    const double core = (radius - edge) * (radius - edge);
    const auto from_centre = [size](int i, int phase) {
        return size / -2 + i - 0.5 - static_cast<double>(phase) / brush_phases;
    };
    std::uint8_t* to = made.planes[0].data();
    for (int y = 0; y < side; y++) {
        for (int x = 0; x < side; x++, to++) {
            const double dx = from_centre(x, phase_x);
            const double dy = from_centre(y, phase_y);
            const double square = dx * dx + dy * dy;
            if (square >= radius * radius) continue;
            const double inside = radius - std::sqrt(square);
            if (soft >= 0.5)
                *to = coverage(std::pow(smooth(inside / radius), 8 * soft - 3));
            else
                *to = square <= core ? 255 : coverage(smooth(inside / edge));
        }
    }
    tip = std::move(made);
}

} // namespace jiv
