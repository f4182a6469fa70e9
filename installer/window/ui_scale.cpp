#include "installer/window/ui_scale.h"

#include <cmath>
#include <gdk/gdk.h>
#include <wx/bitmap.h>
#include <wx/dcmemory.h>
#include <wx/font.h>
#include <wx/settings.h>

double uiScale = 1;
int dotsPerPixel = 1;

namespace {

double fontScale = 1;
double usualFontScale = 1;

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
    if (GdkMonitor* monitor = gdk_display_get_monitor(gdk_display_get_default(), 0))
        dotsPerPixel = gdk_monitor_get_scale_factor(monitor); // all of them have the same
    const wxFont usual = wxSystemSettings::GetFont(wxSYS_DEFAULT_GUI_FONT);
    wxFont sized = usual;
    sized.SetPixelSize({0, 16});
    sized.SetWeight(wxFONTWEIGHT_NORMAL);
    const int sizedWidth = measureSentence(sized), usualWidth = measureSentence(usual);
    if (sizedWidth <= 0 || usualWidth <= 0) return; // no fonts at all
    uiScale = usualWidth / 237.0;
    fontScale = 290.0 / sizedWidth * uiScale;
}

void limitUIScale(double largest)
{
    if (uiScale <= largest) return;
    const double change = largest / uiScale;
    uiScale = largest;
    fontScale *= change;
    usualFontScale *= change;
}

wxFont usualFont()
{
    const wxFont font = wxSystemSettings::GetFont(wxSYS_DEFAULT_GUI_FONT);
    return usualFontScale == 1 ? font : font.Scaled(static_cast<float>(usualFontScale));
}

int px(int length)
{
    return nearest(length * uiScale);
}

int dots(int length)
{
    return nearest(length * uiScale * dotsPerPixel);
}

int fontPixels(int size)
{
    return nearest(size * fontScale);
}
