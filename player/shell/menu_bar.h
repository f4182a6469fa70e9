#pragma once

class QWidget;

// The menus with everything that the player can do, and the chooser of workspaces beside them.
QWidget* make_menu_bar();
