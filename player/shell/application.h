#pragma once

class QApplication;

// The one application object. The first call makes it, before anything else of Qt is used: it takes the
// offscreen platform where no display answers, and keeps the point in numbers whatever the user's language.
QApplication* application_object();
void destroy_application_object();

// True when nobody will see a window, though nobody asked for that.
bool is_without_display();
