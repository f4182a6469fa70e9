#pragma once

#include "installer/description/dialog_elements.h"

#include <wx/bitmap.h>
#include <wx/colour.h>
#include <wx/image.h>
#include <wx/window.h>

class MainFrame;

// A text, picture, line or bar on a page. Its base is the picture, if it is one; copies share it.
struct PageControl : wxBitmap {
    PageControl() = default;
    PageControl(const wxBitmap& picture) : wxBitmap(picture) {}

    int id = 0;
    const DialogControlRecord* record = nullptr;
    int x = 0; // in the panel
    int y = 0;
    int width = 0; // of a picture: 0 takes its own, scaled
    int height = 0;
    wxWindow* window = nullptr; // null for pictures and long texts until they are shown
    bool shown = false;         // once, or at least that was tried
    LimitedText<200> name;
    ConditionText condition;
    int horizontal = alignUnset;
    int vertical = alignUnset;
};

// Takes one id, also when no window could be made. The control is hidden.
PageControl createPageControl(MainFrame& frame, const DialogControlRecord& record, int& nextId);
// Also for a long text whose condition didn't hold before.
void createControlWindow(MainFrame& frame, PageControl& control);
// Where the record puts the control on the page as large as it is now.
void placePageControl(const MainFrame& frame, const DialogControlRecord& record, PageControl& control);

inline wxColour opaque(Colour colour)
{
    return wxColour(colour & 0xffffffu);
}
void blendImageOnColour(wxImage& image, const wxColour& colour); // nothing for an opaque image
