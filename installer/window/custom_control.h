#pragma once

#include "installer/window/theme.h"

#include <wx/dc.h>
#include <wx/panel.h>

// In the order of a record's first colours. What is unset takes the parent's colours.
struct ControlColours {
    Colour background = unsetColour;
    Colour foreground = unsetColour;
    Colour activeBackground = unsetColour;
    Colour activeForeground = unsetColour;
};

enum CustomControlFlags { secondaryButton = 1 }; // beside the dialog's default button

// A control that draws itself, so that a theme's colours show exactly. It keeps the size that it was made
// with. A click, also one by the space bar, sends an event with its id to the parent.
class wxCustomControl : public wxPanel
{
  public:
    wxCustomControl(wxWindow* parent, int id, const wxString& label, wxPoint position, wxSize size,
                    const ControlColours& colours, long style = wxTAB_TRAVERSAL, int flags = 0,
                    const wxFont& font = {}); // or the parent's

    void SetLabel(const wxString& label) override; // an & makes the next character the mnemonic
    bool Enable(bool enable = true) override;

  protected:
    virtual void SendClickEvent(int id);
    virtual void OnKeyDown(wxKeyEvent& event);
    virtual void Draw(wxDC& dc) = 0;

    void sendEvent(wxEventType type, int id);
    void repaint(); // at once
    // While the pointer is over it, or the focus on it and the user goes from control to control by keys.
    bool looksHovered() const;
    wxColour parentBackground() const { return backgroundOf(*owner_); }
    wxColour areaColour(Colour value) const { return ThemeColour(value, parentBackground()); }
    wxColour lineColour(Colour value) const; // of texts and signs, which must be seen
    // `foreground_` is that of a disabled text here. Without one it fades into what is behind it.
    wxColour disabledText(const wxColour& behind) const;
    wxColour dim(const wxColour& colour) const { return BlendColours(colour, parentBackground(), 0.2f); }
    void drawCentredLabel(wxDC& dc) const;

    wxWindow* const owner_;
    const int id_;
    bool focused_ = false;
    bool hovered_ = false;
    bool pressed_ = false;
    const wxSize size_;
    bool hasMnemonic_ = false;
    wxString label_; // as shown; the next three are its parts
    wxString labelBefore_;
    wxString mnemonic_;
    wxString labelAfter_;
    wxFont font_;
    const int flags_;
    bool enabled_ = true;
    wxColour background_;
    wxColour foreground_;
    wxColour activeBackground_;
    wxColour activeForeground_;

    static bool altDown_; // mnemonics are underlined

  private:
    const bool hasForeground_;

    void takeLabel(const wxString& label);
    void onLeftDown(wxMouseEvent& event);
    void onLeftUp(wxMouseEvent& event);
};
