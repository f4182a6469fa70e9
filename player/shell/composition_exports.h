#pragma once

#include "player/document/state.h"

#include <string>

// These write a whole composition for other programs, or as commands. An old file is replaced whole or
// stays; what goes wrong is reported, and counts for the program's exit status. What the file has no place
// for is only reported.
void export_composition_as_jsx(const std::string& path, const jiv::state& document);
void export_composition_as_nk(const std::string& path, const jiv::state& document);
void export_composition_as_command_file(const std::string& path, const jiv::state& document);
