#include "installer/ui/custom_toggles.h"

#include "installer/ui/picture_scaling.h"
#include "installer/ui/ui_scale.h"

#include <algorithm>
#include <wx/dcmemory.h>

void ToggleBase::SetValue(bool value)
{
    if (value == value_) return;
    value_ = value;
    repaint();
}

void ToggleBase::OnKeyDown(wxKeyEvent& event)
{
    switch (event.GetKeyCode()) {
    case WXK_LEFT:
    case WXK_UP:
    case WXK_RIGHT:
    case WXK_DOWN:
        event.Skip();
        return;
    default:
        wxCustomControl::OnKeyDown(event);
    }
}

void ToggleBase::Draw(wxDC& dc)
{
    const Look look = {value_, enabled_ && looksHovered(), enabled_};
    wxBitmap& bitmap = bitmaps_[look.checked * 4u + look.hovered * 2u + look.enabled];
    if (!bitmap.IsOk()) bitmap = downscaleImage(createBitmap(look), size_.x, size_.y);
    dc.DrawBitmap(bitmap, 0, 0);
    dc.SetFont(font_);
    dc.SetTextForeground(shown(value_ ? activeForeground_ : foreground_, look));
    dc.DrawText(label_, labelLeft(), (size_.y - dc.GetTextExtent(label_).y) / 2);
}

wxSpecialCheckBox::wxSpecialCheckBox(wxWindow* parent, int id, const wxString& label, wxPoint position,
                                     wxSize size, const ControlColours& colours, long style, int flags,
                                     const wxFont& font, Colour hovered, Colour mark)
    : ToggleBase(parent, id, label, position, size, colours, style, flags, font),
      hoverColour_(areaColour(hovered)), markColour_(lineColour(mark))
{
}

void wxSpecialCheckBox::SendClickEvent(int id)
{
    SetValue(!GetValue());
    sendEvent(wxEVT_CHECKBOX, id);
}

int wxSpecialCheckBox::labelLeft() const
{
    return px(4) + px(32);
}

wxImage wxSpecialCheckBox::createBitmap(const Look& look) const
{
    wxBitmap bitmap(2 * size_, 24);
    wxMemoryDC dc(bitmap);
    dc.SetPen(*wxTRANSPARENT_PEN);
    dc.SetBrush(parentBackground());
    dc.DrawRectangle(wxPoint(), 2 * size_);

    const int pad = px(64), side = px(40);
    const int left = (pad - side) / 2, top = (2 * size_.y - side) / 2;
    if (look.hovered) {
        dc.SetBrush(hoverColour_);
        dc.DrawRoundedRectangle(0, (2 * size_.y - pad) / 2, pad, pad, px(4));
    }
    if (!look.checked) dc.SetPen(wxPen(shown(foreground_, look), 2));
    dc.SetBrush(shown(look.checked ? activeBackground_ : background_, look));
    dc.DrawRoundedRectangle(left, top, side, side, px(2));
    if (look.checked) {
        dc.SetPen(wxPen(shown(markColour_, look), px(6)));
        const wxPoint start(left + px(6), top + px(10) + px(22));
        const wxPoint corner = start + wxPoint(px(10), 0);
        dc.DrawLine(start - wxPoint(0, px(10)), corner);
        dc.DrawLine(corner, start + wxPoint(px(28), -px(18)));
    }
    dc.SelectObject(wxNullBitmap);
    return bitmap.ConvertToImage();
}

wxSpecialRadioButton::wxSpecialRadioButton(wxWindow* parent, int id, const wxString& label, wxPoint position,
                                           wxSize size, const ControlColours& colours, long style, int flags,
                                           const wxFont& font, Colour halo, Colour dot, int haloRadius,
                                           int ringRadius, int dotRadius)
    : ToggleBase(parent, id, label, position, size, colours, style, flags, font),
      haloColour_(areaColour(halo)), dotColour_(lineColour(dot)), haloRadius_(px(haloRadius)),
      ringRadius_(px(ringRadius)), dotRadius_(px(dotRadius))
{
}

void wxSpecialRadioButton::SendClickEvent(int id)
{
    if (!GetValue()) sendEvent(wxEVT_RADIOBUTTON, id);
}

int wxSpecialRadioButton::labelLeft() const
{
    return size_.y + px(2);
}

wxImage wxSpecialRadioButton::createBitmap(const Look& look) const
{
    wxImage image(2 * size_.x + 1, 2 * size_.y + 1, false);
    const auto fill = [&image](const wxRect& area, const wxColour& colour) {
        image.SetRGB(area, colour.Red(), colour.Green(), colour.Blue());
    };
    fill(image.GetSize(), parentBackground());
    const int centre = size_.y;
    const auto disc = [&](int radius, const wxColour& colour) {
        for (int y = std::max(centre - radius, 0); y <= std::min(centre + radius, 2 * size_.y); ++y) {
            int half = radius; // of this row
            while (half >= 0 && half * half + (y - centre) * (y - centre) >= radius * radius)
                --half;
            if (half >= 0) fill(wxRect(centre - half, y, 2 * half + 1, 1).Intersect(image.GetSize()), colour);
        }
    };
    if (look.hovered) disc(2 * haloRadius_, haloColour_);
    if (look.checked) {
        disc(2 * ringRadius_, shown(activeBackground_, look));
        disc(2 * dotRadius_, shown(dotColour_, look));
    } else {
        disc(2 * ringRadius_ + 1, shown(foreground_, look));
        disc(2 * ringRadius_ - 1, shown(background_, look));
    }
    return image;
}
