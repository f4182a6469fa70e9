#include "installer/window/install_parameter_field.h"

#include "installer/ui/label_text.h"
#include "installer/window/main_frame.h"
#include "installer/window/shorten_text.h"
#include "installer/window/wx_text.h"
#include "utility/ascii.h"
#include "utility/integer_text.h"
#include "utility/path.h"
#include "utility/split_text.h"

void InstallParameterField::createControls(int x, int y, int& nextId)
{
    const wxFont font = makeFont(-1, weightUnset);
    const int width = record_.layout.width, left = 2 * width / 5 - gap_ / 2;
    label_ = createLabel(toWx(record_.label.view()), font, nextId++, {x, y}, left);
    text_ = createLabel("", font, nextId++, {x + left + gap_, y}, width - gap_ - left);
    controls_ = {label_, text_};
    height_ = label_->GetSize().y + gap_;
}

bool InstallParameterField::is(const char* kind) const
{
    return TUtils::sameIgnoringCase(record_.content.view(), kind);
}

std::string InstallParameterField::describeValue()
{
    std::string text = value();
    if (is("EditBox")) return text;
    if (is("Directory")) {
        TUtils::editText(text, TUtils::cleanPath);
        return text;
    }
    if (is("CheckBox")) return TUtils::parseInt(text.c_str()) != 0 ? "Yes" : "No";
    if (is("RadioButtons")) return describeOption();
    if (is("Info")) return textWithValues(owner_.variables(), record_.description.view());
    return "Error reading parameter!";
}

std::string InstallParameterField::describeOption()
{
    TUtils::CharStringArray options, tips;
    TUtils::splitString(record_.description.c_str(), ';', options, TUtils::splitKeepEmpty);
    TUtils::splitString(record_.tooltip.c_str(), ';', tips, TUtils::splitKeepEmpty);
    // One tip, or one more than there are options, begins with that of the label.
    const int first = tips.length() == 1 || tips.length() > options.length() ? 1 : 0;
    labelTip_ = first > 0 ? tips[0].view() : std::string_view();
    const std::string number = value();
    std::int32_t option = -1;
    if (!TUtils::parseInt32Strict(&option, number.c_str()) || option < 0 || option >= options.length() ||
        options[option].empty())
        return number;
    if (tips.length() >= options.length() && option + first < tips.length())
        optionTip_ = tips[option + first].view();
    return textWithValues(owner_.variables(), options[option].view());
}

void InstallParameterField::loadValue()
{
    labelTip_ = record_.tooltip.empty() && !is("Info") ? record_.description.view() : record_.tooltip.view();
    optionTip_.clear();
    value_ = describeValue();
    const wxString text = toWx(value_);
    wxString shown = text;
    const auto widthOf = [this](const wxString& part) { return text_->GetTextExtent(part).x; };
    const int room = text_->GetSize().x;
    if (widthOf(text) >= room) {
        if (is("Directory")) shown = shortenPath(text, room, widthOf);
        if (is("EditBox") || is("RadioButtons")) shown = shortenToWords(text, room, widthOf);
    }
    const auto expand = [this](const std::string& tip) {
        return toWx(textWithValues(owner_.variables(), tip));
    };
    text_->SetLabelText(shown);
    text_->SetToolTip(optionTip_.empty() && widthOf(text) >= room ? text : expand(optionTip_));
    label_->SetToolTip(expand(labelTip_));
    showColours();
}

bool InstallParameterField::validate()
{
    return !shown_ || !enabled_ || !is("Directory") || !value_.empty();
}

void InstallParameterField::showColours()
{
    Colour shown = colour(validate() ? foregroundColour : invalidForeground);
    if (shown == unsetColour) shown = colour(foregroundColour);
    if (!owner_.installer().hasColours() || !enabled_ || shown == unsetColour) return;
    for (wxWindow* control : controls_)
        control->SetForegroundColour(opaque(shown));
}
