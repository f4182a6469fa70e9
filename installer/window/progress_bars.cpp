#include "installer/window/progress_bars.h"

#include "installer/window/picture_scaling.h"
#include "installer/window/shaded_bar.h"
#include "installer/window/theme.h"
#include "installer/window/ui_scale.h"

#include <algorithm>
#include <cstdint>
#include <wx/dcbuffer.h>
#include <wx/dcmemory.h>

namespace {

int usableRange(int range)
{
    return range == 0 ? 100 : range;
}

} // namespace

wxCustomProgressBar::wxCustomProgressBar(wxWindow* parent, int id, int range, wxPoint position, wxSize size,
                                         long style, int capRadius)
    : PassivePanel(parent, id, position, size, style, "panel"),
      parentBackground_(parent->GetBackgroundColour()), trackColour_(GetBackgroundColour()),
      fillColour_(GetForegroundColour()), capRadius_(capRadius), range_(usableRange(range))
{
    SetBackgroundStyle(wxBG_STYLE_PAINT);
    Bind(wxEVT_PAINT, [this](wxPaintEvent&) {
        wxBufferedPaintDC dc(this);
        Draw(dc);
    });
}

void wxCustomProgressBar::SetRange(int range)
{
    range_ = usableRange(range);
    repaint();
}

void wxCustomProgressBar::SetValue(int value)
{
    if (value == value_) return;
    value_ = std::min(value, range_);
    repaint();
}

void wxCustomProgressBar::repaint()
{
    Refresh();
    Update();
}

int wxCustomProgressBar::filledWidth(int width) const
{
    return static_cast<int>(std::int64_t(std::clamp(value_, 0, std::max(range_, 0))) * width / range_);
}

void wxCustomProgressBar::Draw(wxDC& dc)
{
    const wxSize size = GetClientSize();
    const int cap = std::min({capRadius_, (size.y - 2) / 2, size.x / 4});
    const bool current = pieces_.IsOk() && pieces_.GetLogicalSize() == wxSize(size.x, 2 * size.y) &&
                         trackColour_ == GetBackgroundColour() && fillColour_ == GetForegroundColour();
    trackColour_ = GetBackgroundColour();
    fillColour_ = GetForegroundColour();
    if (cap < 2) {
        drawFlat(dc); // no room for round ends
        return;
    }
    if (!current)
        pieces_ = sharpBitmap(drawShadedBars(size * dotsPerPixel, cap * dotsPerPixel,
                                             {parentBackground_, trackColour_, fillColour_}));

    wxMemoryDC pieces(pieces_);
    const int filled = filledWidth(size.x - 4 * cap + 2);
    if (filled < 2) {
        dc.Blit(wxPoint(), size, &pieces, wxPoint());
        return;
    }
    const auto copy = [&](int x, int width, wxPoint from) {
        if (width > 0) dc.Blit({x, 0}, {width, size.y}, &pieces, from);
    };
    copy(0, cap, {0, 0});
    copy(3 * cap - 2 + filled, size.x - 4 * cap + 2 - filled, {cap, 0});
    copy(size.x - cap, cap, {size.x - cap, 0});
    copy(cap - 1, cap - 1, {cap - 1, size.y});
    copy(2 * cap - 2, filled + 1, {2 * cap - 2, size.y});
    copy(2 * cap - 1 + filled, cap - 1, {size.x - 2 * cap + 1, size.y});
}

wxSpecialProgressBar::wxSpecialProgressBar(wxWindow* parent, int id, int range, wxPoint position, wxSize size,
                                           long style, int capRadius, Colour track, Colour fill)
    : wxCustomProgressBar(parent, id, range, position, size, style, capRadius)
{
    trackColour_ = ThemeColour(track, parentBackground_);
    fillColour_ = ThemeColour(fill, parentBackground_);
}

void wxSpecialProgressBar::Draw(wxDC& dc)
{
    drawFlat(dc);
}

void wxCustomProgressBar::drawFlat(wxDC& dc) const
{
    const wxSize size = GetClientSize();
    const int filled = filledWidth(size.x);
    dc.SetPen(*wxTRANSPARENT_PEN);
    dc.SetBrush(trackColour_);
    dc.DrawRectangle(filled, 0, size.x - filled, size.y);
    dc.SetBrush(fillColour_);
    dc.DrawRectangle(0, 0, filled, size.y);
}

NativeWxProgressBar::NativeWxProgressBar(wxWindow* parent, int id, int range, wxPoint position, wxSize size)
    : wxGauge(parent, id, usableRange(range), position, size, wxGA_HORIZONTAL | wxGA_SMOOTH)
{
}

void NativeWxProgressBar::SetRange(int range)
{
    wxGauge::SetRange(usableRange(range));
}

void NativeWxProgressBar::SetValue(int value)
{
    wxGauge::SetValue(std::clamp(value, 0, GetRange())); // it refuses others
}
