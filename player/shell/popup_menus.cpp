#include "player/shell/popup_menus.h"

#include "player/commands/command_table.h"
#include "player/commands/key_bindings.h"
#include "player/shell/main_window.h"
#include "player/shell/ui_scale.h"

#include <QActionGroup>
#include <QApplication>
#include <QCursor>
#include <QKeyEvent>
#include <QPointer>

#include <map>
#include <utility>

QString menu_style()
{
    QString folder = QCoreApplication::applicationDirPath();
    folder.replace('\\', "\\\\").replace('"', "\\\"");
    const auto scaled = [](int length) {
        return QString::number(math::truncated(length * ui_scale_factor()));
    };
    // Qt's own tick has the same size on every display, and room for no other.
    return "QMenu {background-color: rgb(48, 48, 48); border: 1px solid rgb(69, 69, 69)}"
           "QMenu::item {background-color: rgb(48, 48, 48); color: rgb(195, 197, 201);" +
           QString("padding: %1px %2px %1px %3px}").arg(scaled(4), scaled(18), scaled(8)) +
           "QMenu::item::selected {background-color: rgb(59, 169, 161); color: rgb(0, 0, 0)}"
           "QMenu::item::disabled::selected { color: rgb(48, 48, 48)}"
           "QMenu::item::disabled {color: rgb(136, 136, 136)}" +
           QString("QMenu::indicator {left: %1px; width: %2px; height: %2px}"
                   "QMenu::indicator::checked {image: url(\"%3/menu_tick.png\")}")
               .arg(scaled(4), scaled(10), folder);
}

const char* const window_style =
    "background-color: rgb(48, 48, 48);selection-background-color: rgb(59, 169, 161);"
    "color: rgb(195, 197, 201);selection-color: rgb(0, 0, 0);";

QString menu_text(const std::u16string& text)
{
    return QString::fromStdU16String(text).replace("&", "&&");
}

namespace {

menu_entry entry_of_command(const std::string& name)
{
    menu_entry entry{command_label(name), [name] { execute_command(name); }};
    if (command_is_checkable(name)) entry.checked = command_is_checked(name);
    entry.enabled = command_is_enabled(name);
    entry.key = key_for_command(name);
    return entry;
}

} // namespace

void player_menu::keyPressEvent(QKeyEvent* press)
{
    if (!isVisible()) { // what is pressed while the player is busy still comes to the menu that was open then
        if (!QApplication::activeModalWidget()) QCoreApplication::sendEvent(view_widget(), press);
        return;
    }
    if (press->key() != Qt::Key_Escape) return QMenu::keyPressEvent(press);
    close();
    if (parentWidget()->hasFocus()) view_widget()->setFocus();
}

void show_popup_menu(const popup_menu& entries)
{
    const QPointer menu = new player_menu(view_widget());
    menu->setStyleSheet(menu_style());
    std::map<int, QActionGroup*> groups;
    std::map<const QAction*, std::function<void()>> handlers;
    for (const menu_entry& given : entries) {
        if (given.command == "-" || (given.text.empty() && given.command.empty())) {
            menu->addSeparator();
            continue;
        }
        const menu_entry entry = given.command.empty() ? given : entry_of_command(given.command);
        QAction* const action = menu->addAction(menu_text(entry.text));
        action->setEnabled(entry.enabled);
        if (entry.checked) {
            if (entry.group != 0) {
                QActionGroup*& group = groups[entry.group];
                if (!group) group = new QActionGroup(menu);
                group->addAction(action);
            }
            action->setCheckable(true);
            action->setChecked(*entry.checked);
        }
        if (entry.key != 0) {
            action->setShortcut(entry.key);
            action->setShortcutVisibleInContextMenu(true);
        }
        handlers[action] = entry.action;
    }
    const QAction* const chosen = menu->exec(QCursor::pos());
    static QPointer<player_menu> last; // stays for the keys that still come to it
    delete std::exchange(last, menu);
    if (chosen && handlers[chosen]) handlers[chosen]();
}
