#include "player/shell/menu_bar.h"

#include "player/base/messages.h"
#include "player/commands/command_table.h"
#include "player/commands/key_bindings.h"
#include "player/document/popup_menu.h"
#include "player/shell/commands.h"
#include "player/shell/main_window.h"
#include "player/shell/popup_menus.h"
#include "player/shell/recent_menus.h"
#include "player/shell/ui_scale.h"
#include "player/shell/workspace.h"
#include "player/widgets/handlers.h"
#include "player/widgets/shown_messages.h"

#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QMenuBar>
#include <QShortcut>

#include <utility>

namespace {

// Each with its title. Names are those of commands, or of the menus of files in recent_menus.h.
// clang-format off
const std::pair<std::string, command_menu> menus[]{
    {"mi_file",
     {"add_layer", "add_recent", "-",
      "new_composition", "-",
      "open_composition", "open_recent", "open_unsaved", "save_composition", "save_composition_as", "-",
      "export_composition_as", "-",
      "execute_cmdfile", "-",
      "save_screen_as", "save_frame_as", "save_mask_as_image", "-",
      "save_layer_as", "save_mask_as_sequence", "-",
      "mail_screen_as_jpeg", "mail_screen_as_png", "-",
      "mail_mask_as_jpeg", "mail_mask_as_png", "-",
      "mail_frame_as_jpeg", "mail_frame_as_png", "-",
      "exit"}},
    {"mi_edit",
     {"undo", "-",
      "clipboard_copy_layer", "clipboard_copy_frame", "clipboard_copy_cc", "clipboard_copy_layer_as_nk", "-",
      "clipboard_copy_mask", "clipboard_copy_screen", "-",
      "clipboard_paste", "clipboard_paste_frame", "clipboard_paste_image", "-",
      "layer_select_up", "layer_select_down", "-",
      "layer_select_first", "layer_select_last", "-",
      "layer_select_all", "layer_select_none", "-",
      "layer_select_group", "layer_assign_group", "-",
      "new_adjustment_layer", "new_brush_layer", "new_brush_sequence_layer", "new_text_layer", "-",
      "clear_canvas", "-",
      "workarea_set_begin", "workarea_set_end", "workarea_set_to_selection", "-",
      "timeline_fit_all_layers", "timeline_trim_to_workarea", "-",
      "update_all_layers", "cache_clear", "toggle_disable_caching_globally", "-",
      "toggle_automatic_preload", "preload_all_layers", "cache_stop_preload"}},
    {"mi_view",
     {"toggle_fullscreen", "-",
      "toggle_timeline", "toggle_layer_stack", "toggle_infobar", "toggle_property_panel", "toggle_pv_pixel_info", "-",
      "toggle_mask", "toggle_grid", "toggle_vsync", "-",
      "reset_pan_and_zoom", "increase_zoom_factor", "decrease_zoom_factor", "-",
      "resize_window_to_fit", "-",
      "channel_r", "channel_g", "channel_b", "channel_a", "channel_l", "-",
      "channel_r_mode", "channel_g_mode", "channel_b_mode"}},
    {"mi_play",
     {"play_forward", "play_backward", "toggle_pause", "reverse_playback_direction", "-",
      "next_frame", "prev_frame", "-",
      "first_frame", "last_frame", "-",
      "toggle_repeat", "-",
      "increase_fps", "decrease_fps", "-",
      "toggle_continue_playback_after_drag"}},
    {"mi_layer",
     {"layer_go_to_begin", "layer_go_to_end", "layer_go_to_in", "layer_go_to_out", "-",
      "layer_align_begin", "layer_align_end", "layer_align_in", "layer_align_out", "layer_position_after", "-",
      "layer_set_in_at_current", "layer_set_out_at_current", "-",
      "layer_move_selected_up", "layer_move_selected_down", "layer_shift_left", "layer_shift_right", "-",
      "layer_duplicate", "layer_duplicate_and_split", "-",
      "expand_into_layers", "add_other_stereo_view", "-",
      "layer_resize_to_timeline", "layer_resize_to_workarea", "-",
      "layer_update_frame", "layer_update_modified", "layer_toggle_autoupdate", "layer_rescan_sequence", "layer_watch_sequence", "-",
      "layer_preload_into_cache", "layer_remove_from_cache", "layer_toggle_disablecache", "-",
      "embed_layer", "-",
      "layer_replace_with", "layer_replace_with_previous", "layer_replace_with_next", "-",
      "open_containing_folder", "-",
      "reset_layer_position", "-",
      "layer_half_width_left", "layer_half_width_right", "layer_half_height_up", "layer_half_height_down", "-",
      "layer_move_left", "layer_move_right", "layer_move_up", "layer_move_down", "-",
      "layer_delete_selected"}},
    {"mi_help",
     {"help_about"}},
};
// clang-format on

// The keys of entries come here, too.
void run_command(const std::string& name)
{
    const command_messages_shown messages;
    execute_command(pressed_command(name));
}

// While somebody walks through it by keyboard, arrows and letters aren't the keys of commands. Whoever
// presses one with Ctrl is done with the menus.
class keyboard_menu_bar final : public QMenuBar
{
    bool event(QEvent* event) override
    {
        if (event->type() != QEvent::ShortcutOverride || !hasFocus()) return QMenuBar::event(event);
        const Qt::KeyboardModifiers held = static_cast<QKeyEvent*>(event)->modifiers();
        if (held & Qt::ControlModifier)
            view_widget()->setFocus(); // which gets the key
        else if (held)
            return QMenuBar::event(event);
        event->accept();
        return true;
    }
};

// An action that shows at any time what its command would do now.
struct command_entry {
    std::string command;
    QAction* action;
    void refresh() const
    {
        action->setText(menu_text(command_label(command)));
        action->setEnabled(command_is_enabled(command));
        action->setChecked(command_is_checked(command));
    }
};

command_entry add_command(QMenu& menu, const std::string& name)
{
    QAction* const action = menu.addAction(menu_text(command_label(name)), [name] { run_command(name); });
    action->setShortcut(key_for_command(name));
    action->setCheckable(command_is_checkable(name));
    return {name, action};
}

void add_menu(QMenuBar& bar, const std::string& title, const command_menu& names)
{
    auto* const menu =
        new player_menu("&" + menu_text(translate(title)), &bar); // opens with Alt and its first letter
    bar.addMenu(menu);
    menu->setStyleSheet(menu_style());
    std::vector<command_entry> entries;
    for (const std::string& name : names) {
        if (name == "-")
            menu->addSeparator();
        else if (QMenu* const files = make_recent_menu(name, menu))
            menu->addMenu(files);
        else
            entries.push_back(add_command(*menu, name));
    }
    QObject::connect(menu, &QMenu::aboutToShow, [entries] {
        ui::cancel_focus(); // as any click beside a field does
        for (const command_entry& entry : entries)
            entry.refresh();
    });
}

} // namespace

QWidget* make_menu_bar()
{
    auto* const row = new QWidget;
    auto* const layout = new QHBoxLayout(row);
    layout->setContentsMargins(0, 0, math::truncated(15 * ui_scale_factor()), 0);
    auto* const bar = new keyboard_menu_bar;
    bar->setStyleSheet("QMenuBar::item {background-color: rgb(48, 48, 48)}"
                       "QMenuBar::item:selected {background-color: rgb(59, 169, 161); color: rgb(0, 0, 0)}");
    for (const auto& [title, names] : menus)
        add_menu(*bar, title, names);
    QObject::connect(new QShortcut(Qt::Key_F10, row), &QShortcut::activated, bar,
                     [bar] { bar->setActiveAction(bar->actions().constFirst()); });
    layout->addWidget(bar);
    layout->addStretch(); // for the menus, where a desktop shows them in its panel
    layout->addWidget(new QLabel("Workspace:"));
    layout->addWidget(new workspace_combo_box(row));
    return row;
}
