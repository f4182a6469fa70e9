#pragma once

#include "installer/front/interface_choice.h"

// A whole run. Returns the program's exit code.
int programMain(int count, char** words, MakeWindows makeWindows);
// Whether a run with these words asks for windows, and has a display for them.
bool wantsWindows(int count, char** words);
