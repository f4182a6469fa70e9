#pragma once

#include "player/document/state.h"

#include <string>

// The commands that save to "file.ext,codec,quality,pcm" and return when all is done. False when something is
// missing, which has been reported.
bool run_save_layer_as(const jiv::state& document, const track_info& layer, const std::string& argument);
bool run_save_mask_as_sequence(const jiv::state& document, const std::string& argument);
