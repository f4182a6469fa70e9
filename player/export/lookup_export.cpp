#include "player/export/lookup_export.h"

#include "player/base/paths.h"
#include "player/base/streams.h"
#include "player/base/text.h"
#include "player/export/script_text.h"
#include "player/image/color_encoding.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

using img::lookup_table;
using color = std::array<double, 3>; // red, green, blue

constexpr int nodes = lookup_table::nodes;
constexpr int curve_size = lookup_table::curve_size;

// --- Reading any table as if it were of the kind that a format needs. `display` asks for sRGB-encoded values
// from 0 to 1, otherwise they are linear.

double converted(double value, bool is_srgb, bool display)
{
    if (display) value = std::clamp(value, 0.0, 1.0);
    if (is_srgb == display) return value;
    return is_srgb ? img::srgb_to_linear(value) : img::linear_to_srgb(value);
}

// Without curves it is film that becomes light.
double sample_lut_1d(const lookup_table& table, int channel, int index, bool display)
{
    if (const double* const curves = table.table_1d())
        return converted(curves[channel * curve_size + index], table.flag_1d(), display);
    return converted(img::cineon_code_to_linear(index), false, display);
}

color sample_lut_3d(const lookup_table& table, int red, int green, int blue, bool display)
{
    color result;
    const int axes[] = {red, green, blue};
    for (std::size_t i = 0; i < 3; i++) {
        if (const std::uint16_t* const cube = table.table_3d()) {
            const auto at = static_cast<std::size_t>((red * nodes + green) * nodes + blue) * 4 + i;
            result[i] = converted(img::from_fixed_4_12(cube[at]), table.flag_3d(), display);
        } else {
            result[i] = sample_lut_1d(table, static_cast<int>(i), std::min(axes[i] * 64, 1023), display);
        }
    }
    return result;
}

// --- Formats

// Of sRGB-encoded values.
int scaled(double value, int white)
{
    return static_cast<int>(std::lround(value * white));
}

std::string write_3dl_lut(const lookup_table& table)
{
    std::string out = own_3dl_line + std::string("\n");
    for (int i = 0; i < nodes; i++)
        script_printf(out, i ? " %d" : "%d", std::min(i * 64, 1023));
    out += '\n';
    for (int i = 0; i < nodes * nodes * nodes; i++) {
        const color c = sample_lut_3d(table, i / nodes / nodes, i / nodes % nodes, i % nodes, true);
        script_printf(out, "%d %d %d\n", scaled(c[0], 4095), scaled(c[1], 4095), scaled(c[2], 4095));
    }
    return out;
}

std::string write_cube_lut(const lookup_table& table, bool display)
{
    const bool cube = table.table_3d();
    const bool curves = table.table_1d() || !cube;
    std::string out = display ? "" : "NUCODA_3D_CUBE 1\n";
    script_printf(out, "TITLE \"%s lookup table exported by Zantor Player\"\n",
                  !cube    ? "1D"
                  : curves ? "3D+1D"
                           : "3D");
    if (cube) out += "LUT_3D_SIZE 17\n";
    if (curves) out += "LUT_1D_SIZE 1024\n";
    out += '\n';
    const auto write = [&](const color& c) { script_printf(out, "%f %f %f\n", c[0], c[1], c[2]); };
    for (int i = 0; cube && i < nodes * nodes * nodes; i++)
        write(sample_lut_3d(table, i % nodes, i / nodes % nodes, i / nodes / nodes, display));
    for (int i = 0; curves && i < curve_size; i++)
        write({sample_lut_1d(table, 0, i, display), sample_lut_1d(table, 1, i, display),
               sample_lut_1d(table, 2, i, display)});
    return out;
}

std::string write_lut_1d(const std::string& path, const lookup_table& table)
{
    if (table.table_3d()) throw io::invalid_format(path, "This format does not support 3D lookup tables");
    std::string out = "#\n"
                      "#   LUT to convert 10-bit log to 16-bit linear.\n"
                      "#   Version 3.0\n"
                      "#   RGB Reference White:     685   685   685\n"
                      "#   RGB Reference Black:      95    95    95\n"
                      "#   RGB Softclip:              0     0     0\n"
                      "#   RGB Film Gamma:          0.6   0.6   0.6\n"
                      "#   RGB Gamma Correction:    1.0   1.0   1.0\n"
                      "#   RGB HighLight:         65535 65535 65535\n"
                      "#   RGB Shadow:                0     0     0\n"
                      "#\n"
                      "#   Exported by Zantor Player.\n"
                      "#\n"
                      "LUT: 3 1024\n";
    for (int channel = 0; channel < 3; channel++)
        for (int i = 0; i < curve_size; i++)
            script_printf(out, "%d\n", scaled(sample_lut_1d(table, channel, i, true), 65535));
    return out;
}

std::string table_text(const std::string& path, const lookup_table& table)
{
    const std::string extension = to_lower(path_extension(path));
    if (extension == ".lut") return write_lut_1d(path, table);
    if (extension == ".3dl") return write_3dl_lut(table);
    if (extension == ".cms") return write_cube_lut(table, false);
    if (extension == ".cube") return write_cube_lut(table, true);
    throw io::invalid_format(path, "Unrecognized file type");
}

} // namespace

void export_lookup_table(const std::string& path, const img::lookup_table& table)
{
    const std::string text = to_crlf(table_text(path, table));
    io::file_replacement file(path);
    file.write(text.data(), std::ssize(text));
    file.commit();
}
