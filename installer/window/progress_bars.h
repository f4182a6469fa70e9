#pragma once

#include "installer/description/dialog_elements.h"
#include "installer/window/passive_panel.h"

#include <wx/bitmap.h>
#include <wx/gauge.h>

// The installation's progress, whichever bar shows it.
class ProgressBarInterface
{
  public:
    virtual ~ProgressBarInterface() = default;
    virtual int GetRange() const = 0;
    virtual void SetRange(int range) = 0; // 0 stands for 100
    virtual int GetValue() const = 0;
    virtual void SetValue(int value) = 0; // at most the range; it shows at once
};

// A rounded, shaded track that fills in the bar's own foreground colour.
class wxCustomProgressBar : public PassivePanel, public ProgressBarInterface
{
  public:
    wxCustomProgressBar(wxWindow* parent, int id, int range, wxPoint position, wxSize size, long style,
                        int capRadius); // of its round ends, at least 2

    int GetRange() const override { return range_; }
    void SetRange(int range) override;
    int GetValue() const override { return value_; }
    void SetValue(int value) override;

  protected:
    virtual void Draw(wxDC& dc);
    void drawFlat(wxDC& dc) const;

    wxColour parentBackground_;
    wxColour trackColour_;
    wxColour fillColour_;

  private:
    void repaint();
    int filledWidth(int width) const; // of a bar as wide as that

    const int capRadius_;
    wxBitmap pieces_; // see drawShadedBars()
    int range_;
    int value_ = 0;
};

// Two plain colours.
class wxSpecialProgressBar final : public wxCustomProgressBar
{
  public:
    wxSpecialProgressBar(wxWindow* parent, int id, int range, wxPoint position, wxSize size, long style,
                         int capRadius, Colour track, Colour fill);

  private:
    void Draw(wxDC& dc) override;
};

// The desktop's own.
class NativeWxProgressBar final : public wxGauge, public ProgressBarInterface
{
  public:
    NativeWxProgressBar(wxWindow* parent, int id, int range, wxPoint position, wxSize size);

    int GetRange() const override { return wxGauge::GetRange(); }
    void SetRange(int range) override;
    int GetValue() const override { return wxGauge::GetValue(); }
    void SetValue(int value) override;
};
