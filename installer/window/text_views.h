#pragma once

#include "installer/window/main_frame.h"

// The texts of a page, as children of the frame's panel. A long text comes from a file of the payload;
// without it, or if the control's condition is false, there is no window.
wxWindow* createTextView(MainFrame& frame, const DialogControlRecord& record, int id, wxPoint position,
                         wxSize size);
wxWindow* createLongTextView(MainFrame& frame, const DialogControlRecord& record, int id, wxPoint position,
                             wxSize size);
