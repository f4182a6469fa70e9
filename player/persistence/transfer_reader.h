#pragma once

#include "player/document/transfer_record.h"
#include "player/persistence/source.h"

#include <algorithm>
#include <array>
#include <string>
#include <vector>

// Old tables are three curves and nothing else.
template <class Source>
std::vector<double> read_curves(Source& from)
{
    using curves = std::array<std::array<double, img::lookup_table::curve_size>, 3>;
    const auto stored = std::make_unique<curves>();
    from(*stored);
    std::vector<double> values;
    for (const auto& curve : *stored)
        values.insert(values.end(), curve.begin(), curve.end());
    return values;
}

template <class Source>
void read_fields(Source& from, img::lookup_table& to, int version)
{
    if (version < 1) {
        to.set_1d(read_curves(from), false);
        return;
    }
    std::vector<std::uint16_t> cube;
    std::vector<double> curves;
    bool cube_is_srgb, curves_are_srgb;
    from(cube, cube_is_srgb, curves, curves_are_srgb);
    to.restore(std::move(cube), cube_is_srgb, std::move(curves), curves_are_srgb);
    if (version == 1) to.cineon_to_linear();
}

template <class Source>
void read_fields(Source& from, img::transfer& to, int version)
{
    using triple = std::array<std::int32_t, 3>;
    const auto set = [&to](void (img::transfer::*setter)(int, int), const triple& values) {
        for (int channel = 0; channel < 3; channel++)
            (to.*setter)(channel, values[channel]);
    };
    const auto read_all = [&](auto setter) { set(setter, from.template take<triple>()); };
    // Once there was one value for all channels.
    const auto read_one_or_all = [&](auto setter) {
        if (version >= 5) return read_all(setter);
        const auto value = from.template take<std::int32_t>();
        set(setter, {value, value, value});
    };

    const auto color_space = from.template take<std::int32_t>();
    to.set_color_space_code(color_space);
    to.set_nonlog_cineon(from.template take<bool>());
    if (version >= 4) {
        const auto name = from.template take<std::string>();
        to.set_lookup_table(name, from.template take<img::lookup_table>());
    } else if (version == 3 && color_space == 3) {
        const auto name = from.template take<std::string>();
        to.set_lookup_table(name, img::make_lookup_table_1d(read_curves(from), false));
    } else {
        to.clear_lookup_table();
    }

    read_one_or_all(&img::transfer::set_exposure);
    if (version >= 7) to.set_temperature(from.template take<std::int32_t>());
    if (version >= 2)
        read_all(&img::transfer::set_lift);
    else
        set(&img::transfer::set_lift, {0, 0, 0});
    read_all(&img::transfer::set_gamma);
    if (version >= 2)
        read_all(&img::transfer::set_gain);
    else
        set(&img::transfer::set_gain, {100, 100, 100});
    read_one_or_all(&img::transfer::set_brightness);
    read_one_or_all(&img::transfer::set_contrast);
    to.set_soft_clip(version == 5 ? from.template take<triple>()[1] : from.template take<std::int32_t>());
    if (version < 4) from.template skip<std::int32_t>();
    read_one_or_all(&img::transfer::set_hue);
    read_one_or_all(&img::transfer::set_saturation);
    to.set_disable_cc(version >= 1 && from.template take<bool>());
}
