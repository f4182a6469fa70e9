#include "player/shell/held_keys.h"

#include "platform/keyboard.h"
#include "player/shell/application.h"

#include <QApplication>
#include <QDialog>
#include <QKeyEvent>
#include <QPushButton>

#include <utility>

namespace {

// Sees all events before whoever they are for.
class key_watch final : public QObject
{
  public:
    Qt::KeyboardModifiers held;
    bool is_repetition = false; // of the last key that was pressed
    quint32 last_key = 0;

  private:
    void note(const QKeyEvent& key)
    {
        // QGuiApplication::keyboardModifiers() would miss the key itself.
        held = key.modifiers();
        const std::pair event(key.nativeScanCode(), key.timestamp());
        if (key.type() == QEvent::KeyRelease) {
            last_release_ = event;
            return;
        }
        is_repetition = key.isAutoRepeat() || (key.timestamp() != 0 && event == last_release_);
        last_key = key.nativeScanCode();
    }

    // One press answers one dialog, and not the next one, too, that it brings.
    bool answers_again(const QObject* receiver, const QKeyEvent& press) const
    {
        const int key = press.key();
        return is_repetition && (key == Qt::Key_Return || key == Qt::Key_Enter || key == Qt::Key_Escape) &&
               (qobject_cast<const QDialog*>(receiver) || qobject_cast<const QPushButton*>(receiver));
    }

    bool eventFilter(QObject* receiver, QEvent* event) override
    {
        switch (event->type()) {
        case QEvent::KeyPress:
            note(*static_cast<QKeyEvent*>(event));
            return answers_again(receiver, *static_cast<QKeyEvent*>(event));
        case QEvent::KeyRelease:
            note(*static_cast<QKeyEvent*>(event));
            break;
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonRelease:
        case QEvent::MouseButtonDblClick:
        case QEvent::MouseMove:
        case QEvent::Wheel:
            held = static_cast<QInputEvent*>(event)->modifiers();
            break;
        case QEvent::WindowActivate: // other windows have had the keys meanwhile
            held = QGuiApplication::queryKeyboardModifiers();
            break;
        default:
            break;
        }
        return false;
    }

    // X11 lets a held key go and presses it again at the same moment. Qt only sees that when both have
    // arrived.
    std::pair<quint32, ulong> last_release_;
};

key_watch& watch()
{
    static key_watch only;
    return only;
}

} // namespace

bool is_key_held(jiv::modifier_key key)
{
    switch (key) {
    case jiv::modifier_key::shift:
        return watch().held & Qt::ShiftModifier;
    case jiv::modifier_key::ctrl:
        return watch().held & Qt::ControlModifier;
    case jiv::modifier_key::alt:
        return watch().held & Qt::AltModifier;
    case jiv::modifier_key::meta:
        return watch().held & Qt::MetaModifier;
    }
    return false;
}

bool is_key_repetition()
{
    return watch().is_repetition;
}

bool is_last_key_down()
{
    // Wayland tells nobody.
    return QGuiApplication::platformName() != "xcb" || platform::is_key_down(watch().last_key);
}

void watch_keys()
{
    application_object()->installEventFilter(&watch());
}
