#pragma once

// The commands, one function for each family. They are registered before anything looks for one.
void register_application_commands();
void register_field_commands();
void register_playback_commands();
void register_view_commands();

void register_player_commands();
