#pragma once

class QApplication;

// The one application object. The first call makes it, before anything else of Qt is used: it takes the
// offscreen platform where no display answers, and keeps the point in numbers whatever the user's language.
QApplication* application_object();
void destroy_application_object();

// What users set for all programs made with Qt, in QT_SCALE_FACTOR. Qt would enlarge our pixels for it; so
// the interface's scale has to follow it.
double wanted_scale();

// True when nobody will see a window, though nobody asked for that.
bool is_without_display();
