#pragma once

#include "player/base/geometry.h"
#include "player/document/popup_menu.h"
#include "player/image/color.h"
#include "player/image/text_style.h"

#include <functional>
#include <string>

namespace jiv {

enum class modifier_key { shift, ctrl, alt, meta };

// What to take from a configuration of OpenColorIO. Empty names leave it to the configuration.
struct ocio_settings {
    std::string color_space;
    bool logarithmic = false; // how to read the colour space
    std::string display, view;
};

// What the document and everything above it ask of the window around them. The shell sets these at start; as
// they stand here, they answer for a program without a window.
struct shell_services {
    std::string (*version)() = [] { return std::string(); }; // of the program: "2.0"
    // Constants of the own-drawn interface are pixels at 96 DPI and grow by this factor.
    double (*ui_scale)() = [] { return 1.0; };
    bool (*has_window)() = [] { return false; }; // that somebody sees
    bool (*full_screen)() = [] { return false; };
    bool (*window_active)() = [] { return false; };
    bool (*key_held)(modifier_key key) = [](modifier_key) { return false; };
    // Any thread may call these two. The second is for work that goes on with the interface thread's next
    // turn.
    void (*request_repaint)() = [] {}; // something may look different now
    void (*wake)() = [] {};
    void (*show_menu)(const popup_menu& menu) = [](const popup_menu&) {};
    // False when no colour was chosen, or when there is none to paste.
    bool (*choose_color)(lib::color& color) = [](lib::color&) { return false; };
    bool (*clipboard_color)(lib::color& color) = [](lib::color&) { return false; };
    // Dialogs. False: their user has given up.
    bool (*edit_text)(std::u16string& text) = [](std::u16string&) { return false; };
    bool (*choose_font)(text_style& style) = [](text_style&) { return false; }; // family, size, bold, italic
    bool (*choose_lookup_table)(std::string& path) = [](std::string&) { return false; }; // to read
    bool (*name_lookup_table)(std::string& path) = [](std::string&) { return false; };   // to write
    bool (*choose_ocio_settings)(const std::string& path, ocio_settings& settings) =
        [](const std::string&, ocio_settings&) { return false; };
    // Lets the window live while something is read that a disk may never bring. `wait` takes milliseconds and
    // returns whether it's there. False: the user has given up. Null without a window.
    bool (*await_disk)(const std::string& path, const std::function<bool(int ms)>& wait) = nullptr;
    void (*open_sound)() = [] {}; // there is something to hear
    void (*caching_switched)(bool on) = [](bool) {};

    // What the preview needs of the window it is in.
    lib::color (*window_pixel)(math::point2<int> at) = [](math::point2<int>) {
        return lib::color{255, 0, 0, 0};
    };
    void (*remember_picked_color)(lib::color color) = [](lib::color) {}; // for "internal_copy_color"
    void (*toggle_full_screen)() = [] {};
    bool (*sound_output_is_open)() = [] { return false; };
    void (*open_sound_output)(bool on) = [](bool) {};

    int (*http_port)() = [] { return 8001; };
    void (*set_http_port)(int port) = [](int) {};
    bool (*http_is_listening)() = [] { return false; };
    void (*http_toggle_listening)() = [] {};
};
inline shell_services shell;

} // namespace jiv
