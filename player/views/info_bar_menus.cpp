/*
 * Fills popup menus from the document's current state and lets the callback of the chosen item
 * write the new value straight back. The callbacks hold references to the document or to the
 * caller's variable, and show_aspect_menu reads a local that they set as soon as show_menu is
 * over, so they have to run before that call returns. One table of counters serves both the
 * counter menu and the hint, which keeps their names in step.
 */
#include "player/views/info_bar.h"

#include "player/base/format_message.h"
#include "player/base/messages.h"
#include "player/base/printed.h"
#include "player/commands/key_bindings.h"
#include "player/document/shell_services.h"
#include "player/media/frame_cache.h"
#include "player/widgets/window_layout.h"

#include <cmath>
#include <iterator>

namespace {

using jiv::state;

std::u16string percent(int value)
{
    return wide_printed("%d%%", value);
}

using enum state::counter_type_t;

struct counter_name {
    state::counter_type_t kind;
    const char* key;
};
constexpr counter_name counter_names[] = {
    {frame, "tc_frame"},
    {timecode, "tc_timecode"},
    {frame_from_name, "tc_frame_from_name"},
    {embedded_frame, "tc_embedded_frame"},
    {embedded_timecode, "tc_embedded_timecode"},
    {embedded_timecode2, "tc_embedded_timecode2"},
    {embedded_keycode, "tc_embedded_keycode"},
};

constexpr double aspects[] = {0.8888889, 0.9, 0.9375,    1.0,       1.0666667, 1.1111111,
                              1.125,     1.2, 1.3333333, 1.4222222, 1.5,       2.0};

// The picture as a television would show it.
struct television {
    const char* key;
    double zoom;
    double aspect;
};
constexpr television televisions[] = {
    {"pv_zcm_hd720_ntsc", 0.5, 1.1111},
    {"pv_zcm_hd720_pal", 0.6, 0.9375},
    {"pv_zcm_hd1080_ntsc", 0.34, 1.1111},
    {"pv_zcm_hd1080_pal", 0.4, 0.9375},
};

} // namespace

void show_frame_drop_menu(state& document)
{
    const bool drops = document.can_drop_frames();
    jiv::shell.show_menu({menu_choice(translate("pv_fps_can_drop_frames"), 1, drops,
                                      [&] { document.can_drop_frames_ = true; }),
                          menu_choice(translate("pv_fps_cannot_drop_frames"), 1, !drops,
                                      [&] { document.can_drop_frames_ = false; })});
}

void show_memory_menu(state& document)
{
    document.set_memory_preset(document.memory_preset()); // the cache may have been told something else
    popup_menu menu;
    for (int i = 0; i < 5; ++i) {
        // Preset i stands for 10 * (i + 1) percent: preset 0 reads 10%, preset 4 reads 50%. The
        // callback copies i, since the loop goes on to change it.
        const int free = 10 * (i + 1);
        menu.push_back(menu_choice(percent(free), 1, free == preload_free_memory_percent(),
                                   [&document, i] { document.set_memory_preset(i); }));
    }
    jiv::shell.show_menu(menu);
}

void show_zoom_menu(state& document)
{
    popup_menu menu;
    for (const int zoom : {25, 50, 100, 200, 400}) {
        // The factors 0.25 to 4 are exact in binary, so == is enough to find the current one. A
        // zoom between them, such as 0.34, leaves these items unmarked.
        const double factor = zoom / 100.0;
        menu.push_back(menu_choice(percent(zoom), 1, document.zoom() == factor,
                                   [&document, factor] { document.set_zoom(factor); }));
        menu.back().key = key_for_command("zoom=" + std::to_string(zoom));
    }
    menu.push_back({});
    menu.push_back({translate("pv_zcm_fit_window"), fit_zoom_to_window});
    menu.push_back({translate("pv_zcm_fit_mask"), fit_zoom_to_mask});
    for (std::size_t i = 0; i < std::size(televisions); ++i) {
        // The entries come in pairs, so a separator goes before entries 0 and 2.
        if (i % 2 == 0) menu.push_back({});
        const television& shown = televisions[i];
        // What shown refers to lies in the static table, so the callback still finds its own entry
        // after the loop has moved on.
        menu.push_back({translate(shown.key), [&] {
                            document.set_zoom(shown.zoom);
                            document.set_aspect(shown.aspect);
                            document.mask_transforms_enabled_ = false;
                        }});
    }
    jiv::shell.show_menu(menu);
}

bool show_aspect_menu(double& aspect, int width, int height, state& document)
{
    bool chosen = false;
    popup_menu menu;
    for (const double value : aspects) {
        // A small difference still counts as equal: the 1.1111 that a television item sets marks
        // 1.1111111 here.
        menu.push_back(
            menu_choice(wide_printed("%.3f", value), 1, std::abs(value - aspect) < 0.001, [&, value] {
                aspect = value;
                chosen = true;
            }));
    }
    // A default belongs to a picture size, so without one there is no such item. Its callback
    // stores the present aspect and leaves chosen false, because the caller's aspect hasn't
    // changed.
    if (width > 0 && height > 0) {
        menu.push_back({});
        menu.push_back({format_message(translate("pvm_set_default_aspect"), aspect, width, height),
                        [&] { document.set_default_aspect(width, height, aspect); }});
    }
    jiv::shell.show_menu(menu);
    return chosen;
}

void show_counter_menu(state::counter_type_t& counter)
{
    popup_menu menu;
    for (const counter_name& name : counter_names)
        menu.push_back(menu_choice(translate(name.key), 1, counter == name.kind,
                                   [&counter, kind = name.kind] { counter = kind; }));
    jiv::shell.show_menu(menu);
}

std::u16string counter_hint(state::counter_type_t counter)
{
    // A kind that the table doesn't list gets the general text alone.
    for (const counter_name& name : counter_names)
        if (name.kind == counter) return translate(name.key) + u"\n\n" + translate("pv_timecode");
    return translate("pv_timecode");
}
