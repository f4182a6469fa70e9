#pragma once

#include <string>

// The commands, one function for each family. They are registered before anything looks for one.
void register_application_commands();
void register_field_commands();
void register_playback_commands();
void register_view_commands();
void register_layer_commands();
void register_layer_edit_commands();
void register_layer_source_commands();
void register_save_commands();
void register_composition_commands();
void register_window_commands();
void register_clipboard_commands();
void register_desktop_commands();

void register_player_commands();

// Whether a word only counts when the program starts, such as "--attach".
bool is_heard_at_start(const std::string& word);

// What a key runs that is bound to a command. Somebody who saves a composition without a name is asked for
// one; a script's save does nothing then.
std::string pressed_command(const std::string& command);

// Whether a file couldn't be opened or saved. Scripts see it in the program's exit status.
bool has_failed_file();
void note_failed_file();
