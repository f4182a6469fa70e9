#include "platform/keyboard.h"

#include "platform/library.h"

#include <string>
#include <type_traits>

namespace {

// The X library, loaded when it's needed: a render node has none to link with. The connection stays open.
struct x_keyboard {
    x_keyboard()
    {
        std::string error;
        void* const library = platform::open_library("libX11.so.6", error);
        if (!library) return;
        const auto load = [&](auto& function, const char* name) {
            function =
                reinterpret_cast<std::decay_t<decltype(function)>>(platform::find_in_library(library, name));
            return function != nullptr;
        };
        void* (*open_display)(const char* name);
        if (load(open_display, "XOpenDisplay") && load(count_events, "XPending") &&
            load(take_event, "XNextEvent") && load(refresh, "XRefreshKeyboardMapping") &&
            load(symbol_of, "XkbKeycodeToKeysym") && load(ask_keys, "XQueryKeymap"))
            display = open_display(nullptr);
        if (!display) return;
        symbol_of(display, 0, 0, 0); // has the library ask for events, and the next line sends that
        count_events(display);
    }

    // The user may have changed the keyboard's layout; all windows are told of it.
    void read_events() const
    {
        union {
            int type;
            long whole[24];
        } event;
        constexpr int mapping_notify = 34;
        while (count_events(display) > 0) {
            take_event(display, &event);
            if (event.type == mapping_notify) refresh(&event);
        }
    }

    void* display = nullptr;
    int (*count_events)(void* display) = nullptr;
    int (*take_event)(void* display, void* event) = nullptr;
    int (*refresh)(void* event) = nullptr;
    unsigned long (*symbol_of)(void* display, unsigned char code, int layout, int level) = nullptr;
    int (*ask_keys)(void* display, char bits[32]) = nullptr;
};

const x_keyboard& the_keyboard()
{
    static const x_keyboard only;
    return only;
}

} // namespace

int platform::character_without_shift(std::uint32_t scan_code, std::uint32_t modifiers)
{
    const x_keyboard& keyboard = the_keyboard();
    if (!keyboard.display || scan_code > 255) return 0;
    keyboard.read_events();
    const int layout = modifiers >> 13 & 3; // the user may have several
    const unsigned long symbol =
        keyboard.symbol_of(keyboard.display, static_cast<unsigned char>(scan_code), layout, 0);
    constexpr unsigned long tab = 0xff09;
    if (symbol == tab) return '\t';
    if (symbol >= 'a' && symbol <= 'z') return static_cast<int>(symbol - 'a' + 'A');
    return symbol >= ' ' && symbol <= '~' ? static_cast<int>(symbol) : 0;
}

bool platform::is_key_down(std::uint32_t scan_code)
{
    const x_keyboard& keyboard = the_keyboard();
    if (!keyboard.display || scan_code > 255) return true;
    char bits[32]{};
    keyboard.ask_keys(keyboard.display, bits);
    return bits[scan_code / 8] >> scan_code % 8 & 1;
}
