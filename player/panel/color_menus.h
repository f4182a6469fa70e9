#pragma once

#include "player/document/state.h"
#include "player/widgets/edit_field.h"

// The menus of the fields for lift, gamma and gain. Besides what every field's menu has, they set the
// correction by the colours that should come out of it, for the selected layer.
//
// Lift and gain make a line of each channel. Its black point is the input that they turn into 0, its white
// point the one that they turn into 1.

void show_lift_menu(ui_edit_field& field, jiv::state& document);
void show_gamma_menu(ui_edit_field& field, jiv::state& document);
void show_gain_menu(ui_edit_field& field, jiv::state& document);
