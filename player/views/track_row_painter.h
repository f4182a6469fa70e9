#pragma once

#include "player/image/image.h"
#include "player/views/track_rows.h"

// One row for a layer: its number, letter and switches, and on the axis when it plays, where it loops, its
// sound, which frames are in memory, its fades and its name.
void paint_track_row(img::image& target, jiv::state& document, const track_rows& rows, int row,
                     track_part under_pointer);
