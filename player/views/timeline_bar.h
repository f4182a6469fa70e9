#pragma once

#include "player/document/state.h"
#include "player/widgets/handlers.h"

#include <string>

// What of the timeline's bar answers the mouse.
enum class timeline_hotspot {
    none,
    left_handle,
    work_area_begin,
    time_cursor,
    work_area,
    work_area_end,
    right_handle,
    axis
};

// Where things lie on the timeline's bar. Drags keep the bar of their beginning.
struct timeline_bar {
    timeline_bar() = default;
    timeline_bar(const jiv::state& document, ui::point centre, int window_width);

    int x_of(double frame) const { return inside.left + math::nearest(frame * pixels_per_frame); }
    math::rect<int> rect_of(timeline_hotspot hotspot, const jiv::state& document) const;
    timeline_hotspot hotspot_at(ui::point at, const jiv::state& document) const;

    ui::point centre;
    int length = 0; // with its border
    int height = 0;
    math::rect<int> inside; // without it
    double pixels_per_frame = 1;
    double frames_per_pixel = 1;
};

// Frames are counted from 0 or 1, as the user likes it.
std::u16string frame_number_text(const jiv::state& document, int frame);
