#include "player/image/compositing.h"

#include "player/image/kernels.h"
#include "player/image/placement.h"

#include <algorithm>
#include <array>

namespace img {

namespace {

using std::size_t;
using std::uint8_t;

// In the order of the planes.
std::array<uint8_t, 3> channels(lib::color color)
{
    return {color.blue, color.green, color.red};
}

int color_planes(const image& image)
{
    return image.has_color() ? 3 : 1;
}

// Whether the planes that drawing touches are bytes and all there.
bool is_drawable(const image& image)
{
    const auto usable = [&](int i) {
        return image.bits[i] == 8 && image.planes[i].size() >= image.pixel_count();
    };
    for (int i = 0; i < color_planes(image); ++i)
        if (!usable(i)) return false;
    return !image.has_alpha() || usable(3);
}

// Calls row(start, count) for the rows of the area that lie on the image.
template <class Row>
void for_each_row_of(const image& target, const math::rect<int>& area, Row&& row)
{
    if (!is_drawable(target)) return;
    const placement at = place({target.width, target.height}, {target.width, target.height}, {}, {}, &area);
    // Most areas of a window are filled before another thread is awake.
    constexpr int pixels_at_once = 256;
    for_each_row(
        at, target.width, target.width, [&](size_t, size_t to, size_t count) { row(to, count); },
        pixels_at_once);
}

// Calls row(source index, target index, count) for every row in which the source covers the target. Where the
// source knows which columns of its rows hold something, only these are visited.
template <class Row>
void for_each_covered_row(const image& target, const image& source, math::point2<int> position,
                          const math::rect<int>* clip, Row&& row)
{
    const placement at = place({target.width, target.height}, {source.width, source.height},
                               {source.attributes[0], source.attributes[1]}, position, clip);
    const std::vector<span>& spans = source.spans[3];
    if (spans.size() != static_cast<size_t>(source.height))
        return for_each_row(at, target.width, source.width, row);

    const int left = at.source_left;
    for_each_row(at, target.width, source.width, [&](size_t from, size_t to, size_t count) {
        const span& used = spans[from / static_cast<size_t>(source.width)];
        const int begin = std::max(left, used.begin);
        const int end = std::min(left + static_cast<int>(count), used.end);
        if (begin >= end) return;
        const auto skipped = static_cast<size_t>(begin - left);
        row(from + skipped, to + skipped, static_cast<size_t>(end - begin));
    });
}

} // namespace

void fill_rect(image& target, const math::rect<int>& area, lib::color color)
{
    if (color.alpha == 0) return;
    const auto fill = [alpha = color.alpha](uint8_t* row, uint8_t value, size_t count) {
        if (alpha == 255) return fill_bytes(value, row, count);
        scale8(row, static_cast<uint8_t>(255 - alpha), row, count);
        add_const8(row, mul8_table[alpha * 256 + value], row, count);
    };
    for_each_row_of(target, area, [&](size_t start, size_t count) {
        for (int i = 0; i < color_planes(target); ++i)
            fill(target.planes[i].data() + start, channels(color)[i], count);
        if (target.has_alpha()) fill(target.planes[3].data() + start, 255, count);
    });
}

void multiply_rect(image& target, const math::rect<int>& area, lib::color color)
{
    for_each_row_of(target, area, [&](size_t start, size_t count) {
        for (int i = 0; i < color_planes(target); ++i) {
            uint8_t* row = target.planes[i].data() + start;
            scale8(row, channels(color)[i], row, count);
        }
    });
}

void composite_image(image& target, const image& source, math::point2<int> position,
                     const math::rect<int>* clip)
{
    if (!is_drawable(target) || !is_drawable(source)) return;
    const bool lights_up = !source.has_color() && !source.has_alpha() && target.has_color();
    for_each_covered_row(target, source, position, clip, [&](size_t from, size_t to, size_t count) {
        const auto source_row = [&](int i) { return source.planes[i].data() + from; };
        const auto target_row = [&](int i) { return target.planes[i].data() + to; };
        const uint8_t* cover = source.has_alpha() ? source_row(3) : lights_up ? source_row(0) : nullptr;

        for (int i = 0; i < color_planes(target); ++i) {
            const uint8_t* value = source_row(source.has_color() ? i : 0);
            if (cover)
                add_masked8(value, cover, target_row(i), target_row(i), count);
            else
                copy_bytes(value, target_row(i), count);
        }
        if (!target.has_alpha()) return;
        if (cover)
            add_masked8(cover, cover, target_row(3), target_row(3), count);
        else
            fill_bytes(255, target_row(3), count);
    });
}

void composite_image_with_opacity(image& target, const image& source, math::point2<int> position, int opacity,
                                  const math::rect<int>* clip)
{
    if (!is_drawable(target) || !is_drawable(source)) return;
    const auto weight = static_cast<uint8_t>(std::clamp(opacity, 0, 255));
    for_each_covered_row(target, source, position, clip, [&](size_t from, size_t to, size_t count) {
        const auto source_row = [&](int i) { return source.planes[i].data() + from; };
        const auto target_row = [&](int i) { return target.planes[i].data() + to; };
        const uint8_t* cover = source.has_alpha() ? source_row(3) : nullptr;

        for (int i = 0; i < color_planes(target); ++i) {
            const uint8_t* value = source_row(source.has_color() ? i : 0);
            if (cover)
                over_scaled8(value, cover, target_row(i), weight, weight, target_row(i), count);
            else
                mix_by_const8(value, weight, target_row(i), target_row(i), count);
        }
        if (!target.has_alpha()) return;
        if (cover)
            over_scaled8(cover, cover, target_row(3), weight, weight, target_row(3), count);
        else
            add_masked_const8(weight, weight, target_row(3), target_row(3), count);
    });
}

void composite_mask_in_color(image& target, const image& coverage, math::point2<int> position,
                             lib::color color, int plane, const math::rect<int>* clip)
{
    if (color.alpha == 0 || !is_drawable(target)) return;
    if (plane < 0 || plane >= 8 || coverage.bits[plane] != 8) return;
    if (coverage.planes[plane].size() < coverage.pixel_count()) return;

    for_each_covered_row(target, coverage, position, clip, [&](size_t from, size_t to, size_t count) {
        const uint8_t* cover = coverage.planes[plane].data() + from;
        const auto paint = [&](int i, uint8_t value) {
            uint8_t* row = target.planes[i].data() + to;
            if (color.alpha == 255)
                mix_const_by_mask8(value, cover, row, row, count);
            else
                mix_const_by_scaled_mask8(value, cover, row, color.alpha, row, count);
        };
        for (int i = 0; i < color_planes(target); ++i)
            paint(i, channels(color)[i]);
        if (!target.has_alpha()) return;
        if (color.alpha == 255)
            add_masked8(cover, cover, target.planes[3].data() + to, target.planes[3].data() + to, count);
        else
            paint(3, 255);
    });
}

void erase_with_brush_tip(image& canvas, const image& tip, math::point2<int> point,
                          const math::rect<int>* clip)
{
    if (!is_drawable(canvas) || !is_drawable(tip)) return;
    for_each_covered_row(canvas, tip, point, clip, [&](size_t from, size_t to, size_t count) {
        for (int i = 0; i < 4; ++i) {
            if (canvas.names[i] == 0) continue;
            uint8_t* row = canvas.planes[i].data() + to;
            multiply_by_inverse_mask(row, tip.planes[0].data() + from, row, count);
        }
    });
}

void fill_row_fp(const color_fp& color, image_fp& target, size_t start, size_t count)
{
    if (color.alpha == 0) return;
    const float values[4] = {color.blue, color.green, color.red, 1};
    for (int i = 0; i < (target.has_alpha() ? 4 : 3); ++i) {
        float* row = target.planes[i].data() + start;
        if (color.alpha == 1)
            fill_plane_fp(values[i], row, count);
        else
            mix_to_const_fp(values[i], color.alpha, row, count);
    }
}

} // namespace img
