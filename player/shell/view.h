#pragma once

#include "player/image/color.h"
#include "player/image/image.h"
#include "player/widgets/handlers.h"

class QWidget;

// The window's one widget, which shows all that the player draws itself.

// The main window takes it over.
QWidget* make_view(bool use_opengl);

// As last painted.
const img::image& window_image();
// Without its alpha, which is 0 where no layer lies. Throws before there is a window.
img::image copy_window_image();
lib::color window_pixel_at(ui::point at); // black outside

bool ui_drag_in_progress();
// True while a drag, a menu or a dialog holds on to what commands may change.
bool is_user_busy();
// Returns whether a hint is to be shown now.
bool advance_hint_clock(int milliseconds);
