#pragma once

#include <functional>
#include <wx/app.h>

class WxGUI;

// The toolkit's application, while WxGUI::runMainLoop runs. It ends at once when `start` doesn't give 0.
class InstallerApp : public wxApp
{
  public:
    InstallerApp(WxGUI& ui, std::function<int()> start) : ui_(ui), start_(std::move(start)) {}

    bool OnInit() override;
    int OnExit() override;

  private:
    WxGUI& ui_;
    const std::function<int()> start_;
};
