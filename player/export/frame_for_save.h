#pragma once

#include "player/media/track_info.h"

// A layer's source frame as it's written to files, copied and mailed: with the colours and the alpha that the
// composition shows, and cut to the layer's crop. Null when there is none, which has been reported. `made`
// may hold it.
//
// Layers with straight alpha have colours where nothing is seen. Unless the picture is for a file whose alpha
// is straight, too, they are multiplied by it: others would show them.
const img::image* load_frame_for_save(track_info& layer, std::int32_t source_frame,
                                      const composition_context& at, bool straight, img::image& made);
const img::image_fp* load_frame_fp_for_save(track_info& layer, std::int32_t source_frame,
                                            const composition_context& at, bool straight,
                                            img::image_fp& made);

// Whether the format of files with this name says so of their alpha.
bool has_straight_alpha(const std::string& path);

// For callers that learn only later what the picture is for: whether the layer has such colours, and what
// makes a straight picture one for all other files.
bool has_hidden_colors(const track_info& layer);
void multiply_by_alpha(img::image_fp& picture);
