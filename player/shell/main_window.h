#pragma once

// Shows the main window and runs the event loop until it closes. Returns the program's exit status; 0,
// without a window, when the end was requested before.
int run_main_window();

// Closes the window, or keeps it from opening.
void request_exit();
bool exit_requested();

// A transient run leaves the user's settings and the window's placement as they were.
void set_transient(bool on);
bool is_transient();

// For a window in its normal state: the new size around the same centre. Asked for before there is a window,
// it is the size to open with.
void set_window_size(int width, int height);
