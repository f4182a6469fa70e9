#pragma once

#include "installer/engine/installer.h"
#include "installer/ui/dialog_field.h"
#include "installer/ui/page_control.h"

#include <utility>
#include <vector>
#include <wx/frame.h>
#include <wx/panel.h>

class ProgressBarInterface;
class WxGUI;

struct PageButton {
    int id = 0;
    wxWindow* window = nullptr;
    DialogButtonRecord record;
};

// What a dialog or its sub-dialog shows.
struct PageContent {
    std::vector<DialogFieldPtr> fields;
    std::vector<PageControl> controls;
    std::vector<PageButton> buttons;
};

// The one window of the installer. All pages are drawn on its panel.
class MainFrame : public wxFrame
{
  public:
    MainFrame(WxGUI& ui, Installer& installer);

    Installer& installer() const { return installer_; }
    VariableManager& variables() const { return *installer_.getVariableManager(); }
    wxPanel* panel() const { return panel_; } // the parent of all controls
    wxSize getPageSize() const;               // also while the window is iconized
    int lineHeight() const { return lineHeight_; }

    // For fields. Clicks on a check box, radio button or button with this id go to the field.
    void addFieldId(int id, DialogField& field) { fieldIds_.emplace_back(id, &field); }
    // After a change of this variable: updates what depends on it. The focus then goes to this window, or
    // stays where it is for null.
    void variableChanged(const char* name, wxWindow* refocused);
    void updatePage(unsigned updateFlags, wxWindow* refocused); // UpdateFlags
    // While an edit has the focus, Return moves on to the next control.
    void setReturnMovesFocus(bool moves) { returnMovesFocus_ = moves; }

    void bindDragHandlers(wxWindow* window); // lets the user drag the frame by it
    void setMainProgress(ProgressBarInterface* bar) { mainProgress_ = bar; }

  private:
    WxGUI& ui_;
    Installer& installer_;
    wxPanel* panel_ = nullptr;
    int lineHeight_ = 0;
    bool returnMovesFocus_ = false;
    ProgressBarInterface* mainProgress_ = nullptr;
    PageContent main_;
    PageContent sub_;
    std::vector<std::pair<int, DialogField*>> fieldIds_;
};
