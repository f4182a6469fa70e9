#include "platform/console.h"
#include "platform/system.h"
#include "player/base/command_messages.h"
#include "player/commands/command_table.h"
#include "player/media/frame_cache.h"
#include "player/net/http_server.h"
#include "player/shell/command_line.h"
#include "player/shell/commands.h"
#include "player/shell/file_dialogs.h"
#include "player/shell/main_window.h"

#include <cstdio>

namespace {

bool set_size(const std::string& argument)
{
    constexpr int longest_side = 65536;
    int width, height;
    if (std::sscanf(argument.c_str(), "%d,%d", &width, &height) != 2) return false;
    if (width > longest_side || height > longest_side || !img::checked_image_size(width, height, 4))
        return false;
    set_window_size(width, height);
    return true;
}

bool set_transient_to(const std::string& argument)
{
    int on;
    if (std::sscanf(argument.c_str(), "%d", &on) != 1 || on < 0 || on > 1) return false;
    set_transient(on);
    return true;
}

auto send_to_file(std::FILE* stream)
{
    return [stream](const std::string& path) {
        flush_printed();
        const int error = platform::redirect_stream(stream, path);
        if (error == 0) return true;
        report_create_error(path, error, platform::error_text(error));
        note_failed_file();
        return true;
    };
}

bool print(const std::string& text)
{
    std::puts(text.c_str());
    return true;
}

void choose_command_file()
{
    std::string path;
    if (open_command_file_dialog(path)) run_command_file(path);
}

} // namespace

void register_application_commands()
{
    register_commands({
        {"execute_cmdfile", "Opens the Execute Command File dialog", choose_command_file},
        {"cmdfile=filename", "Execute the commands from 'filename'",
         [](const std::string& path) { return run_command_file(path), true; }},
        {"window_size=W,H", "Set window size to W,H", set_size},
        {"stdout=filename", "Set standard output to 'filename'", send_to_file(stdout)},
        {"stderr=filename", "Set standard error to 'filename'", send_to_file(stderr)},
        {"print=string",
         "Prints 'string', replacing field references of the form %{scope:field}\n  with their values",
         print},
        {"cache_clear", "Clear all cache", flush_frame_cache},
        {"cache_stop_preload", "Stops preloading a layer", &jiv::state::stop_preload},
        {"http_start", "Start HTTP server", http_start_listening},
        {"http_stop", "Stop HTTP server", http_stop_listening},
        {"http_toggle", "Toggle HTTP server", http_toggle_listening},
        {"exit", "Exit Zantor Player", request_exit},
        {"transient", "An alias for --transient=1", [] { set_transient(true); }},
        {"transient={0,1}", "When 1, start in transient mode, that is, do not save settings on exit",
         set_transient_to},
    });
}
