#pragma once

#include "player/views/timeline_bar.h"

#include <memory>

// What a drag of the timeline does, by where it begins; null where there is nothing to drag. Further than
// 64 units above or below the bar, a drag brings back what was, until the pointer returns.
std::shared_ptr<ui::drag_handler> make_timeline_drag(jiv::state& document, const timeline_bar& bar,
                                                     timeline_hotspot hotspot, int button);
// Of the field with the frame rate.
std::shared_ptr<ui::drag_handler> make_fps_drag(jiv::state& document);
