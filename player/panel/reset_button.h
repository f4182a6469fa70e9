#pragma once

#include "player/widgets/edit_field.h"
#include "player/widgets/toggles.h"

#include <vector>

// Resets the fields of a group, those of them that show, and with the next click undoes that. It is on while
// one of them differs from what a reset sets.
//
// Fields that are read only until somebody turns to them have a `turn_to` that does it; the button calls it
// first.
std::shared_ptr<ui_check_box> make_reset_button(ui::point position,
                                                std::vector<std::shared_ptr<ui_edit_field>> fields,
                                                std::function<void()> turn_to = {});
