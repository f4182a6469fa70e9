#include "player/shell/commands.h"

void register_player_commands()
{
    register_application_commands();
    register_field_commands();
    register_playback_commands();
    register_view_commands();
    register_layer_commands();
    register_layer_edit_commands();
    register_layer_source_commands();
    register_save_commands();
    register_composition_commands();
    register_window_commands();
    register_clipboard_commands();
    register_desktop_commands();
}
