#pragma once

#include <wx/colour.h>
#include <wx/image.h>

struct BarColours {
    wxColour parent;
    wxColour track;
    wxColour fill;
};

// A progress bar with round ends: empty, and below that filled to its end.
wxImage drawShadedBars(wxSize size, int capRadius, const BarColours& colours);
