#pragma once

// The user's settings, read when the program starts and written when its window has closed. A damaged file
// changes nothing, and is kept under another name when a new one takes its place. One that the disk doesn't
// give away stays.
void load_startup_settings();
void save_startup_settings();
