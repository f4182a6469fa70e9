#pragma once

#include <wx/panel.h>

// A panel that only shows something: the focus skips it.
class PassivePanel : public wxPanel
{
  public:
    using wxPanel::wxPanel;
    bool AcceptsFocus() const override { return false; }
    bool AcceptsFocusFromKeyboard() const override { return false; }
};
