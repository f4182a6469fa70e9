#include "player/views/rectangles.h"

#include "player/base/parallel.h"
#include "player/image/color_rows.h"
#include "player/image/compositing.h"
#include "player/image/conversions.h"

#include <algorithm>
#include <cmath>

namespace views {

namespace {

template <class Image>
rect whole(const Image& image)
{
    return {0, 0, image.width, image.height};
}

// Calls body(start, count) for each row of the part of the area that lies in the image.
template <class Image, class Row>
void for_rows(Image& image, const rect& area, Row&& body)
{
    const rect r = intersection(area, whole(image));
    if (r.empty()) return;
    parallel_ranges(r.height(), std::int64_t{r.width()} * r.height(), [&](int begin, int end) {
        for (int y = r.top + begin; y < r.top + end; ++y)
            body(static_cast<std::size_t>(y) * image.width + r.left, static_cast<std::size_t>(r.width()));
    });
}

} // namespace

void fill_rect_fp(img::image_fp& target, const rect& area, const img::color_fp& color)
{
    for_rows(target, area,
             [&](std::size_t start, std::size_t count) { img::fill_row_fp(color, target, start, count); });
}

void fill_color_rect_fp(img::image_fp& target, const rect& area, const img::color_fp& color)
{
    for_rows(target, area, [&](std::size_t start, std::size_t count) {
        img::fill_color_planes_row(target, start, count, color);
    });
}

void paint_behind_rect_fp(img::image_fp& target, const rect& area, lib::color color)
{
    if (color.alpha == 0) return;
    const img::color_fp linear = img::color_fp_from_color(color);
    for_rows(target, area, [&](std::size_t start, std::size_t count) {
        img::fill_behind_row_fp(target, start, count, linear);
    });
}

void paint_behind_rect(img::image& target, const rect& area, lib::color color)
{
    if (color.alpha == 0) return;
    for_rows(target, area, [&](std::size_t start, std::size_t count) {
        img::fill_behind_row(target, start, count, color);
    });
}

void tile_under_image(img::image_fp& target, const img::image_fp& tile, point start, const rect* clip)
{
    if (tile.width <= 0 || tile.height <= 0) return;
    const rect area = clip ? intersection(*clip, whole(target)) : whole(target);
    for_rows(target, area, [&](std::size_t row_start, std::size_t count) {
        const int y = static_cast<int>(row_start / target.width);
        int x = static_cast<int>(row_start % target.width);
        const int tile_top = start.y - tile.origin_y;
        const int tile_left = start.x - tile.origin_x;
        // Tiles go on to the right and downwards only.
        if (y < tile_top) return;
        const std::size_t tile_row = static_cast<std::size_t>((y - tile_top) % tile.height) * tile.width;
        const int end = x + static_cast<int>(count);
        x = std::max(x, tile_left);
        while (x < end) {
            const int column = (x - tile_left) % tile.width;
            const int run = std::min(tile.width - column, end - x);
            img::composite_over_row_fp(target, static_cast<std::size_t>(y) * target.width + x, tile,
                                       tile_row + column, run);
            x += run;
        }
    });
}

void canvas::fill(const rect& area, lib::color color) const
{
    if (bytes_)
        img::fill_rect(*bytes_, area, color);
    else
        fill_rect_fp(*floats_, area, img::color_fp_from_color(color));
}

void canvas::paint_behind(const rect& area, lib::color color) const
{
    if (bytes_)
        paint_behind_rect(*bytes_, area, color);
    else
        paint_behind_rect_fp(*floats_, area, color);
}

void draw_clipped_outline(const canvas& target, const rect& r, const rect& clip, lib::color color)
{
    for (const rect& side : img::sides_of_frame(r))
        target.fill(intersection(side, clip), color);
}

void draw_corner_marks(const canvas& target, const rect& r, int length, lib::color color, const rect& clip)
{
    for (const int y : {r.top, r.bottom - 1}) {
        target.fill(intersection({r.left, y, r.left + length, y + 1}, clip), color);
        target.fill(intersection({r.right - length, y, r.right, y + 1}, clip), color);
    }
    for (const int x : {r.left, r.right - 1}) {
        target.fill(intersection({x, r.top, x + 1, r.top + length}, clip), color);
        target.fill(intersection({x, r.bottom - length, x + 1, r.bottom}, clip), color);
    }
}

void draw_safe_area_marks(const canvas& target, point centre, int width, int height, double interface_scale,
                          lib::color color, bool corner_marks, const rect& clip)
{
    const double s = interface_scale;
    const auto part = [&](std::int64_t size, int tenths) {
        return math::truncated(2 * s + static_cast<double>(size * tenths / 10));
    };
    const int margin = math::truncated(std::max(s + height / 20, s + width / 20)); // NOLINT: whole pixels
    const int cross = math::truncated(std::min(35 * s, s + 2 * margin));
    const auto line = [&](const rect& r) { target.fill(intersection(r, clip), color); };

    line(rect_around_point(centre, cross, 1));
    line(rect_around_point(centre, 1, cross));

    const rect title = rect_around_point(centre, part(width, 8), part(height, 8));
    const rect action = rect_around_point(centre, part(width, 9), part(height, 9));
    draw_clipped_outline(target, title, clip, color);
    draw_clipped_outline(target, action, clip, color);

    // Ticks on the middle of each side, from the outer rectangle to just inside the inner one.
    const int tick = std::min(margin, 6);
    line({action.left + 1, centre.y, title.left + tick + 1, centre.y + 1});
    line({title.right - tick, centre.y, action.right, centre.y + 1});
    line({centre.x, action.top + 1, centre.x + 1, title.top + tick + 1});
    line({centre.x, title.bottom - tick, centre.x + 1, action.bottom});

    if (corner_marks)
        draw_corner_marks(target, rect_around_point(centre, part(width, 10), part(height, 10)),
                          std::min(margin, 30), color, clip);
}

void draw_grid(const canvas& target, int width, point origin, double zoom_x, double zoom_y,
               const rect& visible)
{
    constexpr lib::color grey{64, 136, 136, 136};
    constexpr int spacing = 96;
    const int step_x = math::truncated(zoom_x * spacing);
    const int step_y = math::truncated(zoom_y * spacing);
    // The first line at or after 0: the origin may be panned very far away.
    const auto first = [](int at, int step) { return (at % step + step) % step; };
    const rect area = intersection(visible, {0, 0, width, target.height()});
    if (step_x > 3)
        for (int x = first(origin.x, step_x); x < area.right; x += step_x)
            target.paint_behind(intersection({x, area.top, x + 1, area.bottom}, area), grey);
    if (step_y > 3)
        for (int y = first(origin.y, step_y); y < area.bottom; y += step_y)
            target.paint_behind(intersection({area.left, y, area.right, y + 1}, area), grey);
}

} // namespace views
