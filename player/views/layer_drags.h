#pragma once

#include "player/views/layer_handles.h"
#include "player/views/preview_drags.h"

// Drags that edit the selected layers in the preview. They know them by id: when a layer has gone, its drag
// does nothing more.

// All selected layers. A press that has just selected one may be no more than that.
drag_ptr layer_drag(preview_area& area, bool has_selected);
drag_ptr crop_window_drag(preview_area& area); // the others: the selected one
drag_ptr crop_edges_drag(preview_area& area, pvm_layer_crop::edge edge_x, pvm_layer_crop::edge edge_y,
                         ui::cursor cursor);
drag_ptr layer_scale_drag(preview_area& area, bool scale_x, bool scale_y, ui::cursor cursor);
drag_ptr layer_resize_drag(preview_area& area, bool scale_x, bool scale_y, ui::cursor cursor);

// The crop as a rectangle in pixels of the layer, from its middle.
void set_crop_rect(track_info& layer, const math::rect<int>& crop);
