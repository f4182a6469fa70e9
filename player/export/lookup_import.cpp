#include "player/export/lookup_import.h"

#include "player/base/command_messages.h"
#include "player/base/paths.h"
#include "player/base/text.h"
#include "player/base/usage.h"
#include "player/export/lookup_export.h"
#include "player/export/lookup_names.h"
#include "player/export/ocio_lookup.h"
#include "player/export/resample_lookup.h"
#include "player/export/table_lines.h"

#include <algorithm>
#include <array>
#include <cmath>

using img::lookup_table;

namespace {

// More than any program writes.
constexpr int largest_cube = 256;
constexpr int longest_curve = 65536;
// A .3dl may have some behind its colours.
constexpr std::size_t other_lines = 20;

// What stands for 1 among integers of a file that doesn't say so.
double full_scale(double largest)
{
    return largest >= 4096 ? 65535 : largest >= 1024 ? 4095 : largest >= 256 ? 1023 : 255;
}

lookup_color make_color(double red, double green, double blue)
{
    const auto finite = [](double value) { return static_cast<float>(std::clamp(value, -1e30, 1e30)); };
    return {finite(red), finite(green), finite(blue)};
}

// --- .cube and .cms

struct cube_header {
    int size_1d = 0, size_3d = 0;
    input_range range_1d, range_3d;

    void read(std::string_view line);
    void check(const std::string& path) const;
};

void cube_header::read(std::string_view line)
{
    const std::string_view word = take_word(line);
    const auto read_range = [&](input_range& range) {
        take_number(line, range.first) && take_number(line, range.last);
    };
    if (word == "LUT_3D_SIZE")
        take_number(line, size_3d);
    else if (word == "LUT_3D_INPUT_RANGE")
        read_range(range_3d);
    else if (word == "LUT_1D_SIZE")
        take_number(line, size_1d);
    else if (word == "LUT_1D_INPUT_RANGE")
        read_range(range_1d);
}

void cube_header::check(const std::string& path) const
{
    if (size_1d < 0 || size_1d == 1 || size_1d > longest_curve)
        throw io::invalid_format(path, "Invalid 1D table size");
    if (size_3d < 0 || size_3d == 1 || size_3d > largest_cube)
        throw io::invalid_format(path, "Invalid 3D table size");
    if (size_1d && size_3d) throw io::invalid_format(path, "3D+1D tables are not supported");
    if (!size_1d && !size_3d) throw io::invalid_format(path, "Missing table size");
}

// So many colours, of which the first one has been read. A file that promises more than it has costs no
// memory.
std::vector<lookup_color> read_colors(table_lines& lines, const std::string& path,
                                      std::array<double, 3> color, std::size_t count)
{
    std::vector<lookup_color> colors;
    while (true) {
        colors.push_back(make_color(color[0], color[1], color[2]));
        if (colors.size() == count) return colors;
        if (take_numbers(lines.required(), color) != 3) throw io::invalid_format(path, "Invalid data line");
    }
}

void read_cube_lut(const std::string& path, lookup_table& table, bool display)
{
    table_lines lines(path);
    cube_header header;
    std::array<double, 3> first;
    for (std::string_view line = lines.required(); take_numbers(line, first) != 3; line = lines.required())
        header.read(line);
    header.check(path);
    if (header.size_1d) {
        const auto curves = read_colors(lines, path, first, static_cast<std::size_t>(header.size_1d));
        table.set_1d(resample_lut_1d(curves, header.range_1d), display);
        return;
    }
    const auto size = static_cast<std::size_t>(header.size_3d);
    const auto colors = read_colors(lines, path, first, size * size * size);
    std::vector<lookup_color> cube(colors.size()); // red comes fastest in the file
    for (std::size_t i = 0; i < colors.size(); i++)
        cube[(i % size * size + i / size % size) * size + i / size / size] = colors[i];
    table.set_3d(resample_lut_3d(cube, header.size_3d, header.range_3d), display);
}

// --- .3dl

template <class Number>
int count_numbers(std::string_view line)
{
    Number number;
    int count = 0;
    while (take_number(line, number))
        count++;
    return count;
}

std::size_t cubed(int size)
{
    const auto side = static_cast<std::size_t>(size);
    return side * side * side;
}

void read_3dl_lut(const std::string& path, lookup_table& table)
{
    table_lines lines(path);
    // The line that ends the header has the inputs; whether they are integers holds for all that follows.
    std::string_view line;
    do
        line = lines.required();
    while (count_numbers<double>(line) < 4);
    const bool integers = count_numbers<int>(line) >= 4;
    const int inputs = std::min(count_numbers<double>(line), largest_cube);

    std::vector<lookup_color> cube;
    double largest = 0;
    while (lines.next(line)) {
        std::array<double, 3> color{};
        const std::size_t count = take_numbers(line, color);
        std::fill(color.begin() + static_cast<std::ptrdiff_t>(count), color.end(), 0);
        cube.push_back(make_color(color[0], color[1], color[2]));
        largest = std::max(largest, std::ranges::max(color));
        if (cube.size() > cubed(largest_cube) + other_lines)
            throw io::invalid_format(path, "Invalid 3D table size");
    }
    int size = static_cast<int>(std::lround(std::cbrt(static_cast<double>(cube.size()))));
    if (cubed(size) > cube.size()) size--;
    if (size < 1) throw io::eof_error(path);
    if (cube.size() < cubed(inputs) && cube.size() > cubed(size) + other_lines) {
        report_io_exception(io::eof_error(path)); // of a larger cube, these are in the wrong places
        note_failed_file();
    }

    if (integers) {
        const double white = lines.first_line() == own_3dl_line ? 4095 : full_scale(largest);
        for (lookup_color& color : cube)
            color = make_color(color.red / white, color.green / white, color.blue / white);
    }
    table.set_3d(resample_lut_3d(cube, size, {}), integers);
}

// --- .lut

void read_lut_1d(const std::string& path, lookup_table& table)
{
    usage.lut_files_used = true;
    table_lines lines(path);
    std::string_view line;
    do
        line = lines.required();
    while (take_word(line) != "LUT:");
    int channels = 0, size = 0;
    if (!take_number(line, channels) || !take_number(line, size) || channels != 3 || size < 2 ||
        size > longest_curve)
        throw io::invalid_format(path, "Unsupported channel count or invalid table size");
    int levels = 0; // of the values, if the file says so
    if (std::string_view rest = line; !take_word(rest).empty() && !take_number(line, levels))
        throw io::invalid_format(path, "Unsupported depth");

    std::vector<int> values;
    const std::size_t count = 3 * static_cast<std::size_t>(size);
    while (values.size() < count) {
        std::string_view rest = line;
        if (take_word(rest).empty()) {
            line = lines.required();
            continue;
        }
        values.emplace_back();
        if (!take_number(line, values.back())) throw io::eof_error(path);
    }
    const int largest = std::ranges::max(values);
    const double white = largest < levels ? levels - 1 : full_scale(largest);
    std::vector<lookup_color> curves(static_cast<std::size_t>(size));
    for (std::size_t i = 0; i < curves.size(); i++)
        curves[i] = make_color(values[i] / white, values[i + curves.size()] / white,
                               values[i + 2 * curves.size()] / white);
    table.set_1d(resample_lut_1d(curves, {}), true);
}

} // namespace

void import_lookup_table(const std::string& name, lookup_table& table)
{
    if (const auto ocio = parse_ocio_lookup_name(name)) return bake_ocio_lookup(*ocio, table);
    const std::string extension = to_lower(path_extension(name));
    if (extension == ".lut")
        read_lut_1d(name, table);
    else if (extension == ".3dl")
        read_3dl_lut(name, table);
    else if (extension == ".cube" || extension == ".cms")
        read_cube_lut(name, table, extension == ".cube");
    else
        throw io::invalid_format(name, "Unrecognized file type");
}
