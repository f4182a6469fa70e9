#include "installer/window/splash_screen.h"

#include <chrono>
#include <wx/app.h>
#include <wx/dcbuffer.h>

SplashScreen::SplashScreen(const wxBitmap& picture, wxSize size, long style)
    // With its final size from the start it would open as a single pixel.
    : wxFrame(nullptr, wxID_ANY, "", wxDefaultPosition, wxDefaultSize, style ? style : long(wxBORDER_NONE)),
      picture_(picture)
{
    SetBackgroundStyle(wxBG_STYLE_PAINT);
    SetClientSize(size);
    CentreOnScreen();
    Bind(wxEVT_PAINT, [this](wxPaintEvent&) {
        wxBufferedPaintDC dc(this);
        dc.DrawBitmap(picture_, 0, 0);
        painted_ = true;
    });
}

void SplashScreen::showPainted()
{
    using namespace std::chrono;
    Show();
    const auto end = steady_clock::now() + 500ms; // no window manager keeps us longer
    while (!painted_ && steady_clock::now() < end)
        wxTheApp->Yield(true);
    Update();
}
