#include "player/export/resample_lookup.h"

#include "player/image/color_encoding.h"

#include <algorithm>

using img::lookup_table;

namespace {

constexpr int nodes = lookup_table::nodes;
constexpr int curve_size = lookup_table::curve_size;

// Between two neighbours on an axis.
struct position {
    int lower, upper;
    double part;
};

// A place from 0 to 1 on an axis with so many entries.
position position_on(double place, int size)
{
    const double at = std::clamp(place, 0.0, 1.0) * (size - 1);
    const int lower = static_cast<int>(at);
    return {lower, std::min(lower + 1, size - 1), at - lower};
}

double place_in(input_range range, double code)
{
    return (img::cineon_code_to_linear_double(code) - range.first) / (range.last - range.first);
}

lookup_color mix(const lookup_color& a, const lookup_color& b, double part)
{
    const auto between = [part](float x, float y) { return static_cast<float>((1 - part) * x + part * y); };
    return {between(a.red, b.red), between(a.green, b.green), between(a.blue, b.blue)};
}

} // namespace

std::vector<double> resample_lut_1d(const std::vector<lookup_color>& curves, input_range range)
{
    std::vector<double> values(lookup_table::size_1d);
    const int size = static_cast<int>(curves.size());
    for (int i = 0; i < curve_size; i++) {
        const double place = range.is_given() ? place_in(range, i) : i / (curve_size - 1.0);
        const position at =
            size == curve_size && !range.is_given() ? position{i, i, 0} : position_on(place, size);
        const lookup_color color = mix(curves[at.lower], curves[at.upper], at.part);
        const auto entry = static_cast<std::size_t>(i);
        values[entry] = color.red;
        values[entry + curve_size] = color.green;
        values[entry + 2 * curve_size] = color.blue;
    }
    return values;
}

std::vector<std::uint16_t> resample_lut_3d(const std::vector<lookup_color>& cube, int size, input_range range)
{
    position axis[nodes];
    for (int i = 0; i < nodes; i++)
        axis[i] =
            position_on(range.is_given() ? place_in(range, lookup_node_code(i)) : i / (nodes - 1.0), size);

    const auto node = [&](int red, int green, int blue) -> const lookup_color& {
        return cube[(static_cast<std::size_t>(red) * static_cast<std::size_t>(size) +
                     static_cast<std::size_t>(green)) *
                        static_cast<std::size_t>(size) +
                    static_cast<std::size_t>(blue)];
    };
    std::vector<std::uint16_t> values(lookup_table::size_3d);
    for (int i = 0; i < nodes * nodes * nodes; i++) {
        const position &red = axis[i / nodes / nodes], &green = axis[i / nodes % nodes],
                       &blue = axis[i % nodes];
        const auto along_blue = [&](int r, int g) {
            return mix(node(r, g, blue.lower), node(r, g, blue.upper), blue.part);
        };
        const auto along_green = [&](int r) {
            return mix(along_blue(r, green.lower), along_blue(r, green.upper), green.part);
        };
        set_lookup_node(values, i, mix(along_green(red.lower), along_green(red.upper), red.part));
    }
    return values;
}

double lookup_node_code(int node)
{
    return std::min(node * 64, curve_size - 1);
}

void set_lookup_node(std::vector<std::uint16_t>& values, int node, const lookup_color& color)
{
    const std::size_t at = static_cast<std::size_t>(node) * 4;
    values[at] = img::to_fixed_4_12(color.red);
    values[at + 1] = img::to_fixed_4_12(color.green);
    values[at + 2] = img::to_fixed_4_12(color.blue);
}
