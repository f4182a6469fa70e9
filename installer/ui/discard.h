#pragma once

#include <wx/window.h>

// What leaves a page may be what sent the event that is being handled. It goes away after it.
struct DeleteLater {
    void operator()(wxObject* object) const;
};

void discard(wxWindow*& window); // hidden at once, null afterwards
