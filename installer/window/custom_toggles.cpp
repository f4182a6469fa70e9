#include "installer/window/custom_toggles.h"

#include "installer/window/picture_scaling.h"
#include "installer/window/ui_scale.h"

#include <algorithm>
#include <wx/control.h>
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
    case WXK_RETURN:
    case WXK_NUMPAD_ENTER:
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
    if (!bitmap.IsOk()) {
        const wxSize size = size_ * dotsPerPixel;
        bitmap = sharpBitmap(downscaleImage(createBitmap(look), size.x, size.y));
    }
    dc.DrawBitmap(bitmap, 0, 0);
    dc.SetFont(font_);
    dc.SetTextForeground(shown(value_ ? activeForeground_ : foreground_, look));
    const wxString label = wxControl::Ellipsize(label_, dc, wxELLIPSIZE_END, size_.x - labelLeft());
    dc.DrawText(label, labelLeft(), (size_.y - dc.GetTextExtent(label).y) / 2);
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
    const wxSize size = 2 * dotsPerPixel * size_;
    wxBitmap bitmap(size, 24);
    wxMemoryDC dc(bitmap);
    dc.SetPen(*wxTRANSPARENT_PEN);
    dc.SetBrush(parentBackground());
    dc.DrawRectangle(wxPoint(), size);

    const int pad = dots(64), side = dots(40);
    const int left = (pad - side) / 2, top = (size.y - side) / 2;
    if (look.hovered) {
        dc.SetBrush(hoverColour_);
        dc.DrawRoundedRectangle(0, (size.y - pad) / 2, pad, pad, dots(4));
    }
    if (!look.checked) dc.SetPen(wxPen(shown(foreground_, look), 2 * dotsPerPixel));
    dc.SetBrush(shown(look.checked ? activeBackground_ : background_, look));
    dc.DrawRoundedRectangle(left, top, side, side, dots(2));
    if (look.checked) {
        dc.SetPen(wxPen(shown(markColour_, look), dots(6)));
        const wxPoint start(left + dots(6), top + dots(10) + dots(22));
        const wxPoint corner = start + wxPoint(dots(10), 0);
        dc.DrawLine(start - wxPoint(0, dots(10)), corner);
        dc.DrawLine(corner, start + wxPoint(dots(28), -dots(18)));
    }
    dc.SelectObject(wxNullBitmap);
    return bitmap.ConvertToImage();
}

wxSpecialRadioButton::wxSpecialRadioButton(wxWindow* parent, int id, const wxString& label, wxPoint position,
                                           wxSize size, const ControlColours& colours, long style, int flags,
                                           const wxFont& font, Colour halo, Colour dot, int haloRadius,
                                           int ringRadius, int dotRadius)
    : ToggleBase(parent, id, label, position, size, colours, style, flags, font),
      haloColour_(areaColour(halo)), dotColour_(lineColour(dot)), haloRadius_(dots(haloRadius)),
      ringRadius_(dots(ringRadius)), dotRadius_(dots(dotRadius))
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
    const wxSize size = 2 * dotsPerPixel * size_;
    wxImage image(size.x + 1, size.y + 1, false);
    const auto fill = [&image](const wxRect& area, const wxColour& colour) {
        image.SetRGB(area, colour.Red(), colour.Green(), colour.Blue());
    };
    fill(image.GetSize(), parentBackground());
    const int centre = size.y / 2;
    const auto disc = [&](int radius, const wxColour& colour) {
        for (int y = std::max(centre - radius, 0); y <= std::min(centre + radius, size.y); ++y) {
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
        disc(2 * ringRadius_ + dotsPerPixel, shown(foreground_, look));
        disc(2 * ringRadius_ - dotsPerPixel, shown(background_, look));
    }
    return image;
}
