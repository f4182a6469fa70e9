#pragma once

#include "installer/window/custom_control.h"
#include "installer/window/settable_control.h"

#include <array>
#include <wx/bitmap.h>

// Check boxes and radio buttons in the colours of a theme.

// The background and foreground colours are those of the box and the text when off, the active ones when on.
class ToggleBase : public wxCustomControl, public wxSettableControl
{
  public:
    void SetValue(bool value) override;
    bool GetValue() const override { return value_; }
    wxWindow* GetControl() override { return this; }

  protected:
    using wxCustomControl::wxCustomControl;

    struct Look {
        bool checked, hovered, enabled;
    };
    virtual wxImage createBitmap(const Look& look) const = 0; // may be larger than the control
    virtual int labelLeft() const = 0;
    void OnKeyDown(wxKeyEvent& event) override;
    void Draw(wxDC& dc) override;
    wxColour shown(const wxColour& colour, const Look& look) const
    {
        return look.enabled ? colour : dim(colour);
    }

  private:
    bool value_ = false;
    std::array<wxBitmap, 8> bitmaps_;
};

// Ticks itself, then sends a wxEVT_CHECKBOX.
class wxSpecialCheckBox final : public ToggleBase
{
  public:
    wxSpecialCheckBox(wxWindow* parent, int id, const wxString& label, wxPoint position, wxSize size,
                      const ControlColours& colours, long style, int flags, const wxFont& font,
                      Colour hovered, Colour mark);

  private:
    void SendClickEvent(int id) override;
    wxImage createBitmap(const Look& look) const override;
    int labelLeft() const override;

    const wxColour hoverColour_;
    const wxColour markColour_;
};

// Sends a wxEVT_RADIOBUTTON; who receives it chooses the button and clears the others.
class wxSpecialRadioButton final : public ToggleBase
{
  public:
    // The radii are lengths of the description.
    wxSpecialRadioButton(wxWindow* parent, int id, const wxString& label, wxPoint position, wxSize size,
                         const ControlColours& colours, long style, int flags, const wxFont& font,
                         Colour halo, Colour dot, int haloRadius, int ringRadius, int dotRadius);

  private:
    void SendClickEvent(int id) override;
    wxImage createBitmap(const Look& look) const override;
    int labelLeft() const override;

    const wxColour haloColour_;
    const wxColour dotColour_;
    const int haloRadius_;
    const int ringRadius_;
    const int dotRadius_;
};
