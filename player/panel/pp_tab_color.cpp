#include "player/base/usage.h"
#include "player/document/shell_services.h"
#include "player/media/stored_colors.h"
#include "player/panel/color_menus.h"
#include "player/panel/tabs.h"
#include "player/widgets/color_wheel.h"

#include <algorithm>
#include <cmath>

// Channels are 0 blue, 1 green, 2 red; -1 sets all.
struct color_correction {
    split_cc_value (track_info::*shown)() const;
    void (track_info::*set_stored)(int channel, std::int32_t stored);
    std::int32_t (*stored)(double shown);
    bool layer_record::*linked = nullptr; // the panel shows a single field

    double value(const track_info& layer, int channel) const
    {
        const split_cc_value all = (layer.*shown)();
        return channel == 0 ? all.blue : channel == 2 ? all.red : all.green;
    }
    void set(track_info& layer, int channel, double value) const
    {
        (layer.*set_stored)(channel, stored(value));
        usage.color_corrections_used = true;
    }
};

namespace {

using T = track_info;

const color_correction exposure{&T::exposure_rgb, &T::set_exposure_channel, stored_times<100>,
                                &T::exposure_linked};
const color_correction brightness{&T::brightness_rgb, &T::set_brightness_channel, stored_times<10>,
                                  &T::brightness_linked};
const color_correction contrast{&T::contrast_rgb, &T::set_contrast_channel, stored_times<100>,
                                &T::contrast_linked};
const color_correction hue{&T::hue_rgb, &T::set_hue_channel, normalize_hue, &T::hue_linked};
const color_correction saturation{&T::saturation_rgb, &T::set_saturation_channel, stored_saturation,
                                  &T::saturation_linked};

// What the wheel edits, one at a time, and how it shows that.
struct wheel_setting {
    color_correction what;
    double (*component)(double shown);
    double (*shown)(double component);
    void (*show_menu)(ui_edit_field& field, jiv::state& document);
};
const wheel_setting wheel_settings[] = {
    {{&T::lift_rgb, &T::set_lift_channel, stored_times<1000>},
     [](double lift) { return lift * 10; },
     [](double component) { return component / 10; },
     show_lift_menu},
    {{&T::inverse_gamma_rgb, &T::set_gamma_channel, stored_gamma},
     [](double gamma) { return std::log(gamma); },
     [](double component) { return std::exp(component); },
     show_gamma_menu},
    {{&T::gain_rgb, &T::set_gain_channel, stored_times<100>},
     [](double gain) { return gain - 1; },
     [](double component) { return component + 1; },
     show_gain_menu},
};

} // namespace

img::color_fp pp_tab_color::wheel_color() const
{
    const track_info* const layer = std::as_const(document_).selected_layer();
    if (!layer) return {};
    const wheel_setting& setting = wheel_settings[wheel_target_];
    const auto component = [&](int channel) {
        return static_cast<float>(setting.component(setting.what.value(*layer, channel)));
    };
    return {1, component(2), component(1), component(0)};
}

void pp_tab_color::set_wheel_color(const img::color_fp& color)
{
    track_info* const layer = document_.selected_layer();
    if (!layer) return;
    const wheel_setting& setting = wheel_settings[wheel_target_];
    const float components[] = {color.blue, color.green, color.red};
    for (int channel = 0; channel < 3; ++channel)
        setting.what.set(*layer, channel, setting.shown(components[channel]));
}

// One field for all channels, or one for each; the latter always for what the wheel edits.
void pp_tab_color::add_channel_row(double distance, const color_correction& what, const number& look,
                                   int wheel)
{
    constexpr lib::color bar_colors[] = {{255, 75, 165, 255}, {255, 75, 255, 75}, {255, 235, 75, 75}};
    const auto value = [&](int channel) {
        return of_layer<double>(
            [what, channel](const track_info& layer) { return what.value(layer, channel); },
            [what, channel](track_info& layer, double shown) { what.set(layer, channel, shown); },
            look.reset_to);
    };
    down(distance);
    std::vector<field_ptr> fields;
    bound_value<bool> split{[] { return true; }, nullptr};
    if (const auto linked = what.linked) {
        split = of_layer<bool>([linked](const track_info& layer) { return !(layer.*linked); },
                               [linked](track_info& layer, bool apart) { layer.*linked = !apart; });
        fields.push_back(add_number(0, value(-1), look));
        fields.back()->set_visible_fn([split] { return !split.get(); });
        set_joined(*fields.back(), {value(2), value(1), value(0)});
    }
    const int third = (column.width - 2) / 3;
    for (int channel = 2; channel >= 0; --channel) {
        const field_ptr field =
            add_number(0, value(channel), look, {column.x + (1 - channel) * (third + 1), third});
        field->set_bar_color(bar_colors[channel]);
        field->set_visible_fn(split.get);
        if (wheel >= 0) {
            field->set_read_only_fn([this, wheel] { return wheel_target_ != wheel; });
            field->set_context_menu_fn([&document = document_, &field = *field,
                                        show = wheel_settings[wheel].show_menu] { show(field, document); });
        }
        fields.push_back(field);
    }
    add_reset_button(
        fields, wheel < 0 ? std::function<void()>() : [this, wheel] { wheel_target_ = wheel; });
    if (what.linked) add_split_box("split_color", split);
}

pp_tab_color::pp_tab_color(jiv::state& document) : pp_group(document)
{
    column = {scaled(-9), scaled(122)};
    const std::function<bool()> any_layer = enabled;
    enabled = layer_is([](const track_info& layer) { return !layer.tf.disable_cc(); });

    add_label(12, "panel.exposure_softclip");
    add_channel_row(20, exposure, {"%+.2f", {-10, 10}, {0.25, 0.05}});
    add_reset_button(
        {add_number(24,
                    of_layer<double>([](const track_info& layer) { return layer.tf.soft_clip() / 100.; },
                                     [](track_info& layer, double shown) {
                                         layer.set_soft_clip(std::max(0, stored_times<100>(shown)));
                                         usage.color_corrections_used = true;
                                     }),
                    {"%.2f", {0, 5}, {0.25, 0.05}})});
    add_label(24, "panel.temperature");
    add_reset_button(
        {add_number(20,
                    of_layer<double>([](const track_info& layer) { return layer.tf.temperature(); },
                                     [](track_info& layer, double kelvin) {
                                         layer.set_temperature(math::truncated(kelvin));
                                         usage.color_corrections_used = true;
                                     }),
                    {"%.0f", {1000, 15000}, {100, 10}, 6600})});

    down(28);
    for (const auto& [wheel, text_key] :
         {std::pair{0, "panel.lift"}, {1, "panel.gamma"}, {2, "panel.gain"}}) {
        const int x = math::truncated((wheel - 1) * 45 * jiv::shell.ui_scale() + column.x);
        add(std::make_shared<ui_tab_label>(
            x, down(0), text_key, enabled, [this, wheel = wheel] { return wheel_target_ == wheel; },
            [this, wheel = wheel](bool) { wheel_target_ = wheel; }));
    }
    const auto color = [this] { return wheel_color(); };
    const auto set_color = [this](const img::color_fp& to) { set_wheel_color(to); };
    const int y = down(58);
    const auto beside = [&](double distance) {
        return ui::point{math::truncated(column.x + distance * jiv::shell.ui_scale()), y};
    };
    add(std::make_shared<ui_color_wheel>(beside(-11), enabled, color, set_color));
    add(std::make_shared<ui_color_scale>(beside(50), enabled, color, set_color));
    add_channel_row(64, wheel_settings[0].what, {"%.3f", {-1, 1}, {0.1, 0.0002, 0.001}}, 0);
    add_channel_row(24, wheel_settings[1].what,
                    {"%.2f", {-2, 2}, {0.1, 0.002, 0.01}, 1, nullptr, ui_edit_field::logarithmic}, 1);
    add_channel_row(24, wheel_settings[2].what, {"%.2f", {0, 2}, {0.1, 0.005, 0.025}, 1}, 2);

    add_label(28, "panel.brightness_contrast");
    add_channel_row(20, brightness, {"%+.1f", {-50, 50}, {0.5, 0.1}});
    add_channel_row(24, contrast, {"%+.2f", {-10, 10}, {0.25, 0.01}});
    add_label(24, "panel.hue_saturation");
    add_channel_row(20, hue, {"%+.0f°", {-180, 180}, {10, 1}, 0, "%+.0f"});
    add_channel_row(24, saturation, {"%+.0f", {-100, 100}, {5, 1}});

    enabled = any_layer;
    add_check_box(24, "panel.disable_cc",
                  of_layer<bool>([](const track_info& layer) { return layer.tf.disable_cc(); },
                                 &track_info::set_disable_cc));
    end(12);
}
