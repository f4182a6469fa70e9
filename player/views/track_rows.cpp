#include "player/views/track_rows.h"

#include "player/widgets/scaled.h"
#include "player/widgets/window_layout.h"

#include <algorithm>

using math::truncated;

track_rows::track_rows(const jiv::state& document, ui::point top_centre, int window_width, int rows,
                       int first_layer)
    : top(top_centre.y), count(rows), first(first_layer)
{
    const double s = scale();
    axis_length = std::max(truncated(timeline_axis_width(window_width) - header_width() - 2 * s), 2);
    centre = top_centre.x + header_width() / 2;
    axis_left = centre - axis_length / 2;
    pixels_per_frame = (axis_length - s) / document.timeline_length(); // as on the timeline
}

int track_rows::height()
{
    return truncated(19 * scale());
}

int track_rows::top_of(int row) const
{
    return top + truncated(scale() + row * track_row_pitch());
}

int track_rows::row_at(int y) const
{
    for (int row = 0; row < count; ++row)
        if (y >= top_of(row) && y < top_of(row) + height()) return row;
    return -1;
}

int track_rows::x_of(double frame) const
{
    // Layers from files may begin anywhere. What is further away than this is out of every window.
    constexpr double farthest = 1 << 24;
    return axis_left + math::nearest(std::clamp(frame * pixels_per_frame, -farthest, farthest));
}

track_part track_rows::part_at(int x, const track_info& layer) const
{
    const double s = scale();
    const double left = axis_left - x; // how far the axis is to the right
    struct cell {
        int from, to;
        track_part part;
    };
    constexpr cell cells[] = {{111, 89, track_part::number},
                              {89, 67, track_part::comparison_letter},
                              {67, 45, track_part::visible},
                              {45, 23, track_part::audible}};
    for (const cell& one : cells)
        if (left < one.from * s && left >= one.to * s) return one.part;
    if (left < 23 * s && left > 0) return track_part::effect;

    // Handles reach over the ends of what they move.
    const auto is_at = [&](int handle) { return x >= handle - 4 * s && x < handle + 3 * s; };
    if (is_at(x_of(layer.timeline_in_point()))) return track_part::in;
    if (is_at(x_of(layer.timeline_out_point()))) return track_part::out;
    if (x >= body_left(layer) && x < body_right(layer)) return track_part::body;
    return x >= axis_left && x < axis_left + axis_length ? track_part::background : track_part::none;
}

math::rect<int> track_rows::scrollbar() const
{
    const double s = scale();
    const int left = truncated(5 * s + centre + axis_length / 2);
    return {left, top, left + truncated(13 * s), top + truncated(2 * s + rows_height())};
}

int track_rows::rows_height() const
{
    return truncated(count * track_row_pitch());
}

int track_rows::header_width() const
{
    return truncated(110 * scale());
}

int track_rows::header_x(double units) const
{
    return centre + truncated(-(axis_length / 2) - units * scale());
}
