#pragma once

#include "player/image/image.h"
#include "player/views/body_columns.h"

// The layer's sound in the middle of its row.
void paint_waveform(img::image& target, track_info& layer, const body_columns& body, int row_top);
