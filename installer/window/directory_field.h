#pragma once

#include "installer/window/text_input_field.h"

// A folder, typed or chosen.
class DirectoryField : public TextInputField
{
  public:
    DirectoryField(MainFrame& owner, const DialogFieldRecord& record, InputLook look = InputLook::plain);
    void onControlEvent(wxCommandEvent& event) override;

  protected:
    Sides placeEdit(int x, int labelWidth) const override;
    virtual wxWindow* createButton(int id, wxPoint position, wxSize size) const;

    int buttonWidth_;

  private:
    void createControls(int x, int y, int& nextId) override;
    void tidy(std::string& text) const override;
    bool isPath() const override { return true; }
};

class SpecialDirectoryField final : public DirectoryField
{
  public:
    SpecialDirectoryField(MainFrame& owner, const DialogFieldRecord& record);

  private:
    Sides placeEdit(int x, int labelWidth) const override;
    wxWindow* createButton(int id, wxPoint position, wxSize size) const override;
};
