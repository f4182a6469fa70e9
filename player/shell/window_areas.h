#pragma once

#include "player/panel/property_panel.h"
#include "player/views/preview_area.h"
#include "player/views/timeline_area.h"
#include "player/views/track_area.h"
#include "player/views/track_count_handle.h"
#include "player/widgets/control_bar.h"
#include "player/widgets/metadata_viewer.h"
#include "player/widgets/option_bar.h"

// The areas that the window's picture is made of. Each is drawn and asked for what lies under the mouse. They
// begin with the first call, once the interface's scale is known.
struct window_areas {
    preview_area preview{jiv::document()};
    option_area option_bar{jiv::document(), 20};
    control_area control_bar{jiv::document(), 20, 78, {78, 25}};
    control_area_fs full_screen_control_bar{jiv::document(), -23, 55, {54, 22}}; // comes up at the lower edge
    timeline_area timeline{jiv::document()};
    track_area tracks{jiv::document()};
    track_max_mouse_handler track_count_handle{jiv::document()}; // the line under the preview
    ::property_panel property_panel{jiv::document()}; // its sections come once the texts are loaded
    ::metadata_viewer metadata_viewer{jiv::document()};
};
window_areas& areas();

void paint_all_areas(img::image& window);
ui::mouse_handler& find_mouse_handler_at(ui::point at, ui::point window_size);
