#pragma once

#include "player/media/track_info.h"

// A layer's frame as it's written to files and put on the clipboard: what its crop leaves, or all of it. A
// cropped picture knows nothing of the file it came from, and where the crop leaves nothing it is one pixel.
void crop_image_for_save(img::image& out, const track_info& layer, const img::image& frame);
void crop_image_fp_for_save(img::image_fp& out, const track_info& layer, const img::image_fp& frame);
