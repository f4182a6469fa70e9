#pragma once

#include "installer/front/interface_choice.h"
#include "utility/cmd_param_list.h"

// A whole run with these parameters. Returns the program's exit code.
int commonMain(const TUtils::CmdParamList& parameters, MakeWindows makeWindows);
// The system wants the program to end: asks the run whether it may be cancelled. From any thread.
void requestEnd();
bool isEndRequested();
