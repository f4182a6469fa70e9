#include "player/views/timeline_bar.h"

#include "player/document/shell_services.h"
#include "player/image/ticks.h"
#include "player/widgets/window_layout.h"

#include <algorithm>

using math::truncated;

timeline_bar::timeline_bar(const jiv::state& document, ui::point middle, int window_width) : centre(middle)
{
    const double s = jiv::shell.ui_scale();
    length = std::max(truncated(timeline_axis_width(window_width) - 110 * s), truncated(4 * s));
    height = truncated(19 * s);
    const int inner_length = truncated(length - 2 * s), inner_height = truncated(height - 2 * s);
    inside.left = centre.x - inner_length / 2;
    inside.top = centre.y - inner_height / 2;
    inside.right = inside.left + inner_length;
    inside.bottom = inside.top + inner_height;
    pixels_per_frame = (length - 3 * s) / document.timeline_length();
    frames_per_pixel = 1 / pixels_per_frame;
}

math::rect<int> timeline_bar::rect_of(timeline_hotspot hotspot, const jiv::state& document) const
{
    using enum timeline_hotspot;
    const double s = jiv::shell.ui_scale();
    const auto around = [&](int x, double width, int high) {
        return img::rect_around_point({x, centre.y}, truncated(width * s), high);
    };
    const int inner_height = inside.height();
    switch (hotspot) {
    case left_handle:
        return around(centre.x - truncated(5 * s + length / 2), 5, height);
    case right_handle:
        return around(centre.x + truncated(5 * s + (length - length / 2)), 5, height);
    case work_area_begin:
        return around(x_of(document.work_area_begin()), 4, inner_height);
    case work_area_end:
        return around(x_of(document.work_area_end()), 4, inner_height);
    case time_cursor:
        return around(x_of(document.time()), 4, truncated(14 * s + inner_height));
    case work_area:
        return {x_of(document.work_area_begin()), inside.top, x_of(document.work_area_end()), inside.bottom};
    case axis:
        return img::rect_around_point(centre, length, height);
    case none:
        break;
    }
    return {};
}

timeline_hotspot timeline_bar::hotspot_at(ui::point at, const jiv::state& document) const
{
    using enum timeline_hotspot;
    // What is in front comes first: where the work area is one frame long, its end can be taken.
    for (const timeline_hotspot one :
         {work_area_end, work_area_begin, time_cursor, left_handle, right_handle, work_area, axis})
        if (rect_of(one, document).contains(at)) return one;
    return none;
}

std::u16string frame_number_text(const jiv::state& document, int frame)
{
    const std::string digits = std::to_string(std::int64_t{frame} + document.frame_base());
    return {digits.begin(), digits.end()};
}
