#pragma once

#include "installer/description/dialog_elements.h"
#include "installer/window/settable_control.h"

#include <wx/checkbox.h>
#include <wx/radiobut.h>
#include <wx/stattext.h>
#include <wx/weakref.h>

// The desktop's own check boxes and radio buttons, and the labels beside fields.

void showEnabled(wxWindow& control, bool enabled);
// On a page with colours of its own an empty mark would be as dark as the desktop, and look set.
void colourMark(wxWindow& toggle, const wxColour& page, const wxColour& line);
void shortenLabel(wxWindow& toggle); // where it is wider than the control

// The toolkit greys a disabled control only if nobody has given it a colour. This one always looks disabled.
template <class Control>
class FadingControl : public Control
{
  public:
    using Control::Control;

  protected:
    void DoEnable(bool enable) override
    {
        Control::DoEnable(enable);
        showEnabled(*this, enable);
    }
};

class wxNativeCheckBox final : public FadingControl<wxCheckBox>, public wxSettableControl
{
  public:
    using FadingControl::FadingControl;
    void SetValue(bool value) override { wxCheckBox::SetValue(value); }
    bool GetValue() const override { return wxCheckBox::GetValue(); }
    wxWindow* GetControl() override { return this; }
};

class wxNativeRadioButton final : public FadingControl<wxRadioButton>, public wxSettableControl
{
  public:
    using FadingControl::FadingControl;
    void SetValue(bool value) override { wxRadioButton::SetValue(value); }
    bool GetValue() const override { return wxRadioButton::GetValue(); }
    wxWindow* GetControl() override { return this; }
};

// A label that has a colour of its own while it is disabled, in place of the desktop's grey.
class wxCustomStaticText final : public wxStaticText
{
  public:
    wxCustomStaticText(wxWindow* parent, int id, const wxString& label, wxPoint position, wxSize size,
                       long style, Colour disabledColour);

  private:
    void DoEnable(bool enable) override;

    const wxColour disabledColour_;
    wxColour enabledColour_;
};

wxStaticText* MakeStaticText(bool custom, wxWindow* parent, int id, const wxString& label, wxPoint position,
                             wxSize size, long style, Colour disabledColour);

// A native radio button whose label has the colours of a theme.
class wxCustomRadioButton final : public FadingControl<wxRadioButton>, public wxSettableControl
{
  public:
    wxCustomRadioButton(wxWindow* parent, int id, const wxString& label, wxPoint position, wxSize size,
                        long style, const wxColour& labelColour, Colour disabledColour);
    ~wxCustomRadioButton() override;

    void SetValue(bool value) override { wxRadioButton::SetValue(value); }
    bool GetValue() const override { return wxRadioButton::GetValue(); }
    wxWindow* GetControl() override { return this; }

    bool Enable(bool enable = true) override;
    bool Show(bool show = true) override;
    void Raise() override;

  private:
    void DoSetSize(int x, int y, int width, int height, int flags) override;
    void DoSetToolTipText(const wxString& tip) override;

    // It can't be a child: this toolkit's radio buttons hold none.
    wxWeakRef<wxStaticText> label_;
};
