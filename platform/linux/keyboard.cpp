#include "platform/keyboard.h"

#include "platform/library.h"

// Loaded when it's needed: a render node has no X libraries to link with.

int platform::character_without_shift(std::uint32_t scan_code, std::uint32_t modifiers)
{
    std::string error;
    static void* const library = open_library("libX11.so.6", error);
    if (!library || scan_code > 255) return 0;
    static const auto open_display =
        reinterpret_cast<void* (*)(const char*)>(find_in_library(library, "XOpenDisplay"));
    static const auto read_events = reinterpret_cast<int (*)(void*)>(find_in_library(library, "XPending"));
    static const auto symbol_of = reinterpret_cast<unsigned long (*)(void*, unsigned char, int, int)>(
        find_in_library(library, "XkbKeycodeToKeysym"));
    if (!open_display || !read_events || !symbol_of) return 0;

    static void* const display = open_display(nullptr); // stays open
    if (!display) return 0;
    read_events(display); // the library learns from them that the user has changed the keyboard's layout
    const int layout = modifiers >> 13 & 3; // the user may have several
    const unsigned long symbol = symbol_of(display, static_cast<unsigned char>(scan_code), layout, 0);
    constexpr unsigned long tab = 0xff09;
    if (symbol == tab) return '\t';
    if (symbol >= 'a' && symbol <= 'z') return static_cast<int>(symbol - 'a' + 'A');
    return symbol >= ' ' && symbol <= '~' ? static_cast<int>(symbol) : 0;
}
