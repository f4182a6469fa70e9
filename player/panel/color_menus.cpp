#include "player/panel/color_menus.h"

#include "player/base/messages.h"
#include "player/base/usage.h"
#include "player/document/shell_services.h"
#include "player/image/color_encoding.h"
#include "player/widgets/clipboard.h"

#include <algorithm>
#include <cmath>

namespace {

using colors = std::array<double, 3>; // linear: blue, green, red

colors linear_channels(lib::color color)
{
    return {img::srgb_to_linear(color.blue / 255.), img::srgb_to_linear(color.green / 255.),
            img::srgb_to_linear(color.red / 255.)};
}

lib::color encoded(const colors& linear)
{
    const auto byte = [&](std::size_t channel) {
        return static_cast<std::uint8_t>(
            std::clamp(math::nearest(img::linear_to_srgb(linear[channel]) * 255), 0, 255));
    };
    return {255, byte(2), byte(1), byte(0)};
}

struct line {
    double lift, gain;
};

double black_point(line of)
{
    const double slope = of.gain - of.lift;
    return std::abs(slope) < 0.01 ? 0 : -of.lift / slope;
}

double white_point(line of)
{
    const double slope = of.gain - of.lift;
    return std::abs(slope) < 0.01 ? 1 : (1 - of.lift) / slope;
}

line line_between(double black, double white)
{
    const double distance = white - black;
    if (std::abs(distance) < 0.01) return {0, 1};
    return {-black / distance, (1 - black) / distance};
}

// What users choose a colour for: how it follows from the correction, and the correction from it.
struct pick {
    const char* choose_key;
    const char* paste_key;
    double (*from)(line now);
    line (*with)(line now, double chosen);
    bool sets_lift, sets_gain;
};
const pick shadow{"panel.set_shadow_color",
                  "panel.paste_shadow_color",
                  [](line now) { return now.lift; },
                  [](line now, double chosen) {
                      return line{chosen, now.gain};
                  },
                  true,
                  false};
const pick highlight{"panel.set_highlight_color",
                     "panel.paste_highlight_color",
                     [](line now) { return now.gain; },
                     [](line now, double chosen) {
                         return line{now.lift, chosen};
                     },
                     false,
                     true};
const pick black{"panel.set_black_point",
                 "panel.paste_black_point",
                 black_point,
                 [](line now, double chosen) { return line_between(chosen, white_point(now)); },
                 true,
                 true};
const pick white{"panel.set_white_point",
                 "panel.paste_white_point",
                 white_point,
                 [](line now, double chosen) { return line_between(black_point(now), chosen); },
                 true,
                 true};

line line_of(const track_info& layer, int channel)
{
    return {layer.tf.lift(channel) / 1000., layer.tf.gain(channel) / 100.};
}

void apply(const pick& what, jiv::state& document, lib::color color)
{
    track_info* const layer = document.selected_layer(); // a dialog may have been open for long
    if (!layer) return;
    const colors chosen = linear_channels(color);
    for (int channel = 0; channel < 3; ++channel) {
        const line now = what.with(line_of(*layer, channel), chosen[channel]);
        if (what.sets_lift) layer->set_lift_channel(channel, math::nearest(now.lift * 1000));
        if (what.sets_gain) layer->set_gain_channel(channel, math::nearest(now.gain * 100));
    }
    if (what.sets_lift) layer->lift_linked = false;
    if (what.sets_gain) layer->gain_linked = false;
    usage.color_corrections_used = true;
}

void choose(const pick& what, jiv::state& document)
{
    const track_info* const layer = document.selected_layer();
    if (!layer) return;
    lib::color color = encoded(
        {what.from(line_of(*layer, 0)), what.from(line_of(*layer, 1)), what.from(line_of(*layer, 2))});
    if (jiv::shell.choose_color(color)) apply(what, document, color);
}

void add_pick(popup_menu& menu, const pick& what, jiv::state& document)
{
    menu.push_back({});
    menu.push_back({translate(what.choose_key), [&] { choose(what, document); }});
    menu.push_back({.text = translate(what.paste_key),
                    .action =
                        [&] {
                            if (const auto color = clipboard_get_color()) apply(what, document, *color);
                        },
                    .enabled = clipboard_get_color().has_value()});
}

// Gamma is stored as an exponent x 100. A middle grey of 128 stays what it is with 100.
const double middle = img::srgb_to_linear(128 / 255.);

void choose_midtone(jiv::state& document)
{
    const track_info* layer = document.selected_layer();
    if (!layer) return;
    const auto shown = [&](int channel) { return std::pow(middle, layer->tf.gamma(channel) / 100.); };
    lib::color color = encoded({shown(0), shown(1), shown(2)});
    if (!jiv::shell.choose_color(color)) return;
    track_info* const target = document.selected_layer();
    if (!target) return;
    const colors chosen = linear_channels(color);
    for (int channel = 0; channel < 3; ++channel) {
        const double value = chosen[channel];
        const int gamma = value == 0 ? 10000 : math::nearest(100 * std::log(value) / std::log(middle));
        target->set_gamma_channel(channel, std::max(1, gamma)); // 0 would turn the channel white
    }
    target->update_gamma_linked();
}

using set_channel = void (track_info::*)(int channel, std::int32_t stored);

popup_menu menu_with_reset(ui_edit_field& field, jiv::state& document, const char* text_key, set_channel set,
                           std::int32_t neutral)
{
    popup_menu menu;
    field.add_context_menu(menu);
    menu.push_back({translate(text_key), [&document, set, neutral] {
                        if (track_info* const layer = document.selected_layer()) (layer->*set)(-1, neutral);
                    }});
    return menu;
}

} // namespace

void show_lift_menu(ui_edit_field& field, jiv::state& document)
{
    popup_menu menu = menu_with_reset(field, document, "panel.reset_lift", &track_info::set_lift_channel, 0);
    add_pick(menu, shadow, document);
    add_pick(menu, black, document);
    jiv::shell.show_menu(menu);
}

void show_gamma_menu(ui_edit_field& field, jiv::state& document)
{
    popup_menu menu =
        menu_with_reset(field, document, "panel.reset_gamma", &track_info::set_gamma_channel, 100);
    menu.push_back({});
    menu.push_back({translate("panel.set_midtone_color"), [&] { choose_midtone(document); }});
    jiv::shell.show_menu(menu);
}

void show_gain_menu(ui_edit_field& field, jiv::state& document)
{
    popup_menu menu =
        menu_with_reset(field, document, "panel.reset_gain", &track_info::set_gain_channel, 100);
    add_pick(menu, highlight, document);
    add_pick(menu, white, document);
    jiv::shell.show_menu(menu);
}
