#include "installer/window/shaded_bar.h"

#include "installer/window/theme.h"

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <vector>

namespace {

// Pixels that are smoothed before they go to the picture: the corners of a bar, pushed together.
class Grid
{
  public:
    Grid(int rows, int columns, const std::function<wxColour(int row, int column)>& colour)
        : rows_(rows), columns_(columns)
    {
        for (int row = 0; row < rows; ++row)
            for (int column = 0; column < columns; ++column)
                cells_.push_back(colour(row, column));
    }

    const wxColour& at(int row, int column) const
    {
        return cells_[static_cast<std::size_t>(std::clamp(row, 0, rows_ - 1) * columns_ +
                                               std::clamp(column, 0, columns_ - 1))];
    }

    Grid smoothed() const
    {
        return {rows_, columns_, [this](int row, int column) {
                    const wxColour cells[] = {at(row, column), at(row, column - 1), at(row, column + 1),
                                              at(row - 1, column), at(row + 1, column)};
                    const auto mix = [&cells](unsigned char (wxColour::*channel)() const) {
                        float sum = 0;
                        for (const wxColour& cell : cells)
                            sum += 0.1f * static_cast<float>((cell.*channel)());
                        return static_cast<unsigned char>(sum +
                                                          0.5f * static_cast<float>((cells[0].*channel)()));
                    };
                    return wxColour(mix(&wxColour::Red), mix(&wxColour::Green), mix(&wxColour::Blue));
                }};
    }

  private:
    int rows_;
    int columns_;
    std::vector<wxColour> cells_;
};

// From the circle around the middle of a square grid: negative inside. The two middle rows both lie on it.
int distance(int row, int column, int cells, int radius)
{
    const auto offset = [half = cells / 2](int i) { return i < half ? i - half + 1 : i - half; };
    return offset(row) * offset(row) + offset(column) * offset(column) - radius * radius;
}

void fill(wxImage& image, wxRect area, const wxColour& colour)
{
    area.Intersect(image.GetSize());
    if (!area.IsEmpty()) image.SetRGB(area, colour.Red(), colour.Green(), colour.Blue());
}

void drawTrack(wxImage& image, wxSize size, int cap, const BarColours& colours)
{
    const int cells = 2 * cap + 2;
    const wxColour shade = ScaleColour(colours.track, 0.5f), light = ScaleColour(colours.parent, 1.25f);
    // Dark at the upper left, with a light line below.
    const auto aboveLastRow = [&](int row, int column) {
        const int away = distance(row, column, cells, cap - 1);
        if (std::abs(away) < cap && row + column <= cells) return shade;
        return away < cap ? colours.track : colours.parent;
    };
    const Grid corners = Grid(cells, cells, [&](int row, int column) {
                             const wxColour colour = aboveLastRow(row, column);
                             if (row < cells - 1 || colour == shade) return colour;
                             return aboveLastRow(row - 1, column) == colours.parent ? colour : light;
                         }).smoothed();

    const auto place = [cap](int i, int length) { return i < cap ? i : i + length - 2 * cap - 1; };
    fill(image, size, colours.track);
    for (int i = 0; i <= 2 * cap; ++i)
        fill(image, {0, place(i, size.y), size.x, 1}, corners.at(i + 1, cap + 1));
    for (int i = 0; i <= 2 * cap; ++i)
        fill(image, {place(i, size.x), 0, 1, size.y - 1}, corners.at(cap + 1, i + 1));
    for (int i = 0; i <= 2 * cap; ++i)
        for (int j = 0; j <= 2 * cap; ++j)
            fill(image, {place(j, size.x), place(i, size.y), 1, 1}, corners.at(i + 1, j + 1));
}

void drawFill(wxImage& image, wxSize size, int cap, const BarColours& colours)
{
    const wxColour& bright = colours.fill;
    const int depth = std::max({bright.Red(), bright.Green(), bright.Blue()}) / 4;
    const auto darken = [depth](int channel) {
        return static_cast<unsigned char>(std::max(channel - depth, 0));
    };
    const wxColour dark(darken(bright.Red()), darken(bright.Green()), darken(bright.Blue()));
    const int shades = size.y - 2 * cap - 1; // from top to bottom
    const auto shade = [&](int row) {
        return BlendColours(bright, dark,
                            1 - static_cast<float>(std::max(row, 0)) / static_cast<float>(shades));
    };
    for (int i = 0; i < shades; ++i)
        fill(image, {cap, size.y + cap + i, size.x - 2 * cap, 1}, shade(i));

    const int rows = size.y - 2 * cap + 1, columns = 2 * cap;
    const Grid ends =
        Grid(rows, columns, [&](int row, int column) {
            const bool edge = row == 0 || row == rows - 1 || column == 0 || column == columns - 1;
            const int fromBottom = row - rows + columns;
            const bool cut = (row < cap && distance(row, column, columns, cap - 2) >= cap) ||
                             (fromBottom > cap && distance(fromBottom, column, columns, cap - 2) >= cap);
            return edge || cut ? colours.track : shade(row - 1);
        }).smoothed();
    for (int row = 1; row <= rows - 2; ++row)
        for (int column = 0; column < columns; ++column)
            fill(image,
                 {column < cap ? cap - 1 + column : size.x - 3 * cap + column, size.y + cap + row - 1, 1, 1},
                 ends.at(row, column));
}

} // namespace

wxImage drawShadedBars(wxSize size, int capRadius, const BarColours& colours)
{
    wxImage image(size.x, 2 * size.y, false);
    drawTrack(image, size, capRadius, colours);
    image.Paste(image.GetSubImage(size), 0, size.y);
    drawFill(image, size, capRadius, colours);
    return image;
}
