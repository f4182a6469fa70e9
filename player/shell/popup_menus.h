#pragma once

#include "player/document/popup_menu.h"

#include <QMenu>

// How the player's own menus look, also those of the menu bar.
QString menu_style();
// How the main window and its dialogs look.
extern const char* const window_style;
// For an entry: a single ampersand would underline the character behind it.
QString menu_text(const std::u16string& text);

// Escape closes it and leaves the keyboard neither with it nor with a menu bar: the next key is the view's.
class player_menu final : public QMenu
{
    using QMenu::QMenu;
    void keyPressEvent(QKeyEvent* press) override;
};

// Shows a menu at the pointer and runs what is chosen, once the menu has closed.
void show_popup_menu(const popup_menu& menu);
