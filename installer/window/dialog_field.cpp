#include "installer/window/dialog_field.h"

#include "installer/window/main_frame.h"
#include "installer/window/native_toggles.h"
#include "installer/window/theme.h"
#include "installer/window/ui_scale.h"
#include "installer/window/wx_text.h"
#include "utility/ascii.h"

#include <algorithm>

DialogField::DialogField(MainFrame& owner, const DialogFieldRecord& record)
    : owner_(owner), record_(record), gap_(px(8))
{
}

void DialogField::create(int x, int& y, int& nextId)
{
    top_ = y;
    createControls(x, y, nextId);
    updateLayout(y);
    loadValue();
    raiseControls();
}

void DialogField::destroyControls()
{
    for (wxWindow*& control : controls_)
        discard(control);
    controls_.clear();
}

void DialogField::updateLayout(int& y)
{
    const bool show = holds(record_.condition);
    if (show) {
        for (wxWindow* control : controls_)
            control->Move(control->GetPosition() + wxPoint(0, y - top_));
        top_ = y;
        y += height_;
    }
    setShown(show);
}

void DialogField::setEnabled(bool enable)
{
    enabled_ = enable;
    for (wxWindow* control : controls_)
        if (control->IsThisEnabled() != enable) control->Enable(enable);
}

void DialogField::setShown(bool show)
{
    shown_ = show;
    for (wxWindow* control : controls_)
        control->Show(show);
}

void DialogField::raiseControls()
{
    for (wxWindow* control : controls_)
        control->Raise();
}

wxWindow* DialogField::input() const
{
    const auto found = std::ranges::find_if(controls_, &wxWindow::CanAcceptFocusFromKeyboard);
    return found == controls_.end() ? nullptr : *found;
}

bool DialogField::owns(const wxWindow& control) const
{
    return std::ranges::find(controls_, &control) != controls_.end();
}

bool DialogField::holds(const ConditionText& condition) const
{
    return owner_.variables().evaluateCondition(condition.c_str()) != 0; // a faulty one is true
}

std::string DialogField::value() const
{
    std::string text;
    owner_.variables().getValue(record_.variable.c_str(), text);
    return text;
}

void DialogField::changeValue(const char* text, wxWindow* refocused)
{
    std::string old;
    const VariableSource source = owner_.variables().getValue(record_.variable.c_str(), old);
    if (!VariableManager::isValueResultOk(source) || TUtils::sameIgnoringCase(old, text)) return;
    owner_.variables().setValue(record_.variable.c_str(), text);
    owner_.variableChanged(record_.variable.c_str(), refocused);
}

wxString DialogField::tooltip() const
{
    return toWx(record_.tooltip.empty() ? record_.description.view() : record_.tooltip.view());
}

wxFont DialogField::makeFont(int usualSize, int usualWeight) const
{
    const ElementLayout& layout = record_.layout;
    return MakeFont(layout.fontSize == -1 ? usualSize : layout.fontSize,
                    layout.fontWeight == weightUnset ? usualWeight : layout.fontWeight, owner_.panel());
}

wxSize DialogField::sizeOf(const wxString& text, const wxFont& font) const
{
    wxSize size;
    owner_.panel()->GetTextExtent(text, &size.x, &size.y, nullptr, nullptr, &font);
    return size;
}

// The toolkit would take the size in the panel's font.
wxStaticText* DialogField::createLabel(const wxString& text, const wxFont& font, int id, wxPoint position,
                                       int room) const
{
    wxSize size = sizeOf(text.empty() ? "X" : wxControl::RemoveMnemonics(text), font);
    if (room > 0) size.x = room;
    auto* label = MakeStaticText(isThemed(), owner_.panel(), id, text, position, size,
                                 wxST_ELLIPSIZE_END | wxST_NO_AUTORESIZE,
                                 owner_.installer().getThemeColour(ThemeEntry::inactiveText));
    label->SetFont(font);
    if (hasOwn(foregroundColour)) label->SetForegroundColour(opaque(colour(foregroundColour)));
    return label;
}

void DialogField::colourToggle(wxWindow& toggle) const
{
    if (hasOwn(foregroundColour))
        colourMark(toggle, backgroundOf(*owner_.panel()), opaque(colour(foregroundColour)));
}

bool DialogField::hasOwn(ColourSlot slot) const
{
    return owner_.installer().hasColours() && colour(slot) != unsetColour;
}

bool DialogField::isThemed() const
{
    return owner_.installer().isThemeApplied();
}
