#pragma once

#include "player/widgets/handlers.h"

#include <QtCore/qnamespace.h>

#include <string>
#include <vector>

class QWidget;

// What stands behind the window's one widget: it paints the window's picture and hears mouse and keyboard.
class image_widget_client
{
  public:
    // The picture to show, 8-bit "BGRA" of this size. It stays as it is until the next call.
    virtual const img::image& paint(int width, int height) = 0;

    virtual void mouse_press(int button, ui::point at, bool double_click) = 0;
    virtual void mouse_release(int button, ui::point at) = 0;
    virtual void mouse_move(ui::point at) = 0;
    virtual void wheel(ui::point at, int delta, int orientation) = 0;
    // Keys are Qt's key codes, without modifiers.
    virtual void key_press(int key, const std::u16string& text) = 0;
    // Whether anything here uses a key, given with its modifiers: others are the menu bar's.
    virtual bool uses_key(int key) = 0;
    // From an input method, such as the keys for accents.
    virtual void type_text(const std::u16string& text) = 0;
    // A key was released, or pointer or focus have come or gone: what the window shows may depend on it.
    virtual void released() = 0;
    // Files that were dropped on the widget.
    virtual void drop_files(const std::vector<std::string>& paths, Qt::KeyboardModifiers held) = 0;

    // The widget can't show anything and has to be replaced.
    virtual void display_failed() = 0;

  protected:
    ~image_widget_client() = default;
};

// The central widget of the main window, which takes it over. With OpenGL or without, it shows the same
// pixels.
QWidget* make_image_widget(image_widget_client& client, bool use_opengl);
// Asks the client for a new picture and shows it.
void update_image_widget(QWidget& widget);

// Asks Qt for the OpenGL that the widget needs, before the application object exists.
void request_opengl();
// Whether this display has it. Asked once there is an application object.
bool is_opengl_usable();
