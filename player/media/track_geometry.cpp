#include "player/media/track_info.h"

#include <algorithm>

namespace {

// Scales are whole thousandths; products with picture sizes need 64 bits.
std::int64_t per_mille(double scale)
{
    return math::nearest(scale * 1000);
}

std::int32_t fit(std::int64_t value)
{
    return static_cast<std::int32_t>(std::clamp<std::int64_t>(value, INT32_MIN, INT32_MAX));
}

} // namespace

track_info::factors track_info::scale_factors(double zoom_x, double zoom_y) const
{
    factors scale;
    scale.nx = per_mille(scale_x * aspect / 100 * zoom_x);
    scale.ny = per_mille(scale_y / 100.0 * zoom_y);
    return scale;
}

track_info::size track_info::scaled_size(double zoom_x, double zoom_y) const
{
    const factors scale = scale_factors(zoom_x, zoom_y);
    return {fit(scale.nx * source_width() / 1000), fit(scale.ny * source_height() / 1000)};
}

track_info::box track_info::crop_rect() const
{
    const std::int64_t sx = per_mille(scale_x * aspect / 100);
    const std::int64_t sy = per_mille(scale_y / 100.0);
    const std::int64_t left = std::int64_t{crop_xy.x} - crop_wh.x / 2;
    const std::int64_t top = std::int64_t{crop_xy.y} - crop_wh.y / 2;
    return {fit(sx * left / 1000), fit(sy * top / 1000), fit(sx * (left + crop_wh.x) / 1000),
            fit(sy * (top + crop_wh.y) / 1000)};
}

track_info::box track_info::bounds() const
{
    const factors scale = scale_factors(1, 1);
    const std::int64_t w = source_width();
    const std::int64_t h = source_height();

    const std::int64_t left = pos.x - scale.nx * w / 2000;
    const std::int64_t top = pos.y - scale.ny * h / 2000;
    const std::int64_t right = left + scale.nx * w / 1000;
    const std::int64_t bottom = top + scale.ny * h / 1000;
    if (!crop) return {fit(left), fit(top), fit(right), fit(bottom)};

    // The rectangle moves with the layer.
    const box cut = crop_rect();
    box result;
    result.left = fit(std::max(left, std::int64_t{pos.x} + cut.left));
    result.top = fit(std::max(top, std::int64_t{pos.y} + cut.top));
    result.right = std::max(result.left, fit(std::min(std::int64_t{pos.x} + cut.right, right)));
    result.bottom = std::max(result.top, fit(std::min(std::int64_t{pos.y} + cut.bottom, bottom)));
    return result;
}
