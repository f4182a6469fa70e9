#pragma once

#include "installer/engine/description_element.h"
#include "installer/engine/run_program.h"

class VariableManager;

// What a RunProgramEx element says about a program, element by element. Children without attributes count for
// nothing. What is wrong with a stream or a variable of the environment is logged, and it is left out.
TUtils::ErrorCode readRunProgramEx(const DescriptionElement& element, VariableManager& variables,
                                   PConsole* log, RunProgramParams& params, TUtils::CharString& program);
