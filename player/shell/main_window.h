#pragma once

#include "player/document/opening_together.h"
#include "player/widgets/handlers.h"

#include <QtCore/qnamespace.h>

#include <memory>
#include <string>

class QWidget;

// Shows the main window and runs the event loop until it closes. Returns the program's exit status; 0,
// without a window, when the end was requested before. What has been opened is loaded ahead when the window
// is there, which also tells of `faults`.
int run_main_window(std::unique_ptr<jiv::opening_together> opening = {}, const std::string& faults = {});

// Closes the window, or keeps it from opening.
void request_exit();
bool exit_requested();

// A transient run leaves the user's settings and the window's placement as they were.
void set_transient(bool on);

// What draws the window's picture. It is decided before the window opens, unless the display turns out to be
// unable to.
void use_opengl(bool on);
void view_has_failed();

// What is asked for before there is a window holds when it opens.

// For a window in its normal state: the new size around the same centre.
void set_window_size(int width, int height);
void toggle_full_screen();
// The window shows all visible layers, or the mask, and nothing else.
void fit_window_to_layers();

// The file of the composition, which the title names; empty when it has none.
void set_current_composition_path(const std::string& path);
const std::string& current_composition_path();

// What follows can be asked at any time: without a window, sizes are 0, answers false and widgets null.

QWidget* main_window();
QWidget* view_widget(); // all of the window that the player draws itself

bool main_window_is_active();
bool main_window_is_full_screen();
bool window_in_normal_state();
ui::point main_window_cursor_pos(); // relative to the view, like all points of the interface
ui::point view_size();
ui::point view_position(); // on the screen
void set_view_cursor(Qt::CursorShape shape);
void repaint_view();
