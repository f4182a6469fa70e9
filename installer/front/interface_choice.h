#pragma once

#include "installer/front/command_line_arguments.h"
#include "installer/ui/generic_ui.h"

#include <memory>
#include <string>

// Null when the display can't be used.
using MakeWindows = std::unique_ptr<GenericUI> (*)(bool uninstall);

// Decides what the options leave open.
void resolveInterface(CommandLineArguments& arguments);
bool hasDisplay();
// Says that there will be no window, as `fault`. True when somebody at a terminal can be asked instead.
bool goesOnWithoutWindows(const std::string& fault);
// Null when nobody could be asked. The program without windows has no `makeWindows`.
std::unique_ptr<GenericUI> createInterface(const CommandLineArguments& arguments, MakeWindows makeWindows);
