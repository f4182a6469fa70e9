#pragma once

#include "installer/window/dialog_field.h"

#include <wx/stattext.h>
#include <wx/textctrl.h>

enum class InputLook { plain, special }; // special ones follow the pointer and the focus with their colours

// A label and an edit, whose text goes into the variable with each key.
class TextInputField : public DialogField
{
  public:
    TextInputField(MainFrame& owner, const DialogFieldRecord& record, InputLook look);
    void destroyControls() override;
    void loadValue() override;
    void storeValue() override;
    bool validate() override;
    void setEnabled(bool enable) override;

  protected:
    struct Sides {
        int left;
        int right;
    };
    virtual Sides placeEdit(int x, int labelWidth) const = 0; // beside a text of this width
    virtual void tidy(std::string& text) const = 0;
    virtual bool isPath() const { return false; }
    virtual long editStyle() const { return 0; }

    void createControls(int x, int y, int& nextId) override;
    bool isSpecial() const { return look_ == InputLook::special; }

    wxTextCtrl* edit_ = nullptr;

  private:
    void onText(wxCommandEvent& event);
    void onFocus(wxFocusEvent& event);
    void dropLineEnds();
    void finish();
    void onHover(wxMouseEvent& event);
    std::string tidied(std::string text) const;
    void write(const std::string& text) const;
    void showColours();

    const InputLook look_;
    wxStaticText* label_ = nullptr;
    bool updating_ = false; // the page, after a key in this field
    bool edited_ = false;   // since the text was tidied
    bool focused_ = false;
    bool hovered_ = false;
};
