#pragma once

#include "player/document/record.h"
#include "player/image/lookup_table.h"
#include "player/image/transfer.h"

#include <array>
#include <cstdint>

template <>
struct record<img::lookup_table> {
    static constexpr int version = 2;

    template <class Sink>
    static void write(Sink& to, const img::lookup_table& from)
    {
        to("lookup3", from.values_3d());
        to("sRGB_output3", from.flag_3d());
        to("lookup1", from.values_1d());
        to("sRGB_output1", from.flag_1d());
    }
};

template <>
struct record<img::transfer> {
    static constexpr int version = 7;

    template <class Sink>
    static void write(Sink& to, const img::transfer& from)
    {
        const auto channels = [&from](int (img::transfer::*get)(int) const) {
            return std::array<std::int32_t, 3>{(from.*get)(0), (from.*get)(1), (from.*get)(2)};
        };
        to("color_space", from.color_space_code());
        to("nonlog_cineon", from.nonlog_cineon());
        to("lookup_table_name", from.lookup_table_name());
        to("lookup_table", from.get_lookup_table());
        to("exposure", channels(&img::transfer::exposure));
        to("temperature", from.temperature());
        to("lift", channels(&img::transfer::lift));
        to("gamma", channels(&img::transfer::gamma));
        to("gain", channels(&img::transfer::gain));
        to("brightness", channels(&img::transfer::brightness));
        to("contrast", channels(&img::transfer::contrast));
        to("soft_clip", from.soft_clip());
        to("hue", channels(&img::transfer::hue));
        to("saturation", channels(&img::transfer::saturation));
        to("disable_cc", from.disable_cc());
    }
};
