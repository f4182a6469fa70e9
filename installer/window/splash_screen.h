#pragma once

#include <wx/bitmap.h>
#include <wx/frame.h>

// The product's picture in the middle of the screen while the installer gets ready.
class SplashScreen final : public wxFrame
{
  public:
    SplashScreen(const wxBitmap& picture, wxSize size, long style);

    void showPainted(); // and returns when it can be seen

  private:
    const wxBitmap picture_;
    bool painted_ = false;
};
