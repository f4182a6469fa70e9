#pragma once

#include "installer/window/text_input_field.h"

class EditBoxField : public TextInputField
{
  public:
    EditBoxField(MainFrame& owner, const DialogFieldRecord& record, InputLook look = InputLook::plain);

  protected:
    Sides placeEdit(int x, int labelWidth) const override;
    void tidy(std::string& text) const override; // no blanks at its ends
};

class PasswordField final : public EditBoxField
{
  public:
    using EditBoxField::EditBoxField;

  private:
    void tidy(std::string&) const override {}
    long editStyle() const override { return wxTE_PASSWORD; }
};

class SpecialEditBoxField final : public EditBoxField
{
  public:
    SpecialEditBoxField(MainFrame& owner, const DialogFieldRecord& record);

  private:
    Sides placeEdit(int x, int labelWidth) const override;
};
