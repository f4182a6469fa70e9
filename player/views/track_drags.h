#pragma once

#include "player/views/track_rows.h"

#include <memory>

// What drags in the rows do, by the part where they begin. They know their layers by id: one that is deleted
// meanwhile is left alone, and so are all others.
std::shared_ptr<ui::drag_handler> make_track_drag(jiv::state& document, const track_rows& rows, int row,
                                                  track_part part, int button);
