#pragma once

#include "player/document/state.h"
#include "player/image/image_fp.h"
#include "player/views/rectangles.h"

namespace views {

// Merges rows of a left and a right view; the result is in `right`. `top` is the rows' place in the whole
// picture, `parity` where patterns begin in it.
void merge_stereo_rows(img::image_fp& right, const img::image_fp& left, int top,
                       jiv::state::stereo_view_type how, point parity);

} // namespace views
