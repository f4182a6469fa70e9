#pragma once

#include "player/base/command_messages.h"

#include <functional>
#include <string>
#include <type_traits>
#include <utility>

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
// one; a script's save fails then.
std::string pressed_command(const std::string& command);

// An empty name is none, and noted as a failed file: scripts pass it when a variable isn't set, and as a path
// it would be the current folder.
inline bool is_file_name(const std::string& path)
{
    if (path.empty()) note_failed_file();
    return !path.empty();
}

// Around what a command does with files and pictures: a failure that it throws is noted, too.
template <class Work>
auto noting_failure(Work work)
{
    return [work]<class... Arguments>(Arguments &&
                                      ... arguments) requires std::is_invocable_v<const Work&, Arguments...>
    {
        try {
            std::invoke(work, std::forward<Arguments>(arguments)...);
        } catch (...) {
            note_failed_file();
            throw;
        }
        return true;
    };
}
