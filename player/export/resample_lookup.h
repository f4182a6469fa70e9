#pragma once

#include "player/image/lookup_table.h"

#include <vector>

// Tables of other sizes in the one layout that the player has, which goes by film codes.

struct lookup_color {
    float red = 0, green = 0, blue = 0;
};

// The linear values for which a table was made; without any it goes by codes.
struct input_range {
    double first = 0, last = 0;
    bool is_given() const { return first < last; }
};

// Two entries at least.
std::vector<double> resample_lut_1d(const std::vector<lookup_color>& curves, input_range range);
// `size` nodes on each axis, blue fastest.
std::vector<std::uint16_t> resample_lut_3d(const std::vector<lookup_color>& cube, int size,
                                           input_range range);

// The film code of a node on an axis of the player's tables.
double lookup_node_code(int node);
void set_lookup_node(std::vector<std::uint16_t>& values, int node, const lookup_color& color);
