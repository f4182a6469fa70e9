#pragma once

#include "installer/window/dialog_field.h"

// "Read the {licence} or {ask us}": what stands in braces does something when it is clicked.
class TextWithLinksField final : public DialogField
{
  public:
    using DialogField::DialogField;
    void onControlEvent(wxCommandEvent& event) override;
    wxWindow* input() const override { return nullptr; }

  private:
    void createControls(int x, int y, int& nextId) override;
    wxWindow* createLink(int id, const wxString& text, wxPoint position, wxSize size,
                         const wxFont& font) const;

    struct Link {
        int id;
        std::string action; // see DialogManager::performButtonActions
    };
    std::vector<Link> links_;
};
