#include "player/shell/document_hooks.h"

#include "player/base/version.h"
#include "player/commands/command_table.h"
#include "player/document/shell_services.h"
#include "player/export/lookup_export.h"
#include "player/export/lookup_import.h"
#include "player/fields/layer_fields.h"
#include "player/movies/audio_output.h"
#include "player/net/http_server.h"
#include "player/shell/application.h"
#include "player/shell/color_choice.h"
#include "player/shell/file_dialogs.h"
#include "player/shell/heartbeat.h"
#include "player/shell/held_keys.h"
#include "player/shell/main_window.h"
#include "player/shell/pixel_readout.h"
#include "player/shell/popup_menus.h"
#include "player/shell/small_dialogs.h"
#include "player/shell/ui_scale.h"
#include "player/shell/view.h"
#include "player/shell/window_areas.h"
#include "player/views/render_frame.h"
#include "player/widgets/clipboard.h"

namespace {

// A browser waits for the current frame.
bool serve_picture()
{
    static views::shown_moment moment; // whose frames are being read for it
    return http_serve_image_requests([](int width, int height, bool whole) {
        auto picture = views::render_current_frame(jiv::document(), moment, width, height, whole);
        if (picture) moment = {};
        return picture;
    });
}

} // namespace

void connect_document()
{
    jiv::shell.version = [] { return std::string(version_number); };
    jiv::shell.ui_scale = ui_scale_factor;
    jiv::shell.has_window = [] { return main_window() && !is_without_display(); };
    jiv::shell.full_screen = main_window_is_full_screen;
    jiv::shell.window_active = main_window_is_active;
    jiv::shell.key_held = is_key_held;
    watch_keys();
    jiv::shell.request_repaint = request_repaint;
    jiv::shell.wake = wake;
    jiv::shell.show_menu = show_popup_menu;
    jiv::shell.choose_color = choose_color_dialog;
    jiv::shell.clipboard_color = [](lib::color& color) {
        const std::optional<lib::color> held = clipboard_get_color();
        color = held.value_or(color);
        return held.has_value();
    };
    jiv::shell.edit_text = edit_text_dialog;
    jiv::shell.choose_font = choose_font_dialog;
    jiv::shell.choose_lookup_table = show_import_lookup_table_dialog;
    jiv::shell.name_lookup_table = show_export_lookup_table_dialog;
    import_lookup_table_hook = import_lookup_table;
    export_lookup_table_hook = export_lookup_table;
    jiv::shell.choose_ocio_settings = ocio_settings_dialog;
    jiv::shell.caching_switched = [](bool on) {
        areas().option_bar.show_button(option_area::preload_button, on);
    };
    jiv::shell.window_pixel = window_pixel_at;
    jiv::shell.remember_picked_color = remember_picked_color;
    jiv::shell.toggle_full_screen = toggle_full_screen;
    jiv::shell.sound_output_is_open = audio_output_is_open;
    jiv::shell.open_sound_output = [](bool on) { on ? audio_output_open() : audio_output_close(); };

    jiv::shell.http_port = http_port;
    jiv::shell.set_http_port = set_http_port;
    jiv::shell.http_is_listening = http_is_listening;
    jiv::shell.http_toggle_listening = [] { execute_command("http_toggle"); }; // which tells what fails
    http_image_requested = wake;
    add_heartbeat_job(serve_picture);

    draw_pixel_readout = draw_pixel_values;
}
