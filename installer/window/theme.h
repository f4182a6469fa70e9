#pragma once

#include "installer/description/dialog_elements.h"

#include <wx/colour.h>
#include <wx/font.h>
#include <wx/window.h>

// How the colours and fonts of a description reach the screen.

constexpr float fadedOpacity = 0.4f; // of what is disabled and has no colour for that

// The value over the base, as opaque as it says. An unset one gives the base.
wxColour ThemeColour(Colour value, const wxColour& base);
// What shows between the window's controls; GetBackgroundColour() names another colour if nobody has set one.
wxColour backgroundOf(const wxWindow& window);
wxColour BlendColours(const wxColour& front, const wxColour& back, float opacity);
bool isLegible(const wxColour& text, const wxColour& background);
wxColour ScaleColour(const wxColour& colour, float factor); // darker below 1, lighter above

// The window's font, or the desktop's for null, with a `FontSize` (-1 keeps its own) and a FontWeight.
wxFont MakeFont(int size, int weight, const wxWindow* window);
