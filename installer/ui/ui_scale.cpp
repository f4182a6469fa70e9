#include "installer/ui/ui_scale.h"

#include <cmath>
#include <wx/bitmap.h>
#include <wx/dcmemory.h>
#include <wx/font.h>
#include <wx/settings.h>

double uiScale = 1;

namespace {

double fontScale = 1;

int nearest(double value)
{
    return static_cast<int>(std::floor(value + 0.5));
}

int measureSentence(const wxFont& font)
{
    wxBitmap bitmap(512, 512);
    wxMemoryDC context(bitmap);
    context.SetFont(font);
    return context.GetTextExtent("The quick brown fox jumps over the lazy dog").x;
}

} // namespace

void measureUIScale()
{
    static bool measured = false;
    if (measured) return;
    measured = true;
    const wxFont usual = wxSystemSettings::GetFont(wxSYS_DEFAULT_GUI_FONT);
    wxFont sized = usual;
    sized.SetPixelSize({0, 16});
    sized.SetWeight(wxFONTWEIGHT_NORMAL);
    const int sizedWidth = measureSentence(sized), usualWidth = measureSentence(usual);
    if (sizedWidth <= 0 || usualWidth <= 0) return; // no fonts at all
    uiScale = usualWidth / 237.0;
    fontScale = 290.0 / sizedWidth * uiScale;
}

int px(int length)
{
    return nearest(length * uiScale);
}

int fontPixels(int size)
{
    return nearest(size * fontScale);
}
