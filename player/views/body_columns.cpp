#include "player/views/body_columns.h"

#include <algorithm>
#include <cmath>

body_columns::body_columns(const track_rows& rows, const track_info& layer)
    : left(std::max(rows.body_left(layer), rows.axis_left)),
      right(std::min(rows.body_right(layer), rows.axis_left + rows.axis_length)),
      whole_left(rows.axis_left + std::round(layer.begin * rows.pixels_per_frame)),
      whole_width(rows.axis_left + std::round(layer.timeline_end() * rows.pixels_per_frame) - whole_left),
      pixels_per_frame_(rows.pixels_per_frame), length_(layer.length()), source_frames_(layer.frames)
{
    const auto column = [&](double frame) { return std::clamp(rows.x_of(frame), left, right); };
    if (left >= right) return;
    in = column(layer.timeline_in_point());
    out = column(layer.timeline_out_point());
    cycle_end = column(layer.begin + double(layer.length()));
    faded_in = std::min(column(layer.timeline_in_point() + double(layer.fade_in)), out);
    faded_out = std::max(column(layer.timeline_out_point() - double(layer.fade_out)), faded_in);
}

double body_columns::source_frame_at(int x) const
{
    return std::fmod((x - whole_left) / pixels_per_frame_, length_) * source_frames_ / length_;
}

std::pair<int, int> body_columns::source_frames_at(int x) const
{
    const int first = math::truncated(source_frame_at(x)), next = math::truncated(source_frame_at(x + 1));
    return {first, next < first ? source_frames_ : std::max(first + 1, next)}; // a cycle ends in the column
}
