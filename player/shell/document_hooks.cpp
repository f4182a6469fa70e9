#include "player/shell/document_hooks.h"

#include "player/document/shell_services.h"
#include "player/shell/color_choice.h"
#include "player/shell/heartbeat.h"
#include "player/shell/main_window.h"
#include "player/shell/pixel_readout.h"
#include "player/shell/popup_menus.h"
#include "player/shell/ui_scale.h"
#include "player/shell/window_areas.h"
#include "player/widgets/clipboard.h"

#include <QGuiApplication>

namespace {

// What Qt remembers of the keyboard is as old as the last event.
bool is_key_held(jiv::modifier_key key)
{
    const Qt::KeyboardModifiers held = QGuiApplication::queryKeyboardModifiers();
    switch (key) {
    case jiv::modifier_key::shift:
        return held & Qt::ShiftModifier;
    case jiv::modifier_key::ctrl:
        return held & Qt::ControlModifier;
    case jiv::modifier_key::alt:
        return held & Qt::AltModifier;
    case jiv::modifier_key::meta:
        return held & Qt::MetaModifier;
    }
    return false;
}

} // namespace

void connect_document()
{
    jiv::shell.ui_scale = ui_scale_factor;
    jiv::shell.full_screen = main_window_is_full_screen;
    jiv::shell.window_active = main_window_is_active;
    jiv::shell.key_held = is_key_held;
    jiv::shell.request_repaint = request_repaint;
    jiv::shell.wake = wake;
    jiv::shell.show_menu = show_popup_menu;
    jiv::shell.choose_color = choose_color_dialog;
    jiv::shell.clipboard_color = [](lib::color& color) {
        const std::optional<lib::color> held = clipboard_get_color();
        color = held.value_or(color);
        return held.has_value();
    };
    jiv::shell.caching_switched = [](bool on) {
        areas().option_bar.show_button(option_area::preload_button, on);
    };
    jiv::shell.composition_path = [] { return current_composition_path(); };

    draw_pixel_readout = draw_pixel_values;
}
