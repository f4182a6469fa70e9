#pragma once

#include "player/document/state.h"
#include "player/image/image_fp.h"
#include "player/views/shown_moment.h"

#include <memory>
#include <optional>

namespace views {

// Renders the composition at a time (a frame of the timeline) into a picture whose size the caller has
// chosen: its middle shows the middle of the preview. `for_mask` leaves out the pan while the mask follows
// it, so that a picture of the mask's size shows what the mask does, and the safe areas of layers.
//
// Layers come at full resolution, whatever the preview shows. A picture without an alpha plane gets the
// checkerboard and the grid under what is transparent; one with alpha is for further work and stays clean.
void render_frame(jiv::state& document, img::image_fp& out, double time, bool for_mask);

// The current frame for others to look at while the window goes on: made of frames that are in memory, at the
// preview's resolution, in 8 bits. `whole` fits all of it into the picture; otherwise that has the window's
// zoom. None while frames are being read; the same `moment` has asked for them then. A null pointer when the
// frame can't be rendered.
std::optional<std::shared_ptr<const img::image>>
render_current_frame(jiv::state& document, shown_moment& moment, int width, int height, bool whole);

} // namespace views
