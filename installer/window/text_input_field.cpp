#include "installer/window/text_input_field.h"

#include "installer/window/main_frame.h"
#include "installer/window/native_toggles.h"
#include "installer/window/theme.h"
#include "installer/window/ui_scale.h"
#include "installer/window/wx_text.h"

#include <algorithm>

namespace {

wxColour colourOrUsual(Colour colour)
{
    return colour == unsetColour ? wxColour() : opaque(colour);
}

} // namespace

TextInputField::TextInputField(MainFrame& owner, const DialogFieldRecord& record, InputLook look)
    : DialogField(owner, record), look_(look)
{
}

void TextInputField::createControls(int x, int y, int& nextId)
{
    wxPanel* panel = owner_.panel();
    const wxString label = toWx(record_.label.view());
    const wxFont labelFont = isSpecial() ? makeFont(15, weightLight) : makeFont(-1, weightUnset);
    const wxFont editFont = isSpecial() ? MakeFont(13, weightNormal, panel) : panel->GetFont();
    const wxSize text = sizeOf(label, labelFont);
    Sides sides = placeEdit(x, text.x);
    sides.left = std::min(sides.left, sides.right - record_.layout.width / 3); // a long label is shortened
    if (record_.layout.alignPositionX) sides.left = record_.layout.alignPositionX;

    edit_ = new FadingControl<wxTextCtrl>(panel, nextId++, "", wxPoint(sides.left, y), wxDefaultSize,
                                          editStyle());
    edit_->SetFont(editFont);
    const int editHeight = edit_->GetCharHeight() + px(10); // the toolkit's own shrinks with large fonts
    const int rowHeight = std::max(editHeight, text.y);
    edit_->SetSize(sides.left, y + (rowHeight - editHeight) / 2, sides.right - sides.left, editHeight);

    label_ = createLabel(label, labelFont, nextId++, wxPoint(x, y + (rowHeight - text.y) / 2),
                         sides.left - gap_ - x);
    label_->SetToolTip(tooltip());

    controls_ = {label_, edit_};
    height_ = rowHeight + gap_ * 3 / 2;
    edit_->Bind(wxEVT_TEXT, &TextInputField::onText, this);
    for (const auto& type : {wxEVT_SET_FOCUS, wxEVT_KILL_FOCUS})
        edit_->Bind(type, &TextInputField::onFocus, this);
    for (const auto& type : {wxEVT_ENTER_WINDOW, wxEVT_LEAVE_WINDOW})
        edit_->Bind(type, &TextInputField::onHover, this);
}

void TextInputField::destroyControls()
{
    DialogField::destroyControls();
    edit_ = nullptr;
    label_ = nullptr;
}

std::string TextInputField::tidied(std::string text) const
{
    tidy(text);
    return text;
}

bool TextInputField::validate()
{
    return !shown_ || !enabled_ || record_.accepts(tidied(toUtf8(edit_->GetValue())));
}

void TextInputField::write(const std::string& text) const
{
    unsigned flags = keepStoredFlags;
    if (!isPath()) flags |= textsAsGiven;
    owner_.variables().setVariable(record_.variable.c_str(), text.c_str(), nullptr, flags, nullptr);
}

void TextInputField::onText(wxCommandEvent&)
{
    if (!shown_) return;
    updating_ = edited_ = true;
    dropLineEnds();
    const std::string old = value(), text = toUtf8(edit_->GetValue());
    write(isPath() ? tidied(text) : text); // a blank may be followed by the next word
    unsigned parts = 0;
    if (old.empty() != text.empty() || record_.accepts(tidied(old)) != record_.accepts(tidied(text)))
        parts = updateFields;
    owner_.variableChanged(record_.variable.c_str(), nullptr, parts);
    updating_ = false;
}

// They come with what is pasted.
void TextInputField::dropLineEnds()
{
    wxString text = edit_->GetValue();
    if (text.find_first_of("\r\n") == wxString::npos) return;
    text.Replace("\r", "");
    text.Replace("\n", "");
    edit_->ChangeValue(text);
    edit_->SetInsertionPointEnd();
}

void TextInputField::storeValue()
{
    if (shown_ && std::exchange(edited_, false)) write(tidied(toUtf8(edit_->GetValue())));
}

void TextInputField::loadValue()
{
    if (!shown_) return;
    // What is being typed may look different, as a blank before the next word does.
    const bool isOther = tidied(toUtf8(edit_->GetValue())) != tidied(value());
    if (isOther && !updating_) edit_->ChangeValue(toWx(value()));
    showColours();
}

void TextInputField::setEnabled(bool enable)
{
    DialogField::setEnabled(enable);
    showColours();
}

void TextInputField::onFocus(wxFocusEvent& event)
{
    event.Skip();
    focused_ = event.GetEventType() == wxEVT_SET_FOCUS;
    if (edit_) showColours();
    if (!focused_) CallAfter(&TextInputField::finish);
}

// A selection would look as if the focus were still here. Other programs may want it, though.
void TextInputField::finish()
{
    if (!edit_ || focused_ || !owner_.IsActive()) return;
    edit_->SelectNone();
    if (isPath() && toUtf8(edit_->GetValue()) != value()) edit_->ChangeValue(toWx(value())); // the whole one
}

void TextInputField::onHover(wxMouseEvent& event)
{
    event.Skip();
    hovered_ = event.GetEventType() == wxEVT_ENTER_WINDOW;
    if (edit_) showColours();
}

void TextInputField::showColours()
{
    if (!isThemed()) return;
    const bool isValid = validate();
    const auto theme = [this](ThemeEntry entry) { return owner_.installer().getThemeColour(entry); };
    Colour background = colour(isValid ? inputBackground : invalidBackground);
    Colour label = colour(foregroundColour);
    if (isSpecial()) { // with colours that are meant for buttons
        const Colour focused = theme(ThemeEntry::activeButtonsText);
        const Colour lit = focused_ ? focused : theme(ThemeEntry::defaultActiveButtonBackground);
        if (focused_ && isLegible(opaque(focused), backgroundOf(*owner_.panel()))) label = focused;
        if (isValid && (focused_ || hovered_) && isLegible(opaque(colour(inputForeground)), opaque(lit)))
            background = lit;
    }
    edit_->SetBackgroundColour(colourOrUsual(background));
    edit_->SetForegroundColour(colourOrUsual(colour(isValid ? inputForeground : invalidForeground)));
    if (enabled_) label_->SetForegroundColour(colourOrUsual(label));
}
