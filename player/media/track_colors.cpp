#include "player/media/stored_colors.h"
#include "player/media/track_info.h"

#include <algorithm>
#include <cmath>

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
using T = track_info;
// clang-format off
constexpr T::color_setting T::lift_setting{"lift", &transfer::lift, &transfer::set_lift, &T::lift_linked, stored_times<1000>, part<1000>};
constexpr T::color_setting T::gamma_setting{"gamma", &transfer::gamma, &transfer::set_gamma, &T::gamma_linked, stored_gamma, shown_gamma};
constexpr T::color_setting T::gain_setting{"gain", &transfer::gain, &transfer::set_gain, &T::gain_linked, stored_gain, part<100>};
constexpr T::color_setting T::exposure_setting{"exposure", &transfer::exposure, &transfer::set_exposure, &T::exposure_linked, stored_times<100>, part<100>};
constexpr T::color_setting T::brightness_setting{"brightness", &transfer::brightness, &transfer::set_brightness, &T::brightness_linked, stored_times<10>, part<10>};
constexpr T::color_setting T::contrast_setting{"contrast", &transfer::contrast, &transfer::set_contrast, &T::contrast_linked, stored_times<100>, part<100>};
constexpr T::color_setting T::hue_setting{"hue", &transfer::hue, &transfer::set_hue, &T::hue_linked, normalize_hue, part<1>};
constexpr T::color_setting T::saturation_setting{"saturation", &transfer::saturation, &transfer::set_saturation, &T::saturation_linked, stored_saturation, shown_saturation};
// clang-format on

std::span<const T::color_setting* const> track_info::color_settings()
{
    static constexpr const color_setting* all[] = {&exposure_setting, &lift_setting,       &gamma_setting,
                                                   &gain_setting,     &brightness_setting, &contrast_setting,
                                                   &hue_setting,      &saturation_setting};
    constexpr std::size_t mixing = 2; // hue and saturation, which are in no curve
    static_assert(std::size(all) == sizeof(img::channel_settings) / sizeof(int) + mixing,
                  "a new setting belongs at the end of this list");
    return all;
}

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
