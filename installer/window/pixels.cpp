#include "installer/window/pixels.h"

#include <wx/colour.h>

void plotPixelRun(wxPoint start, int direction, int count, const wxColour& colour, wxImage& image)
{
    const int dx = direction & runRight ? 1 : direction & runLeft ? -1 : 0;
    const int dy = direction & runDown ? 1 : direction & runUp ? -1 : 0;
    const wxRect inside(image.GetSize());
    for (int i = 0; i < count; ++i, start += wxPoint(dx, dy))
        if (inside.Contains(start))
            image.SetRGB(start.x, start.y, colour.Red(), colour.Green(), colour.Blue());
}

void avoidDialogGrey(wxImage& image)
{
    if (!image.IsOk()) return;
    unsigned char* pixel = image.GetData();
    unsigned char* const end = pixel + 3 * std::size_t(image.GetWidth()) * std::size_t(image.GetHeight());
    for (; pixel != end; pixel += 3)
        if (pixel[0] == 240 && pixel[1] == 240 && pixel[2] == 240) pixel[0] = pixel[1] = pixel[2] = 241;
}
