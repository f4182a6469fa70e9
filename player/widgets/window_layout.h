#pragma once

#include "player/widgets/handlers.h"

// Where the areas of the window lie. The preview fills it down to the layout point; below that come the
// option bar, the control bar, the timeline and the rows of layers. Lengths grow with the interface's scale.

double track_row_pitch();                  // from one row of a layer to the next
int timeline_axis_width(int window_width); // of the frames, in the timeline and in the rows
int property_panel_width();                // at the right edge; 0 while it's hidden

// -1 when the timeline is hidden.
int visible_track_rows(int window_height);
// The middle of the window and the end of the preview, for that many rows.
ui::point compute_layout_point(int width, int height, int rows);

// Every paint and every search under the mouse lays the window out anew. Returns the rows.
int lay_out_window(int width, int height);
ui::point window_layout_point();
ui::point preview_layout_point(); // with the middle of the preview, which leaves room for the panel

// A point of the window as one of the composition, and as its distance from the middle of a preview without a
// panel.
ui::point window_point_to_composition(ui::point at, int width, int height);
ui::point window_point_to_preview_centre(ui::point at, int width, int height);
