#include "player/shell/recent_menus.h"

#include "player/base/app_folders.h"
#include "player/base/messages.h"
#include "player/base/paths.h"
#include "player/base/text.h"
#include "player/persistence/recent_files.h"
#include "player/shell/autosave.h"
#include "player/shell/composition_files.h"
#include "player/shell/heartbeat.h"
#include "player/shell/popup_menus.h"
#include "player/shell/recent_layers.h"
#include "player/widgets/shown_messages.h"

#include <QMenu>

#include <algorithm>

namespace {

struct file_menu {
    const char* name; // its title's key
    const char* when_empty;
    std::vector<recent_item> (*files)(); // in the order of the menu
    std::u16string (*text)(const std::string& path);
    void (*open)(const recent_item& file);
};

std::u16string shortened_path(const std::string& path)
{
    return elide_middle(utf8_to_wide(path), 64);
}

std::u16string name_alone(const std::string& path)
{
    return utf8_to_wide(split_path(path).second);
}

std::vector<recent_item> unsaved_items()
{
    const std::string folder = app_folder_path(app_folder::unsaved);
    std::vector<recent_item> items;
    if (!folder.empty())
        for (const std::string& name : unsaved_compositions(folder))
            items.push_back({folder + name});
    return items;
}

const file_menu file_menus[]{
    {"add_recent", "no_recent_items", [] { return get_recent_list("add"); }, shortened_path,
     [](const recent_item& file) {
         open_or_add_layer_by_path(file.path, file.flags != 0, at_the_beginning, one_view);
     }},
    {"open_recent", "no_recent_items", [] { return get_recent_list("open"); }, shortened_path,
     [](const recent_item& file) { open_composition(file.path); }},
    {"open_unsaved", "no_unsaved_items", unsaved_items, name_alone,
     [](const recent_item& file) { open_composition_unnamed(file.path); }},
};

void fill(QMenu& menu, const file_menu& kind)
{
    menu.clear();
    for (const recent_item& file : kind.files())
        menu.addAction(menu_text(kind.text(file.path)), [file, &kind] {
            const command_messages_shown messages;
            kind.open(file);
            request_repaint();
        });
    if (menu.isEmpty()) menu.addAction(menu_text(translate(kind.when_empty)))->setEnabled(false);
}

} // namespace

QMenu* make_recent_menu(const std::string& name, QWidget* parent)
{
    const auto kind = std::ranges::find(file_menus, name, &file_menu::name);
    if (kind == std::end(file_menus)) return nullptr;
    auto* const menu = new QMenu(menu_text(translate(name)), parent);
    menu->setStyleSheet(menu_style());
    QObject::connect(menu, &QMenu::aboutToShow, [menu, kind] { fill(*menu, *kind); });
    return menu;
}
