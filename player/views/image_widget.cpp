#include "player/views/image_widget.h"

#include "platform/keyboard.h"
#include "player/commands/key_bindings.h"
#include "player/views/image_widget_base.h"
#include "player/widgets/file_urls.h"

#include <QCoreApplication>
#include <QDropEvent>
#include <QInputMethodEvent>
#include <QKeyEvent>
#include <QMimeData>
#include <QMouseEvent>
#include <QWheelEvent>
#include <QWidget>

namespace {

int button_index(Qt::MouseButton button)
{
    switch (button) {
    case Qt::LeftButton:
        return ui::left_button;
    case Qt::RightButton:
        return ui::right_button;
    case Qt::MiddleButton:
        return ui::middle_button;
    case Qt::BackButton:
        return ui::back_button;
    case Qt::ForwardButton:
        return ui::forward_button;
    default:
        return ui::other_button;
    }
}

ui::point position_of(const QMouseEvent& event)
{
    return {event.x(), event.y()};
}

void send_wheel(image_widget_client& client, const QWheelEvent& event)
{
    const ui::point at{static_cast<int>(event.position().x()), static_cast<int>(event.position().y())};
    const QPoint delta = event.angleDelta();
    if (delta.x() != 0) client.wheel(at, delta.x(), ui::horizontal_wheel);
    if (delta.y() != 0) client.wheel(at, delta.y(), ui::vertical_wheel);
}

int modifiers_of(const QKeyEvent& press)
{
    return press.modifiers() & (Qt::ShiftModifier | Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier);
}

// With Shift, a keyboard reports another key: "!" for "1". Bindings name either.
int bound_key(const QKeyEvent& press)
{
    const int modifiers = modifiers_of(press);
    std::vector<std::string> words;
    if (!(modifiers & Qt::ShiftModifier) || commands_for_key(press.key() | modifiers, words))
        return press.key();
    const int plain = platform::character_without_shift(press.nativeScanCode(), press.nativeModifiers());
    const int key = plain == '\t' ? int{Qt::Key_Tab} : plain;
    return key != 0 && commands_for_key(key | modifiers, words) ? key : press.key();
}

// The menu bar opens when Alt is let go and was pressed for nothing else, but knows only of buttons and keys.
void keep_menu_bar_closed()
{
    QObject nobody;
    QEvent news(QEvent::ActivationChange);
    QCoreApplication::sendEvent(&nobody, &news);
}

bool brings_files(const QDropEvent& event)
{
    return event.mimeData()->hasUrls() && event.possibleActions() & Qt::CopyAction;
}

} // namespace

void image_widget::set_up(QWidget& widget)
{
    widget.setFocusPolicy(Qt::StrongFocus);
    widget.setMouseTracking(true);
    widget.setAcceptDrops(true);
}

bool image_widget::handle_event(QEvent& event)
{
    switch (event.type()) {
    case QEvent::ShortcutOverride: { // comes before menus hear of the key
        const auto& press = static_cast<QKeyEvent&>(event);
        if (!client.uses_key(bound_key(press) | modifiers_of(press))) return false;
        break;
    }
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick: {
        const auto& press = static_cast<QMouseEvent&>(event);
        client.mouse_press(button_index(press.button()), position_of(press),
                           event.type() == QEvent::MouseButtonDblClick);
        break;
    }
    case QEvent::MouseButtonRelease: {
        const auto& release = static_cast<QMouseEvent&>(event);
        client.mouse_release(button_index(release.button()), position_of(release));
        break;
    }
    case QEvent::MouseMove:
        client.mouse_move(position_of(static_cast<QMouseEvent&>(event)));
        break;
    case QEvent::Enter: { // a pointer that rests at once sends no move
        const QPoint at = static_cast<QEnterEvent&>(event).pos();
        client.mouse_move({at.x(), at.y()});
        break;
    }
    case QEvent::Wheel:
        keep_menu_bar_closed();
        send_wheel(client, static_cast<QWheelEvent&>(event));
        break;
    case QEvent::KeyPress: {
        const auto& press = static_cast<QKeyEvent&>(event);
        client.key_press(bound_key(press), press.text().toStdU16String());
        break;
    }
    case QEvent::KeyRelease:
    case QEvent::Leave:
        client.released();
        return false;
    case QEvent::InputMethod:
        client.type_text(static_cast<QInputMethodEvent&>(event).commitString().toStdU16String());
        break;
    case QEvent::DragEnter:
    case QEvent::Drop: {
        auto& drop = static_cast<QDropEvent&>(event);
        if (!brings_files(drop)) return false;
        if (event.type() == QEvent::Drop)
            client.drop_files(local_files(*drop.mimeData()), drop.keyboardModifiers());
        drop.setDropAction(Qt::CopyAction);
        break;
    }
    default:
        return false;
    }
    event.accept();
    return true;
}

QWidget* make_image_widget(image_widget_client& client, bool use_opengl)
{
    return use_opengl ? make_opengl_image_widget(client) : make_qpainter_image_widget(client);
}

void update_image_widget(QWidget& widget)
{
    dynamic_cast<image_widget&>(widget).update_image();
}
