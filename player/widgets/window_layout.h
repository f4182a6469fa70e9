#pragma once

#include "player/widgets/handlers.h"

// Where the areas of the window lie. The preview fills it down to the layout point; below that come the
// option bar, the control bar, the timeline and the rows of layers. Lengths grow with the interface's scale.
// The window is here what the player draws of it itself, without its menu bar.

double track_row_pitch();                  // from one row of a layer to the next
int timeline_axis_width(int window_width); // of the frames, in the timeline and in the rows
int property_panel_width();                // at the right edge; 0 while it's hidden

// Every paint and every search under the mouse says how large the window is. All that follows goes by that,
// and by what the document shows now.
void lay_out_window(int width, int height);

int visible_track_rows();         // -1 when the timeline is hidden
ui::point window_layout_point();  // the middle of the window and the end of the preview
ui::point preview_layout_point(); // with the middle of the preview, which leaves room for the panel

// A point of the window as one of the composition, and as its distance from the middle of a preview without a
// panel.
ui::point window_point_to_composition(ui::point at);
ui::point window_point_to_preview_centre(ui::point at);

// The picture made to fit the window, and the window the picture.

void fit_zoom_to_window();
void fit_zoom_to_mask();
// Goes back to 100 percent; where the view is there already, it fits the window, or waits for one that has
// yet to open.
void reset_pan_and_zoom();
// For a window that has just entered the full screen, where the picture fits, or left it.
void follow_full_screen();
// The size in which the window shows all visible layers, or the mask, and nothing else; empty when there is
// nothing to see. The pan brings them into the middle.
ui::point window_size_to_fit();
