#pragma once

#include "installer/window/dialog_field.h"
#include "installer/window/settable_control.h"

#include <wx/radiobut.h>
#include <wx/stattext.h>

// Its variable is the number of the chosen option, from 0.
class RadioButtonsField final : public DialogField
{
  public:
    RadioButtonsField(MainFrame& owner, const DialogFieldRecord& record, bool isSpecial);
    void destroyControls() override;
    void onControlEvent(wxCommandEvent& event) override;
    void loadValue() override;
    void storeValue() override;

  private:
    void createControls(int x, int y, int& nextId) override;
    void createOptions(int& nextId);
    wxSettableControl* createOption(int id, const wxString& text, bool isFirst) const;
    void arrange(int x, int y);
    void arrangeInRows(int x, int y);
    int indent() const;
    int optionRoom() const;

    void updateAvailability();
    int findAvailable(int first) const; // the next one, also from the start again; -1 for none
    int chosen() const;                 // -1 for none
    void choose(int option);
    void storeReplacement();

    struct Option {
        wxSettableControl* control;
        bool isAvailable = true;
    };
    std::vector<Option> options_;
    wxStaticText* label_ = nullptr;
    wxRadioButton* none_ = nullptr; // the toolkit's buttons can't be switched off: this hidden one is chosen
    const bool isSpecial_;
    bool isHorizontal_ = false;
    bool allowsNone_ = false;
};
