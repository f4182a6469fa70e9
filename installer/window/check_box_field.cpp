#include "installer/window/check_box_field.h"

#include "installer/window/custom_toggles.h"
#include "installer/window/main_frame.h"
#include "installer/window/native_toggles.h"
#include "installer/window/ui_scale.h"
#include "installer/window/wx_text.h"

#include <algorithm>

CheckBoxField::CheckBoxField(MainFrame& owner, const DialogFieldRecord& record, bool isSpecial)
    : DialogField(owner, record), isSpecial_(isSpecial)
{
}

wxSettableControl* CheckBoxField::createBox(wxPoint position, int id) const
{
    const wxString label = toWx(record_.label.view());
    if (!isSpecial_) {
        auto* box = new wxNativeCheckBox(owner_.panel(), id, label, position,
                                         wxSize(record_.layout.width, record_.layout.height));
        if (hasOwn(foregroundColour)) box->SetForegroundColour(opaque(colour(foregroundColour)));
        colourToggle(*box);
        shortenLabel(*box);
        return box;
    }
    const wxFont font = makeFont(15, weightNormal);
    wxSize size = sizeOf(label, font);
    size.y = std::max(px(36), size.y + 2);
    size.x = std::min(size.x + size.y + px(6), owner_.getPageSize().x - position.x);
    return new wxSpecialCheckBox(owner_.panel(), id, label, position, size,
                                 {.background = colour(backgroundColour),
                                  .foreground = colour(foregroundColour),
                                  .activeBackground = colour(inputBackground),
                                  .activeForeground = colour(inputForeground)},
                                 wxTAB_TRAVERSAL, 0, font, colour(buttonForeground),
                                 colour(buttonBackground));
}

void CheckBoxField::createControls(int x, int y, int& nextId)
{
    const int id = nextId++;
    box_ = createBox({x, y}, id);
    wxWindow* control = box_->GetControl();
    controls_ = {control};
    control->SetToolTip(tooltip());
    height_ = control->GetSize().y + gap_ * 3 / 2;
    owner_.addFieldId(id, *this);
}

void CheckBoxField::onControlEvent(wxCommandEvent&)
{
    changeValue(box_->GetValue() ? "1" : "0", box_->GetControl());
}

void CheckBoxField::loadValue()
{
    box_->SetValue(value().starts_with('1'));
}

// A click is stored at once. Here only what the variable held before is made a choice; another box may show
// it.
void CheckBoxField::storeValue()
{
    const std::string stored = value();
    if (shown_ && stored != "0" && stored != "1")
        owner_.variables().setValue(record_.variable.c_str(), box_->GetValue() ? "1" : "0");
}
