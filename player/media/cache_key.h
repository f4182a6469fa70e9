#pragma once

#include "player/formats/format.h"
#include "player/media/layer_types.h"

#include <compare>
#include <cstdint>
#include <string>

// Names a cached frame by everything that changes its pixels before display.
struct cache_key {
    std::string name; // as the layer names the frame
    img::layer layer;
    r3d_decode_size rds = r3d_decode_size::half;
    r3d_color_settings rcs;
    cache_resolution_type resolution = cache_resolution_type::full;
    bool has_lut3d = false;
    std::uint64_t lut3d_hash = 0;
    std::uint64_t movie_stamp = 0; // of the movie's file: it may be exported anew

    friend bool operator==(const cache_key&, const cache_key&) = default;
    friend std::strong_ordering operator<=>(const cache_key& a, const cache_key& b)
    {
        if (const auto by = a.name <=> b.name; by != 0) return by;
        if (const auto by = a.layer.key <=> b.layer.key; by != 0) return by;
        if (const auto by = a.layer.index <=> b.layer.index; by != 0) return by;
        if (const auto by = a.layer.name <=> b.layer.name; by != 0) return by;
        if (const auto by = a.rds <=> b.rds; by != 0) return by;
        if (const auto by = a.rcs <=> b.rcs; by != 0) return by;
        if (const auto by = a.resolution <=> b.resolution; by != 0) return by;
        if (const auto by = a.has_lut3d <=> b.has_lut3d; by != 0) return by;
        if (const auto by = a.lut3d_hash <=> b.lut3d_hash; by != 0) return by;
        return a.movie_stamp <=> b.movie_stamp;
    }
};
