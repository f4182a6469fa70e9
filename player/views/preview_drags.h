#pragma once

#include "player/document/state.h"
#include "player/widgets/handlers.h"

#include <memory>

class preview_area;

// What can be dragged in the preview and its info bar. Each of these is one drag, from the press to the
// release; the area outlives them all.

using drag_ptr = std::shared_ptr<ui::drag_handler>;

drag_ptr pan_drag(preview_area& area);
// With an anchor, the point of the picture that was there stays there.
drag_ptr zoom_drag(preview_area& area, const ui::point* anchor);
drag_ptr volume_drag(jiv::state& document);
drag_ptr frame_drag(jiv::state& document);
drag_ptr comparison_drag(jiv::state& document, jiv::state::bar_hit bar);
