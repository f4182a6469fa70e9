#include "installer/window/theme.h"

#include "installer/window/ui_scale.h"

#include <algorithm>
#include <cmath>
#include <gtk/gtk.h>
#include <wx/settings.h>

wxColour ThemeColour(Colour value, const wxColour& base)
{
    const wxColour colour(value & 255, value >> 8 & 255, value >> 16 & 255);
    return BlendColours(colour, base, static_cast<float>(value >> 24) / 255);
}

wxColour backgroundOf(const wxWindow& window)
{
    GdkRGBA desktop;
    if (!window.UseBackgroundColour() &&
        gtk_style_context_lookup_color(gtk_widget_get_style_context(window.GetHandle()), "theme_bg_color",
                                       &desktop))
        return wxColour(desktop);
    return window.GetBackgroundColour();
}

wxColour BlendColours(const wxColour& front, const wxColour& back, float opacity)
{
    const auto blend = [opacity](int a, int b) {
        return static_cast<unsigned char>(static_cast<float>(a) * opacity +
                                          static_cast<float>(b) * (1 - opacity));
    };
    return {blend(front.Red(), back.Red()), blend(front.Green(), back.Green()),
            blend(front.Blue(), back.Blue())};
}

// By the contrast that accessibility guidelines ask of large texts.
bool isLegible(const wxColour& text, const wxColour& background)
{
    const auto light = [](unsigned char channel) { return std::pow(channel / 255.0, 2.2); };
    const auto brightness = [light](const wxColour& colour) {
        return 0.05 + 0.2126 * light(colour.Red()) + 0.7152 * light(colour.Green()) +
               0.0722 * light(colour.Blue());
    };
    const double a = brightness(text), b = brightness(background);
    return std::max(a, b) >= 3 * std::min(a, b);
}

wxColour ScaleColour(const wxColour& colour, float factor)
{
    const auto scale = [factor](int channel) {
        return static_cast<unsigned char>(std::clamp(static_cast<float>(channel) * factor, 0.0f, 255.0f));
    };
    return {scale(colour.Red()), scale(colour.Green()), scale(colour.Blue())};
}

wxFont MakeFont(int size, int weight, const wxWindow* window)
{
    wxFont font = window ? window->GetFont() : usualFont();
    if (size != -1) font.SetPixelSize({0, fontPixels(size)});
    if (weight != weightUnset)
        font.SetWeight(weight == weightLight  ? wxFONTWEIGHT_LIGHT
                       : weight == weightBold ? wxFONTWEIGHT_BOLD
                                              : wxFONTWEIGHT_NORMAL);
    return font;
}
