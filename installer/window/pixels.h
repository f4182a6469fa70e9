#pragma once

#include <wx/gdicmn.h>
#include <wx/image.h>

// Single pixels of the controls' pictures.

enum RunDirection { runLeft = 1, runRight = 2, runUp = 4, runDown = 8 }; // or two of them: a diagonal

// `count` pixels from the start on. Those outside of the image are left out.
void plotPixelRun(wxPoint start, int direction, int count, const wxColour& colour, wxImage& image);

// (240, 240, 240) is transparent in some places where page pictures go: those pixels become a bit lighter.
void avoidDialogGrey(wxImage& image);
