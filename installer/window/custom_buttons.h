#pragma once

#include "installer/window/custom_control.h"

#include <array>
#include <wx/bitmap.h>

// Buttons in the colours of a theme. A click sends a wxEVT_BUTTON with the button's id.

class wxDialogButton final : public wxCustomControl
{
  public:
    using wxCustomControl::wxCustomControl;

  private:
    void Draw(wxDC& dc) override;
    void drawMnemonicLabel(wxDC& dc) const;
};

// A button that draws a picture for each of its states, once.
class SpecialButtonBase : public wxCustomControl
{
  protected:
    using wxCustomControl::wxCustomControl;

    enum State { disabled, normal, hovered, pressed };
    virtual wxImage CreateStateBitmap(State state) const = 0;
    void Draw(wxDC& dc) override;

  private:
    std::array<wxBitmap, 4> bitmaps_;
};

class wxSpecialDialogButton final : public SpecialButtonBase
{
  public:
    using SpecialButtonBase::SpecialButtonBase;

  private:
    wxImage CreateStateBitmap(State state) const override;
    void Draw(wxDC& dc) override;
};

// The buttons at the top of a window without a frame.
class TitleBarButtonBase : public SpecialButtonBase
{
  protected:
    using SpecialButtonBase::SpecialButtonBase;
    wxImage CreateStateBitmap(State state) const override;
    virtual void drawGlyph(wxImage& image, const wxColour& colour) const = 0;
};

class wxBackButton final : public TitleBarButtonBase
{
  public:
    using TitleBarButtonBase::TitleBarButtonBase;

  private:
    void drawGlyph(wxImage& image, const wxColour& colour) const override;
};

class wxExitButton final : public TitleBarButtonBase
{
  public:
    using TitleBarButtonBase::TitleBarButtonBase;

  private:
    void drawGlyph(wxImage& image, const wxColour& colour) const override;
};

class wxIconizeButton final : public TitleBarButtonBase
{
  public:
    using TitleBarButtonBase::TitleBarButtonBase;

  private:
    void drawGlyph(wxImage& image, const wxColour& colour) const override;
};

// Always underlined; its own foreground colour, and another one with the focus.
class wxLinkStyledButton final : public wxCustomControl
{
  public:
    using wxCustomControl::wxCustomControl;

  private:
    void Draw(wxDC& dc) override;
};

// Underlined under the pointer.
class wxSpecialLinkButton final : public wxCustomControl
{
  public:
    using wxCustomControl::wxCustomControl;

  private:
    void Draw(wxDC& dc) override;
};

// Three dots, beside the folder that it lets the user choose.
class wxBrowseButton final : public wxCustomControl
{
  public:
    using wxCustomControl::wxCustomControl;

  private:
    void Draw(wxDC& dc) override;
};
