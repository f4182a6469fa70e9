#include "player/commands/command_table.h"
#include "player/shell/about_dialog.h"
#include "player/shell/commands.h"
#include "player/shell/main_window.h"
#include "player/shell/workspace.h"
#include "player/widgets/window_layout.h"

#include <algorithm>
#include <iterator>

namespace {

// Words that count before there are commands: the program looks for them when it starts.
void heard_at_start() {}

constexpr const char* start_words[] = {"attach", "use_existing_window", "try_existing_window", "attach_nf",
                                       "enable_cpu_render"};

} // namespace

bool is_heard_at_start(const std::string& word)
{
    return word.starts_with("--") && std::ranges::find(start_words, word.substr(2)) != std::end(start_words);
}

void register_window_commands()
{
    register_commands({
        {"toggle_fullscreen", "Toggle full screen mode", toggle_full_screen, always,
         main_window_is_full_screen},
        {"resize_window_to_fit", "Resize the window to fit the visible layers", fit_window_to_layers,
         window_in_normal_state},
        {"reset_pan_and_zoom", "Reset pan and zoom, or zoom to fit window if already reset",
         reset_pan_and_zoom},
        {"fit_to_mask", "Zoom to fit mask", fit_zoom_to_mask},

        {"help_about", "Open About window", show_about_dialog},
        {"classic-workspace", "~", [] { switch_workspace(classic_workspace); }},
        {"playback-workspace", "~", [] { switch_workspace(playback_workspace); }},

        {"attach", "Attach to an existing Zantor Player and pass it the rest of the command line",
         heard_at_start},
        {"use_existing_window", "An alias for --attach", heard_at_start},
        {"try_existing_window", "An obsolete alias for --attach", heard_at_start},
        {"attach_nf", "Same as --attach, but does not bring the window to the foreground", heard_at_start},
        {"enable_cpu_render", "Enable CPU GUI rendering", heard_at_start},
    });
}
