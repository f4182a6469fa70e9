#include "installer/window/custom_buttons.h"

#include "installer/window/picture_scaling.h"
#include "installer/window/pixels.h"
#include "installer/window/ui_scale.h"

#include <algorithm>

namespace {

int makeEven(int length)
{
    return length + length % 2;
}

int makeOdd(int length)
{
    return length + 1 - length % 2;
}

wxImage filledImage(wxSize size, const wxColour& colour)
{
    wxImage image(size, false);
    image.SetRGB(wxRect(size), colour.Red(), colour.Green(), colour.Blue());
    return image;
}

void drawFrame(wxImage& image, int thickness, const wxColour& colour)
{
    const int width = image.GetWidth(), height = image.GetHeight();
    for (int inset = 0; inset < thickness; ++inset) {
        plotPixelRun({0, inset}, runRight, width, colour, image);
        plotPixelRun({0, height - inset - 1}, runRight, width, colour, image);
        plotPixelRun({inset, 0}, runDown, height, colour, image);
        plotPixelRun({width - inset - 1, 0}, runDown, height, colour, image);
    }
}

void drawBar(wxImage& image, const wxColour& colour)
{
    const int thickness = makeEven(dots(2)), length = dots(22);
    for (int i = 0; i < thickness; ++i)
        plotPixelRun({image.GetWidth() / 2 - length / 2, image.GetHeight() / 2 + i - thickness / 2}, runRight,
                     length, colour, image);
}

} // namespace

void wxDialogButton::Draw(wxDC& dc)
{
    const bool lit = enabled_ && hovered_;
    dc.Clear();
    dc.SetPen(enabled_ && (focused_ || pressed_) ? wxPen(activeBackground_, pressed_ ? 5 : 3)
                                                 : *wxTRANSPARENT_PEN);
    dc.SetBrush(lit && !pressed_ ? activeBackground_ : GetBackgroundColour());
    dc.DrawRectangle(wxPoint(), size_);
    dc.SetFont(font_);
    dc.SetTextForeground(!enabled_ ? disabledText(GetBackgroundColour())
                         : lit     ? activeForeground_
                                   : GetForegroundColour());
    if (hasMnemonic_ && altDown_)
        drawMnemonicLabel(dc);
    else
        drawCentredLabel(dc);
}

// As wide as the whole text: the parts alone lack the kerning between them.
void wxDialogButton::drawMnemonicLabel(wxDC& dc) const
{
    const wxSize before = dc.GetTextExtent(labelBefore_), mnemonic = dc.GetTextExtent(mnemonic_),
                 after = dc.GetTextExtent(labelAfter_);
    const int parts = before.x + mnemonic.x + after.x;
    const int gaps = !labelBefore_.empty() && !labelAfter_.empty() ? 2 : 1;
    const int gap = (dc.GetTextExtent(label_).x - parts) / gaps;
    const int gapBefore = labelBefore_.empty() ? 0 : gap, gapAfter = labelAfter_.empty() ? 0 : gap;

    int x = (size_.x - parts - gapBefore - gapAfter) / 2;
    const int y = (size_.y - std::max({before.y, mnemonic.y, after.y})) / 2;
    dc.DrawText(labelBefore_, x, y);
    x += before.x + gapBefore;
    dc.SetFont(font_.Underlined());
    dc.DrawText(mnemonic_, x, y);
    x += mnemonic.x + gapAfter;
    dc.SetFont(font_);
    dc.DrawText(labelAfter_, x, y);
}

void SpecialButtonBase::Draw(wxDC& dc)
{
    const State state = !enabled_ ? disabled : pressed_ ? pressed : looksHovered() ? hovered : normal;
    wxBitmap& bitmap = bitmaps_[state];
    if (!bitmap.IsOk()) bitmap = sharpBitmap(CreateStateBitmap(state));
    dc.DrawBitmap(bitmap, 0, 0);
}

wxImage wxSpecialDialogButton::CreateStateBitmap(State state) const
{
    wxImage image = filledImage(size_ * dotsPerPixel, state == pressed    ? activeBackground_
                                                      : state == disabled ? dim(background_)
                                                                          : background_);
    if (state == hovered) drawFrame(image, dots(5), activeBackground_);
    if (flags_ & secondaryButton) drawFrame(image, dotsPerPixel, activeForeground_);
    return image;
}

void wxSpecialDialogButton::Draw(wxDC& dc)
{
    SpecialButtonBase::Draw(dc);
    dc.SetFont(font_);
    dc.SetTextForeground(enabled_ ? foreground_ : dim(foreground_));
    drawCentredLabel(dc);
}

wxImage TitleBarButtonBase::CreateStateBitmap(State state) const
{
    wxImage image = filledImage(size_ * dotsPerPixel, state == hovered   ? background_
                                                      : state == pressed ? activeBackground_
                                                                         : parentBackground());
    drawGlyph(image, state == disabled ? dim(foreground_) : foreground_);
    return image;
}

void wxBackButton::drawGlyph(wxImage& image, const wxColour& colour) const
{
    drawBar(image, colour);
    const int head = dots(10), thickness = makeOdd(dots(3));
    for (int i = 0; i < thickness; ++i) {
        const wxPoint tip(image.GetWidth() / 2 + i - thickness / 2 - dots(22) / 2, image.GetHeight() / 2);
        plotPixelRun(tip - wxPoint(0, 1), runRight | runUp, head, colour, image);
        plotPixelRun(tip, runRight | runDown, head, colour, image);
    }
}

void wxExitButton::drawGlyph(wxImage& image, const wxColour& colour) const
{
    const int length = makeEven(dots(18)), thickness = makeOdd(dots(3));
    const int left = image.GetWidth() / 2 - length / 2, right = left + length - 1,
              top = image.GetHeight() / 2 - length / 2;
    for (int i = 0; i <= thickness / 2; ++i) {
        plotPixelRun({left + i, top}, runRight | runDown, length - i, colour, image);
        plotPixelRun({left, top + i}, runRight | runDown, length - i, colour, image);
        plotPixelRun({right - i, top}, runLeft | runDown, length - i, colour, image);
        plotPixelRun({right, top + i}, runLeft | runDown, length - i, colour, image);
    }
}

void wxIconizeButton::drawGlyph(wxImage& image, const wxColour& colour) const
{
    drawBar(image, colour);
}

void wxLinkStyledButton::Draw(wxDC& dc)
{
    dc.SetBackground(parentBackground());
    dc.Clear();
    dc.SetFont(font_.Underlined());
    dc.SetTextForeground(!enabled_  ? disabledText(parentBackground())
                         : focused_ ? activeForeground_
                                    : GetForegroundColour());
    drawCentredLabel(dc);
}

void wxSpecialLinkButton::Draw(wxDC& dc)
{
    dc.SetBackground(parentBackground());
    dc.Clear();
    dc.SetFont(looksHovered() ? font_.Underlined() : font_);
    dc.SetTextForeground(enabled_ ? foreground_ : dim(foreground_));
    drawCentredLabel(dc);
}

void wxBrowseButton::Draw(wxDC& dc)
{
    dc.Clear();
    dc.SetPen(looksHovered() && !pressed_ ? wxPen(activeBackground_, px(5)) : *wxTRANSPARENT_PEN);
    dc.SetBrush(pressed_ ? activeBackground_ : enabled_ ? background_ : dim(background_));
    dc.DrawRectangle(wxPoint(), size_);
    dc.SetPen(*wxTRANSPARENT_PEN);
    dc.SetBrush(enabled_ ? foreground_ : dim(foreground_));
    const int radius = px(2), width = 2 * radius, gap = px(3);
    const wxPoint middle(size_.x / 2 - radius, size_.y / 2 - radius);
    for (const int offset : {-width - gap, 0, width + gap})
        dc.DrawEllipse(middle + wxPoint(offset, 0), {width, width});
}
