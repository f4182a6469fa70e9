#pragma once

#include "player/document/state.h"

// Ask where to save the selected layer, or what the mask shows of the work area, and start that. Nothing
// happens while another save is shown.
void save_layer_as_dialog(jiv::state& document);
void save_mask_as_sequence_dialog(jiv::state& document);
