#pragma once

#include "player/document/popup_menu.h"
#include "player/document/state.h"

// What a right click in a layer's row offers. All of it is about the selected layers.

popup_menu comparison_slot_menu(jiv::state& document, const track_info& layer);
popup_menu effect_menu(jiv::state& document, const track_info& layer);
popup_menu layer_menu();
