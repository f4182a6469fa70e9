#include "installer/ui/radio_buttons_field.h"

#include "installer/ui/custom_toggles.h"
#include "installer/ui/main_frame.h"
#include "installer/ui/native_toggles.h"
#include "installer/ui/ui_scale.h"
#include "installer/ui/wx_text.h"
#include "utility/integer_text.h"
#include "utility/same_text.h"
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
    for (int i = 0; i < texts.length(); ++i) {
        const int id = nextId++;
        wxString text = toWx(owner_.variables().expandToString(texts[i].c_str()).view());
        if (texts[i].view().find('[') != std::string_view::npos) text.Replace("&", "&&", !isSpecial_);
        options_.push_back({createOption(id, text.Strip(wxString::both), i == 0)});
        wxWindow* control = options_.back().control->GetControl();
        if (i < tips.length()) control->SetToolTip(toWx(tips[i].view()));
        controls_.push_back(control);
        owner_.addFieldId(id, *this);
    }
}

wxSettableControl* RadioButtonsField::createOption(int id, const wxString& text, bool isFirst) const
{
    wxPanel* panel = owner_.panel();
    if (!isSpecial_ && !isThemed()) return new wxNativeRadioButton(panel, id, text);
    if (!isSpecial_) {
        const Colour label = colour(foregroundColour);
        return new wxCustomRadioButton(panel, id, text, wxDefaultPosition, wxDefaultSize, 0,
                                       label == unsetColour ? wxColour() : opaque(label),
                                       owner_.installer().getThemeColour(ThemeEntry::inactiveText));
    }
    const wxFont font = makeFont(15, weightNormal);
    wxSize size(record_.layout.width, record_.layout.height);
    if (size.y <= 0) {
        size = sizeOf(text, font);
        size.y = std::max(px(37), size.y) | 1; // the circle has a middle
        size.x += size.y + px(4);
    }
    return new wxSpecialRadioButton(panel, id, text, wxDefaultPosition, size,
                                    {.background = colour(backgroundColour),
                                     .foreground = colour(foregroundColour),
                                     .activeBackground = colour(inputBackground),
                                     .activeForeground = colour(inputForeground)},
                                    wxTAB_TRAVERSAL | (isFirst ? wxRB_GROUP : 0), 0, font,
                                    colour(buttonForeground), colour(buttonBackground), 17, 11, 6);
}

void RadioButtonsField::arrange(int x, int y)
{
    const int width = record_.layout.width, labelHeight = label_->GetSize().y;
    const int indent = isSpecial_ ? 0 : gap_;
    int top = y + gap_;
    if (!isHorizontal_) {
        label_->Move(x, top);
        top += labelHeight + gap_;
        for (const Option& option : options_) {
            option.control->GetControl()->Move(x + indent, top);
            top += option.control->GetControl()->GetSize().y + gap_;
        }
        height_ = top + gap_ - y;
        return;
    }
    int rowHeight = labelHeight;
    for (const Option& option : options_)
        rowHeight = std::max(rowHeight, option.control->GetControl()->GetSize().y);
    label_->Move(x, top + (rowHeight - labelHeight) / 2);
    const int count = std::max(static_cast<int>(options_.size()), 1);
    const int room = 2 * width / 3, step = room / count;
    int widest = 0, used = 0;
    for (const Option& option : options_) {
        const int length = option.control->GetControl()->GetSize().x;
        widest = std::max(widest, length);
        used += length + gap_;
    }
    const bool isUneven = widest > step && used <= room; // long ones take what the others leave
    int left = x + width / 3 + indent;
    for (const Option& option : options_) {
        wxWindow* control = option.control->GetControl();
        control->Move(left, top + (rowHeight - control->GetSize().y) / 2);
        left += isUneven ? control->GetSize().x + gap_ + (room - used) / count : step;
    }
    height_ = std::max(labelHeight + 2 * gap_, rowHeight + gap_);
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
