#pragma once

#include "player/widgets/ui_object.h"

// The areas that the window's picture is made of. Each is drawn and asked for what lies under the mouse; one
// that is null leaves its place empty.
struct window_areas {
    ui_object* option_bar = nullptr;
    ui_object* control_bar = nullptr;
    ui_object* full_screen_control_bar = nullptr; // comes up at the lower edge
    ui_object* timeline = nullptr;
    ui_object* tracks = nullptr;
    ui_object* property_panel = nullptr;
    ui_object* preview = nullptr;
    ui_object* metadata_viewer = nullptr;
    ui::mouse_handler* track_count_handle = nullptr; // the line under the preview
};
extern window_areas areas;

// `parity` is that of the window's place on the screen: patterns of stereo views stand still when the window
// moves.
void paint_all_areas(img::image& window, ui::point parity);

ui::mouse_handler& find_mouse_handler_at(ui::point at, ui::point window_size);
