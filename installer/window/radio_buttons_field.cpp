#include "installer/window/radio_buttons_field.h"

#include "installer/ui/label_text.h"
#include "installer/window/custom_toggles.h"
#include "installer/window/main_frame.h"
#include "installer/window/native_toggles.h"
#include "installer/window/ui_scale.h"
#include "installer/window/wx_text.h"
#include "utility/ascii.h"
#include "utility/integer_text.h"
#include "utility/split_text.h"

#include <algorithm>

RadioButtonsField::RadioButtonsField(MainFrame& owner, const DialogFieldRecord& record, bool isSpecial)
    : DialogField(owner, record), isSpecial_(isSpecial)
{
    TUtils::CharStringArray styles;
    TUtils::splitString(record.style.c_str(), ';', styles);
    for (const TUtils::CharString& style : styles) {
        if (TUtils::sameIgnoringCase(style.view(), "horizontal")) isHorizontal_ = true;
        if (TUtils::sameIgnoringCase(style.view(), "vertical")) isHorizontal_ = false;
        if (TUtils::sameIgnoringCase(style.view(), "allow_empty")) allowsNone_ = true;
    }
}

void RadioButtonsField::createControls(int x, int y, int& nextId)
{
    const wxFont font = isSpecial_ ? makeFont(15, weightLight) : makeFont(-1, weightUnset);
    label_ = createLabel(toWx(record_.label.view()), font, nextId++, wxPoint(x, y));
    label_->SetToolTip(toWx(record_.tooltip.view()));
    const int width = record_.layout.width;
    const int labelRoom = isHorizontal_ ? 2 * width / 3 - gap_ : width;
    if (label_->GetSize().x > labelRoom) label_->SetSize(labelRoom, -1);
    controls_ = {label_};
    createOptions(nextId);
    arrange(x, y);
}

void RadioButtonsField::createOptions(int& nextId)
{
    if (!isSpecial_) {
        none_ = new wxRadioButton(owner_.panel(), wxID_ANY, "", wxDefaultPosition, wxDefaultSize, wxRB_GROUP);
        none_->Hide();
    }
    TUtils::CharStringArray texts, tips;
    TUtils::splitString(record_.content.c_str(), ';', texts);
    TUtils::splitString(record_.description.c_str(), ';', tips, TUtils::splitKeepEmpty);
    const int room = optionRoom();
    for (int i = 0; i < texts.length(); ++i) {
        const int id = nextId++;
        wxString text = toWx(labelWithValues(owner_.variables(), texts[i].view()));
        options_.push_back({createOption(id, text.Strip(wxString::both), i == 0)});
        wxWindow* control = options_.back().control->GetControl();
        if (control->GetSize().x > room) control->SetSize(room, -1);
        if (i < tips.length()) control->SetToolTip(toWx(textWithValues(owner_.variables(), tips[i].view())));
        controls_.push_back(control);
        owner_.addFieldId(id, *this);
    }
}

wxSettableControl* RadioButtonsField::createOption(int id, const wxString& text, bool isFirst) const
{
    wxPanel* panel = owner_.panel();
    if (!isSpecial_ && !isThemed()) {
        auto* button = new wxNativeRadioButton(panel, id, text);
        if (hasOwn(foregroundColour)) button->SetForegroundColour(opaque(colour(foregroundColour)));
        colourToggle(*button);
        shortenLabel(*button);
        return button;
    }
    if (!isSpecial_) {
        const Colour label = colour(foregroundColour);
        auto* button = new wxCustomRadioButton(panel, id, text, wxDefaultPosition, wxDefaultSize, 0,
                                               label == unsetColour ? wxColour() : opaque(label),
                                               owner_.installer().getThemeColour(ThemeEntry::inactiveText));
        colourToggle(*button);
        return button;
    }
    const wxFont font = makeFont(15, weightNormal);
    wxSize size(record_.layout.width, record_.layout.height);
    if (size.y <= 0) {
        size = sizeOf(text, font);
        size.y = std::max(px(37), size.y) | 1; // the circle has a middle
        size.x = std::min(size.x + size.y + px(4), optionRoom());
    }
    return new wxSpecialRadioButton(panel, id, text, wxDefaultPosition, size,
                                    {.background = colour(backgroundColour),
                                     .foreground = colour(foregroundColour),
                                     .activeBackground = colour(inputBackground),
                                     .activeForeground = colour(inputForeground)},
                                    wxTAB_TRAVERSAL | (isFirst ? wxRB_GROUP : 0), 0, font,
                                    colour(buttonForeground), colour(buttonBackground), 17, 11, 6);
}

int RadioButtonsField::indent() const
{
    return isSpecial_ ? 0 : gap_;
}

// For one of them; longer ones are shortened.
int RadioButtonsField::optionRoom() const
{
    const int width = record_.layout.width;
    return (isHorizontal_ ? width - std::max(width / 3, label_->GetSize().x + gap_) : width) - indent();
}

void RadioButtonsField::arrange(int x, int y)
{
    if (isHorizontal_) return arrangeInRows(x, y);
    int top = y + gap_;
    label_->Move(x, top);
    top += label_->GetSize().y + gap_;
    for (const Option& option : options_) {
        wxWindow* const control = option.control->GetControl();
        control->Move(x + indent(), top);
        top += control->GetSize().y + gap_;
    }
    height_ = top + gap_ - y;
}

// Beside the label in columns, if they fit there. Long ones take what the others leave, and what doesn't fit
// goes below.
void RadioButtonsField::arrangeInRows(int x, int y)
{
    const int labelHeight = label_->GetSize().y, count = std::max(static_cast<int>(options_.size()), 1);
    const int beside = std::max(record_.layout.width / 3, label_->GetSize().x + gap_);
    const int start = x + beside + indent(), room = record_.layout.width - beside, column = room / count;
    int rowHeight = labelHeight, widest = 0, used = 0;
    for (const Option& option : options_) {
        const wxSize size = option.control->GetControl()->GetSize();
        rowHeight = std::max(rowHeight, size.y);
        widest = std::max(widest, size.x);
        used += size.x + gap_;
    }
    const int spare = std::max(room - used, 0) / count;
    int left = start, top = y + gap_;
    label_->Move(x, top + (rowHeight - labelHeight) / 2);
    for (const Option& option : options_) {
        wxWindow* const control = option.control->GetControl();
        const wxSize size = control->GetSize();
        if (left > start && left + size.x > start + room) {
            left = start;
            top += rowHeight + gap_;
        }
        control->Move(left, top + (rowHeight - size.y) / 2);
        left += widest > column ? size.x + gap_ + spare : column;
    }
    height_ = top - y - gap_ + std::max(labelHeight + 2 * gap_, rowHeight + gap_);
}

void RadioButtonsField::destroyControls()
{
    DialogField::destroyControls();
    options_.clear();
    if (none_) DeleteLater()(none_);
    none_ = nullptr;
}

void RadioButtonsField::updateAvailability()
{
    TUtils::CharStringArray conditions;
    TUtils::splitString(record_.enable.c_str(), '|', conditions);
    bool any = false;
    for (std::size_t i = 0; i < options_.size(); ++i) {
        Option& option = options_[i];
        if (static_cast<int>(i) < conditions.length())
            option.isAvailable = holds(conditions[static_cast<int>(i)].view());
        any = any || option.isAvailable;
        wxWindow* control = option.control->GetControl();
        if (control->IsThisEnabled() != option.isAvailable) control->Enable(option.isAvailable);
    }
    label_->Enable(any);
}

int RadioButtonsField::findAvailable(int first) const
{
    const int count = static_cast<int>(options_.size());
    for (int i = 0; i < count; ++i)
        if (options_[static_cast<std::size_t>((first + i) % count)].isAvailable) return (first + i) % count;
    return -1;
}

int RadioButtonsField::chosen() const
{
    const auto found = std::ranges::find_if(options_, [](const Option& o) { return o.control->GetValue(); });
    return found == options_.end() ? -1 : static_cast<int>(found - options_.begin());
}

void RadioButtonsField::choose(int option)
{
    if (none_ && option < 0) none_->SetValue(true);
    for (int i = 0; i < static_cast<int>(options_.size()); ++i) // the toolkit's clear each other
        if (isSpecial_ || i == option) options_[static_cast<std::size_t>(i)].control->SetValue(i == option);
}

void RadioButtonsField::onControlEvent(wxCommandEvent& event)
{
    for (int i = 0; i < static_cast<int>(options_.size()); ++i) {
        wxWindow* control = options_[static_cast<std::size_t>(i)].control->GetControl();
        if (control->GetId() != event.GetId()) continue;
        choose(i);
        changeValue(std::to_string(i).c_str(), control);
        return;
    }
}

void RadioButtonsField::loadValue()
{
    updateAvailability();
    std::int32_t wanted = -1;
    const bool isNumber = TUtils::parseInt32Strict(&wanted, value().c_str());
    if (!isNumber || wanted < 0 || wanted >= static_cast<int>(options_.size())) wanted = -1;
    const int found = wanted < 0 && allowsNone_ ? -1 : findAvailable(std::max<int>(wanted, 0));
    choose(found);
    if (found != wanted) CallAfter(&RadioButtonsField::storeReplacement); // others are being loaded just now
}

void RadioButtonsField::storeReplacement()
{
    const int option = chosen();
    if (shown_ && option >= 0) changeValue(std::to_string(option).c_str(), nullptr);
}

void RadioButtonsField::storeValue()
{
    const int option = chosen();
    if (shown_ && option >= 0)
        owner_.variables().setValue(record_.variable.c_str(), std::to_string(option).c_str());
}
