#pragma once

#include "player/document/state.h"

#include <string>

// For commands that can't do without the selected layer: throws what their user should hear.
track_info& required_layer(jiv::state& state);

// The composition at the current position, as large as the mask. Layers whose frame can't be read are missing
// in it, and count as a failed file.
img::image_fp render_mask_image_fp(jiv::state& state);

// What commands ask about the selected layer at the current position. Without one, answers are empty.

// Every menu asks this when it opens: nothing is read for it.
bool selected_layer_has_frame(const jiv::state& state);
// False when there is no frame to copy. Frames have their full size, whatever size is cached. About
// `straight` see export/frame_for_save.h.
bool copy_selected_layer_frame(jiv::state& state, img::image& frame);
bool copy_selected_layer_frame_fp(jiv::state& state, bool straight, img::image_fp& frame);

// Its file: that of a sequence's first frame, and that of the current one.
std::string selected_layer_source_path(const jiv::state& state);
std::string selected_layer_frame_path(const jiv::state& state, bool hide_shared_memory);
// What to call the frame, or all of the layer, when it is saved; without an extension.
std::string selected_layer_frame_stem(const jiv::state& state);
std::string selected_layer_output_stem(const jiv::state& state);

// Its colour correction as commands, for another layer to take over.
std::string selected_layer_cc_text(const jiv::state& state);
