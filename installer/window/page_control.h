#pragma once

#include "installer/description/dialog_elements.h"

#include <wx/colour.h>
#include <wx/image.h>
#include <wx/window.h>

class MainFrame;

// A text, picture, line or bar on a page.
struct PageControl {
    int id = 0;
    const DialogControlRecord* record = nullptr;
    int x = 0; // in the panel
    int y = 0;
    int width = 0; // of a picture: 0 takes its own, scaled
    int height = 0;
    wxWindow* window = nullptr; // null if its file is missing
    LimitedText<200> name;
    ConditionText condition;
};

// Takes one id, also when no window could be made. The control is hidden.
PageControl createPageControl(MainFrame& frame, const DialogControlRecord& record, int& nextId);
void createControlWindow(MainFrame& frame, PageControl& control);
void showControl(const PageControl& control, bool show);
// Where the record puts the control on the page as large as it is now.
void placePageControl(const MainFrame& frame, const DialogControlRecord& record, PageControl& control);

inline wxColour opaque(Colour colour)
{
    return wxColour(colour & 0xffffffu);
}
void blendImageOnColour(wxImage& image, const wxColour& colour); // nothing for an opaque image
