#pragma once

#include <wx/textctrl.h>

// What the toolkit's scrolled texts need to look well on a page.

// Bars usually hide until the pointer moves; here they tell that there is more to read.
void showScrollbars(wxWindow& view);
void addTextMargins(wxTextCtrl& text);
