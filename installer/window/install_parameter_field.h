#pragma once

#include "installer/window/dialog_field.h"

// What the user has chosen on earlier pages, to read only.
class InstallParameterField final : public DialogField
{
  public:
    using DialogField::DialogField;
    void loadValue() override;
    bool validate() override;

  private:
    void createControls(int x, int y, int& nextId) override;
    bool is(const char* kind) const; // as the `Content` says
    std::string describeValue();
    std::string describeOption();
    void showColours();

    wxStaticText* label_ = nullptr;
    wxStaticText* text_ = nullptr;
    std::string value_; // as it is shown, in full
    std::string labelTip_;
    std::string optionTip_;
};
