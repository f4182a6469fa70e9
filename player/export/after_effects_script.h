#pragma once

#include "player/document/state.h"

#include <string>

// An ExtendScript that builds the composition in After Effects, under the given name: files are imported,
// everything else becomes a placeholder of its size. Temperature, soft clip, colour space, lookup tables,
// crops, colour keys, texts and alpha sources have no counterpart there.
void write_after_effects_script(std::string& out, const jiv::state& state, const std::string& name);

// The layer as it plays there. A movie's speed is the rate of its frames; other speeds have no counterpart.
track_info played_in_after_effects(const track_info& layer, double fps);
// A movie's sound always does so there.
bool plays_at_own_rate(const track_info& layer, double fps);
