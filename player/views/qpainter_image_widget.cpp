#include "player/views/image_widgets.h"
#include "player/widgets/qt_images.h"

#include <QPainter>
#include <QWidget>

namespace {

class qpainter_image_widget final : public QWidget, image_widget
{
  public:
    explicit qpainter_image_widget(image_widget_client& c) : image_widget(c)
    {
        set_up(*this);
        setAttribute(Qt::WA_OpaquePaintEvent);
    }

  private:
    bool event(QEvent* event) override { return handle_event(*event) || QWidget::event(event); }

    void paintEvent(QPaintEvent*) override
    {
        paint_image_to_qimage(client.paint(width(), height()), image_);
        QPainter(this).drawImage(0, 0, image_);
    }

    QImage image_;
};

} // namespace

QWidget* make_qpainter_image_widget(image_widget_client& client)
{
    return new qpainter_image_widget(client);
}
