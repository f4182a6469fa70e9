#pragma once

#include "player/views/preview_drags.h"

drag_ptr brush_drag(preview_area& area, bool erase);
// Size and softness. Feedback shows the brush where the drag began.
drag_ptr brush_size_drag(jiv::state& document, bool with_feedback);
drag_ptr brush_color_drag(jiv::state& document); // takes it from the window
