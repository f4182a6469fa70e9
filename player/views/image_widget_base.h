#pragma once

#include "player/views/image_widget.h"

class QEvent;

// What the two widgets have in common: the way of events to the client.
class image_widget
{
  public:
    virtual void update_image() = 0;

  protected:
    explicit image_widget(image_widget_client& c) : client(c) {}
    ~image_widget() = default;
    static void set_up(QWidget& widget);
    // False for events that aren't ours.
    bool handle_event(QEvent& event);

    image_widget_client& client;
};

QWidget* make_opengl_image_widget(image_widget_client& client);
QWidget* make_qpainter_image_widget(image_widget_client& client);
