#include "player/shell/held_keys.h"

#include "player/shell/application.h"

#include <QApplication>
#include <QKeyEvent>

namespace {

// Sees all events before whoever they are for.
class key_watch final : public QObject
{
  public:
    Qt::KeyboardModifiers held;

  private:
    bool eventFilter(QObject*, QEvent* event) override
    {
        switch (event->type()) {
        case QEvent::KeyPress:
        case QEvent::KeyRelease:
            // QGuiApplication::keyboardModifiers() would miss the key itself.
            held = static_cast<QKeyEvent*>(event)->modifiers();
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

void watch_keys()
{
    application_object()->installEventFilter(&watch());
}
