#include "installer/window/native_toggles.h"

#include "installer/window/theme.h"
#include "installer/window/ui_scale.h"
#include "installer/window/widget_style.h"
#include "installer/window/wx_text.h"

#include <gtk/gtk.h>

void showEnabled(wxWindow& control, bool enabled)
{
    gtk_widget_set_opacity(control.GetHandle(), enabled || !control.UseForegroundColour() ? 1 : fadedOpacity);
}

void colourMark(wxWindow& toggle, const wxColour& page, const wxColour& line)
{
    const auto text = [](const wxColour& colour) { return toUtf8(colour.GetAsString(wxC2S_HTML_SYNTAX)); };
    addStyle(toggle.GetHandle(),
             "check:not(:checked), radio:not(:checked) { background-image: none; background-color: " +
                 text(page) + "; border-color: " + text(line) +
                 "; } check:checked, radio:checked { color: white; }"); // on the desktop's own colour
}

void shortenLabel(wxWindow& toggle)
{
    GtkWidget* const label = gtk_bin_get_child(GTK_BIN(toggle.GetHandle()));
    if (GTK_IS_LABEL(label)) gtk_label_set_ellipsize(GTK_LABEL(label), PANGO_ELLIPSIZE_END);
}

wxCustomStaticText::wxCustomStaticText(wxWindow* parent, int id, const wxString& label, wxPoint position,
                                       wxSize size, long style, Colour disabledColour)
    : wxStaticText(parent, id, label, position, size, style), disabledColour_(disabledColour & 0xffffff)
{
}

void wxCustomStaticText::DoEnable(bool enable)
{
    if (!enable) enabledColour_ = GetForegroundColour();
    SetForegroundColour(enable ? enabledColour_ : disabledColour_);
}

wxStaticText* MakeStaticText(bool custom, wxWindow* parent, int id, const wxString& label, wxPoint position,
                             wxSize size, long style, Colour disabledColour)
{
    if (custom && disabledColour != unsetColour)
        return new wxCustomStaticText(parent, id, label, position, size, style, disabledColour);
    return new FadingControl<wxStaticText>(parent, id, label, position, size, style);
}

wxCustomRadioButton::wxCustomRadioButton(wxWindow* parent, int id, const wxString& label, wxPoint position,
                                         wxSize size, long style, const wxColour& labelColour,
                                         Colour disabledColour)
    : FadingControl(parent, id, "", position, wxDefaultSize, style)
{
    const wxSize own = GetSize();
    const int gap = px(3);
    label_ =
        MakeStaticText(true, parent, id, label, position, wxDefaultSize, wxST_ELLIPSIZE_END, disabledColour);
    const int height = size.y >= 0 ? size.y : own.y;
    label_->Move(position + wxPoint(gap + own.x, (height - label_->GetSize().y) / 2));
    if (labelColour.IsOk()) label_->SetForegroundColour(labelColour);
    SetSize(position.x, position.y, size.x >= 0 ? size.x : 2 * gap + own.x + label_->GetSize().x, height);
}

wxCustomRadioButton::~wxCustomRadioButton()
{
    if (label_) label_->Destroy();
}

bool wxCustomRadioButton::Enable(bool enable)
{
    label_->Enable(enable);
    return wxRadioButton::Enable(enable);
}

bool wxCustomRadioButton::Show(bool show)
{
    label_->Show(show);
    return wxRadioButton::Show(show);
}

void wxCustomRadioButton::Raise()
{
    wxRadioButton::Raise();
    label_->Raise();
}

void wxCustomRadioButton::DoSetSize(int x, int y, int width, int height, int flags)
{
    const wxPoint before = GetPosition();
    wxRadioButton::DoSetSize(x, y, width, height, flags);
    if (!label_) return;
    const wxPoint place = label_->GetPosition() + GetPosition() - before;
    const int room = width > 0 ? width - (place.x - GetPosition().x) : -1;
    label_->SetSize(place.x, place.y, room, -1, wxSIZE_USE_EXISTING);
}

void wxCustomRadioButton::DoSetToolTipText(const wxString& tip)
{
    wxRadioButton::DoSetToolTipText(tip);
    label_->SetToolTip(tip);
}
