#include "player/views/image_widget.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QPaintEvent>
#include <QWidget>

#include <memory>
#include <utility>

namespace {

struct shown_picture final : image_widget_client {
    const img::image& paint(int /*width*/, int /*height*/) override { return picture; }
    void mouse_press(int, ui::point, bool) override {}
    void mouse_release(int, ui::point) override {}
    void mouse_move(ui::point) override {}
    void wheel(ui::point, int, int) override {}
    void key_press(int, const std::u16string&) override {}
    bool uses_key(int) override { return false; }
    void type_text(const std::u16string&) override {}
    void released() override {}
    void drop_files(const std::vector<std::string>&, Qt::KeyboardModifiers) override {}
    void display_failed() override {}

    img::image picture = img::construct_image("BGRA", 8, 50, 40);
};

struct paint_watch final : QObject {
    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() == QEvent::Paint) painted += static_cast<QPaintEvent*>(event)->region();
        return false;
    }
    QRegion painted;
};

TEST(image_widget, paints_only_what_has_changed)
{
    int count = 1;
    char name[] = "test";
    char* words[] = {name};
    const QApplication application(count, words);
    shown_picture client;
    const std::unique_ptr<QWidget> widget(make_image_widget(client, false));
    paint_watch watch;
    widget->installEventFilter(&watch);
    const auto painted = [&] {
        update_image_widget(*widget);
        QCoreApplication::processEvents();
        return std::exchange(watch.painted, {});
    };
    widget->resize(50, 40);
    widget->show();
    QCoreApplication::processEvents();
    EXPECT_EQ(painted(), QRegion(0, 0, 50, 40));
    EXPECT_EQ(painted(), QRegion());
    client.picture.planes[1][7 * 50 + 20] = 1;
    client.picture.planes[2][8 * 50 + 10] = 1;
    client.picture.planes[0][30 * 50] = 1;
    EXPECT_EQ(painted(), QRegion(10, 7, 11, 2) + QRegion(0, 30, 1, 1));

    QFocusEvent menu_opens(QEvent::FocusOut);
    QCoreApplication::sendEvent(widget.get(), &menu_opens);
    QCoreApplication::processEvents();
    EXPECT_EQ(painted(), QRegion());
}

} // namespace
