#pragma once

#include "player/document/popup_menu.h"

// How the player's own menus look, also those of the menu bar.
extern const char* const menu_style;

// Shows a menu at the pointer and runs what is chosen, once the menu has closed.
void show_popup_menu(const popup_menu& menu);
