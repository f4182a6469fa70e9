#pragma once

#include "installer/engine/dialog_elements.h"
#include "installer/ui/discard.h"

#include <memory>
#include <wx/event.h>
#include <wx/window.h>

class MainFrame;

// An input of a page and the variable that it edits. It lives as long as its page; the controls are children
// of the frame's panel.
class DialogField : public wxEvtHandler
{
  public:
    DialogField(int index, const DialogFieldRecord& record);

    // From a control that was registered with MainFrame::addFieldId.
    virtual void onControlEvent(wxCommandEvent& event) = 0;
    // At the left edge x and the top y, which moves on below the field if it is shown.
    virtual void createControls(int x, int& y, int& nextId, bool shown) = 0;
    virtual void destroyControls();
    virtual void setEnabled(bool enable);
    virtual void raiseControls();
    virtual void loadValue() = 0;  // from the variable
    virtual void storeValue() = 0; // into it
    // Hides the field, or places it at y and moves y on, by its condition.
    virtual void updateLayout(int& y) = 0;
    virtual bool validate() = 0;
    virtual void setShown(bool show) = 0;

    const DialogFieldRecord& record() const { return record_; }
    void setOwner(MainFrame* owner) { owner_ = owner; }

  protected:
    void computePosition(int& x, int& y) const; // the field's own, if the description gives one

    const int gap_;
    const int index_; // in the dialog's list
    bool shown_ = false;
    bool enabled_ = true;
    wxWindow* mainControl_ = nullptr;
    int height_ = 0; // with the space below
    MainFrame* owner_ = nullptr;
    DialogFieldRecord record_;
};

using DialogFieldPtr = std::unique_ptr<DialogField, DeleteLater>;

// Makes the field with its controls. Null for a type that isn't shown in a window. The left edge is in
// pixels; sizes in the record are the description's.
DialogFieldPtr createDialogField(MainFrame& owner, const DialogFieldRecord& record, int x, int& y,
                                 int& nextId, int index, bool shown);
