#include "player/shell/color_choice.h"

#include "player/shell/main_window.h"

#include <QClipboard>
#include <QColorDialog>
#include <QGuiApplication>

#include <cstdio>

bool choose_color_dialog(lib::color& color)
{
    const QColor chosen = QColorDialog::getColor({color.red, color.green, color.blue}, view_widget());
    if (!chosen.isValid()) return false;
    color.red = static_cast<std::uint8_t>(chosen.red());
    color.green = static_cast<std::uint8_t>(chosen.green());
    color.blue = static_cast<std::uint8_t>(chosen.blue());
    return true;
}

bool clipboard_get_color(lib::color& color)
{
    const std::string text = QGuiApplication::clipboard()->text().toStdString();
    int red, green, blue;
    if (std::sscanf(text.c_str(), "%d %d %d", &red, &green, &blue) != 3) return false;
    for (const int part : {red, green, blue})
        if (part < 0 || part > 255) return false;
    color = {255, static_cast<std::uint8_t>(red), static_cast<std::uint8_t>(green),
             static_cast<std::uint8_t>(blue)};
    return true;
}

void clipboard_put_color(lib::color color)
{
    QGuiApplication::clipboard()->setText(QString::asprintf("%d %d %d", color.red, color.green, color.blue));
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
