#pragma once

#include "installer/variables/variable_manager.h"

#include <string>
#include <string_view>

// A description's text with its variables filled in.
std::string textWithValues(VariableManager& variables, std::string_view text);
// The same for a label, where '&' marks a letter: an '&' in a value stays one.
std::string labelWithValues(VariableManager& variables, std::string_view text);
// And without these marks, as consoles know no such keys.
std::string labelForConsole(VariableManager& variables, std::string_view text);
