#pragma once

class QWidget;

// Where the window was when the player ended the last time. What can't be read or written changes nothing.
void restore_window_placement(QWidget& window);
void save_window_placement(const QWidget& window);
