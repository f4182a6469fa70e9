#pragma once

#include <wx/eventfilter.h>
#include <wx/gdicmn.h>

// Input that was meant for what stood there before: keys that are still held down, and the second click of a
// double click. It presses nothing. Everything else goes on as usual.
class StrayInput : public wxEventFilter
{
  public:
    StrayInput();
    ~StrayInput() override;
    StrayInput(const StrayInput&) = delete;

    void pageChanged() { ++page_; }

  private:
    int FilterEvent(wxEvent& event) override;
    bool isStrayPress(const wxPoint& place, long time);

    unsigned keys_ = 0; // the toolkit's number for our look at its keys
    int page_ = 0;
    bool dropped_ = false; // the last press of the mouse button

    struct Press {
        int page = 0;
        wxPoint place;
        long time = 0;
    };
    Press last_; // that wasn't dropped
};
