#pragma once

#include "installer/variables/variable_manager.h"

#include <array>
#include <functional>

// What something depends on: a page on its condition and that of the dialog around it, a file on its own and
// that of its set.
using Conditions = std::array<const char*, 2>;
bool hold(const Conditions& conditions, VariableManager& variables);

// Whether something can happen: it is asked with all values of the variables that make a difference to these
// conditions. No for so many that this would take long.
bool canHappen(const std::vector<Conditions>& all,
               const std::function<bool(VariableManager& variables)>& happens);
