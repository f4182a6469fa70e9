#pragma once

#include "installer/window/main_frame.h"

// The list of what the installer does, one row for each task whose condition holds, with an icon for its
// state. Nothing can be chosen in it.
wxWindow* createTaskList(MainFrame& frame, const DialogControlRecord& record, const PageControl& control);

// Of the text of a row in this TaskState.
wxColour taskColour(InstallExchangeInfo& installer, const wxWindow& list, int state);
