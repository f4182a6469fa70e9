#pragma once

#include <wx/window.h>

// What leaves a page may be what is handling an event right now. It is hidden at once and goes away when no
// event is being handled, also not by somebody who waits for a message box to close.

void discard(wxWindow*& window); // null afterwards

struct DeleteLater {
    void operator()(wxEvtHandler* object) const;
};

// While one exists, nothing goes away.
class NestedEvents
{
  public:
    NestedEvents() { ++depth_; }
    ~NestedEvents() { --depth_; }
    NestedEvents(const NestedEvents&) = delete;
    NestedEvents& operator=(const NestedEvents&) = delete;
    static bool any() { return depth_ > 0; }

  private:
    static int depth_;
};

void deleteDiscarded(); // when idle
