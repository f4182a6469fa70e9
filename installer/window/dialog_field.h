#pragma once

#include "installer/description/dialog_elements.h"
#include "installer/variables/variable_manager.h"
#include "installer/window/discard.h"

#include <memory>
#include <string>
#include <vector>
#include <wx/event.h>
#include <wx/font.h>
#include <wx/stattext.h>
#include <wx/window.h>

class MainFrame;

// An input of a page and the variable that it edits. It lives as long as its page; the controls are children
// of the frame's panel.
class DialogField : public wxEvtHandler
{
  public:
    // Lengths in the record are pixels here.
    DialogField(MainFrame& owner, const DialogFieldRecord& record);

    void create(int x, int& y, int& nextId); // its controls; y moves on below the field if it is shown
    virtual void destroyControls();
    // From a control that was registered with MainFrame::addFieldId.
    virtual void onControlEvent(wxCommandEvent&) {}
    virtual void loadValue() {}  // from the variable
    virtual void storeValue() {} // into it
    virtual bool validate() { return true; }
    // By its condition hides the field, or places it at y and moves y on.
    virtual void updateLayout(int& y);
    virtual void setEnabled(bool enable);
    virtual void setShown(bool show);
    virtual void raiseControls();

    virtual wxWindow* input() const; // what takes the focus; null while nothing can be entered
    const std::vector<wxWindow*>& controls() const { return controls_; }
    bool owns(const wxWindow& control) const;
    const DialogFieldRecord& record() const { return record_; }

  protected:
    virtual void createControls(int x, int y, int& nextId) = 0; // each with the next id

    bool holds(const ConditionText& condition) const;
    std::string value() const;                               // of the variable
    void changeValue(const char* text, wxWindow* refocused); // by the user
    wxString tooltip() const;
    // As the description says, or else these; -1 and weightUnset are the panel's.
    wxFont makeFont(int usualSize, int usualWeight) const;
    wxSize sizeOf(const wxString& text, const wxFont& font) const;
    // In the field's label colour. Shortened when it is wider than its room; 0 is enough room.
    wxStaticText* createLabel(const wxString& text, const wxFont& font, int id, wxPoint position,
                              int room = 0) const;
    bool isThemed() const;
    void colourToggle(wxWindow& toggle) const; // a native one
    bool hasOwn(ColourSlot slot) const;        // a colour that the description gives it
    Colour colour(ColourSlot slot) const { return record_.layout.colours[slot]; }

    MainFrame& owner_;
    const DialogFieldRecord record_;
    const int gap_; // between its controls
    std::vector<wxWindow*> controls_;
    int top_ = 0;
    int height_ = 0; // with the space below
    bool shown_ = false;
    bool enabled_ = true;
};

using DialogFieldPtr = std::unique_ptr<DialogField, DeleteLater>;

// Makes the field with its controls. Null for a type that isn't shown in a window. The left edge is in
// pixels; lengths in the record are the description's.
DialogFieldPtr createDialogField(MainFrame& owner, DialogFieldRecord record, int x, int& y, int& nextId);
