#pragma once

// The picture made to fit the window, and the window the picture.

void fit_zoom_to_window();
void fit_zoom_to_mask();
// Goes back to 100 percent; where the view is there already, it fits the window.
void reset_pan_and_zoom();
// The window shows all visible layers, or the mask, and nothing else.
void fit_window_to_layers();
