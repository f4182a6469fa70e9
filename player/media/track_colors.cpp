#include "player/media/stored_colors.h"
#include "player/media/track_info.h"

#include <algorithm>
#include <cmath>

// How a setting is stored, and what users see of it.
struct track_info::color_setting {
    int (img::transfer::*get)(int channel) const;
    void (img::transfer::*set)(int channel, int value);
    bool track_info::*linked;
    std::int32_t (*stored)(double shown);
    double (*shown)(int stored);
};

namespace {

template <int scale>
double part(int stored)
{
    return static_cast<double>(stored) / scale;
}
double shown_gamma(int stored)
{
    return 100.0 / std::max(stored, 1);
}
std::int32_t stored_gain(double shown)
{
    return std::max(math::nearest(shown * 100), 0);
}
double shown_saturation(int stored)
{
    return stored - 100;
}

} // namespace

using img::transfer;
constexpr track_info::color_setting track_info::lift_setting{
    &transfer::lift, &transfer::set_lift, &track_info::lift_linked, stored_times<1000>, part<1000>};
constexpr track_info::color_setting track_info::gamma_setting{
    &transfer::gamma, &transfer::set_gamma, &track_info::gamma_linked, stored_gamma, shown_gamma};
constexpr track_info::color_setting track_info::gain_setting{
    &transfer::gain, &transfer::set_gain, &track_info::gain_linked, stored_gain, part<100>};
constexpr track_info::color_setting track_info::exposure_setting{
    &transfer::exposure, &transfer::set_exposure, &track_info::exposure_linked, stored_times<100>, part<100>};
constexpr track_info::color_setting track_info::brightness_setting{
    &transfer::brightness, &transfer::set_brightness, &track_info::brightness_linked, stored_times<10>,
    part<10>};
constexpr track_info::color_setting track_info::contrast_setting{
    &transfer::contrast, &transfer::set_contrast, &track_info::contrast_linked, stored_times<100>, part<100>};
constexpr track_info::color_setting track_info::hue_setting{&transfer::hue, &transfer::set_hue,
                                                            &track_info::hue_linked, normalize_hue, part<1>};
constexpr track_info::color_setting track_info::saturation_setting{
    &transfer::saturation, &transfer::set_saturation, &track_info::saturation_linked, stored_saturation,
    shown_saturation};

split_cc_value track_info::color_values(const color_setting& setting) const
{
    const auto shown = [&](int channel) { return setting.shown((tf.*setting.get)(channel)); };
    return {shown(2), shown(1), shown(0)};
}

void track_info::set_color_values(const color_setting& setting, const split_cc_value& value)
{
    const double channels[] = {value.blue, value.green, value.red};
    for (const double shown : channels)
        if (!std::isfinite(shown)) return;
    for (int channel = 0; channel < 3; channel++)
        (tf.*setting.set)(channel, setting.stored(channels[channel]));
    refresh_processing();
    update_linked(setting);
}

void track_info::set_color_channel(const color_setting& setting, int channel, std::int32_t stored)
{
    for (int k = 0; k < 3; k++)
        if (channel == k || channel == -1) (tf.*setting.set)(k, stored);
    refresh_processing();
}

bool track_info::update_linked(const color_setting& setting)
{
    const auto stored = [&](int channel) { return (tf.*setting.get)(channel); };
    return this->*setting.linked = stored(0) == stored(1) && stored(0) == stored(2);
}

void track_info::refresh_processing()
{
    invalidate_images();
    update_transfers();
}

void track_info::set_color_space(img::transfer::color_space_type space)
{
    tf.set_color_space(space);
    refresh_processing();
}

void track_info::set_disable_cc(bool disable)
{
    tf.set_disable_cc(disable);
    refresh_processing();
}

void track_info::set_soft_clip(std::int32_t value)
{
    tf.set_soft_clip(std::max(value, 0));
    refresh_processing();
}

void track_info::set_temperature(std::int32_t kelvin)
{
    tf.set_temperature(kelvin);
    refresh_processing();
}

// The cache keeps frames that have been through the table, so other frames count now.
void track_info::set_lookup_table(const std::string& table_name, const img::lookup_table& table)
{
    tf.set_lookup_table(table_name, table);
    refresh_processing();
    clear_frame_states();
}

void track_info::clear_lookup_table()
{
    tf.clear_lookup_table();
    refresh_processing();
    clear_frame_states();
}
