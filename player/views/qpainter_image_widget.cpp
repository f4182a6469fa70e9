#include "player/views/image_widget_base.h"
#include "player/widgets/qt_images.h"

#include <QCoreApplication>
#include <QEvent>
#include <QPainter>
#include <QRegion>
#include <QWidget>
#include <QWindow>

#include <utility>

namespace {

// A display that is elsewhere is sent all that is painted, and the whole window may take it a second. So only
// what has changed is.
class qpainter_image_widget final : public QWidget, public image_widget
{
  public:
    explicit qpainter_image_widget(image_widget_client& c) : image_widget(c)
    {
        set_up(*this);
        setAttribute(Qt::WA_OpaquePaintEvent);
    }
    // After what mouse and keyboard have sent meanwhile, and once for all calls until then.
    void update_image() override
    {
        if (!std::exchange(is_asked_, true))
            QCoreApplication::postEvent(this, new QEvent(QEvent::User), Qt::LowEventPriority);
    }

  private:
    bool event(QEvent* event) override { return handle_event(*event) || QWidget::event(event); }
    void customEvent(QEvent* event) override;
    // Qt's own paint the whole widget, such as for each menu that opens.
    void focusInEvent(QFocusEvent*) override { client.released(); }
    void focusOutEvent(QFocusEvent*) override { client.released(); }

    void paintEvent(QPaintEvent*) override
    {
        if (image_.size() != size()) follow_client();
        QPainter(this).drawImage(0, 0, image_);
    }
    QRegion follow_client() { return paint_image_to_qimage(client.paint(width(), height()), image_); }

    QImage image_;
    bool is_asked_ = false;
};

void qpainter_image_widget::customEvent(QEvent* /*asked*/)
{
    is_asked_ = false;
    if (window()->windowHandle()->isExposed()) return repaint(follow_client());
    image_ = QImage(); // until the window is seen again
    update();
}

} // namespace

QWidget* make_qpainter_image_widget(image_widget_client& client)
{
    return new qpainter_image_widget(client);
}
