#include "player/shell/color_choice.h"

#include "player/shell/main_window.h"
#include "player/widgets/clipboard.h"

#include <QColorDialog>

bool choose_color_dialog(lib::color& color)
{
    const QColor chosen = QColorDialog::getColor({color.red, color.green, color.blue}, view_widget());
    if (!chosen.isValid()) return false;
    color.red = static_cast<std::uint8_t>(chosen.red());
    color.green = static_cast<std::uint8_t>(chosen.green());
    color.blue = static_cast<std::uint8_t>(chosen.blue());
    return true;
}

static lib::color picked_color;

void remember_picked_color(lib::color color)
{
    picked_color = color;
}

void internal_copy_color()
{
    clipboard_put_color(picked_color);
}
