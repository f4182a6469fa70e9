#pragma once

class QRect;
class QSize;
class QWidget;

// That fits the screen, with the window's frame around it.
QSize largest_window_size(const QWidget& window);

// Where the window was when the player ended the last time. What can't be read or written changes nothing.
void restore_window_placement(QWidget& window);
// After the window has closed. `normal` is its place while it's neither maximised nor on the full screen.
void save_window_placement(QWidget& window, const QRect& normal);
