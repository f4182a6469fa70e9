#pragma once

#include "player/document/state.h"

#include <string>

// An ExtendScript that builds the composition in After Effects, under the given name: files are imported,
// everything else becomes a placeholder of its size. Temperature, soft clip, colour space, lookup tables,
// crops, colour keys, texts and alpha sources have no counterpart there.
void write_after_effects_script(std::string& out, const jiv::state& state, const std::string& name);
