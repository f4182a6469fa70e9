#pragma once

#include "installer/window/dialog_field.h"
#include "installer/window/settable_control.h"

// Its variable is "1" or "0".
class CheckBoxField final : public DialogField
{
  public:
    CheckBoxField(MainFrame& owner, const DialogFieldRecord& record, bool isSpecial);
    void onControlEvent(wxCommandEvent& event) override;
    void loadValue() override;
    void storeValue() override;

  private:
    void createControls(int x, int y, int& nextId) override;
    wxSettableControl* createBox(wxPoint position, int id) const;

    const bool isSpecial_;
    wxSettableControl* box_ = nullptr;
};
