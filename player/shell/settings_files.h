#pragma once

// The user's settings, read when the program starts and written when its window has closed. A file that can't
// be read changes nothing, and is kept under another name when a new one takes its place.
void load_startup_settings();
void save_startup_settings();
