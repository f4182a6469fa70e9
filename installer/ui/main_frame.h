#pragma once

#include "installer/engine/installer.h"
#include "installer/ui/dialog_field.h"
#include "installer/ui/page_control.h"

#include <array>
#include <string_view>
#include <utility>
#include <vector>
#include <wx/frame.h>
#include <wx/imaglist.h>
#include <wx/panel.h>
#include <wx/stopwatch.h>
#include <wx/timer.h>
#include <wx/weakref.h>

class WxGUI;

enum CommandId { returnCommand = 400, altCommand = 401 }; // of keys that belong to no button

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
    int nextFieldId = 0;
    bool stored = false; // the variables hold what the fields do
};

struct ShownPage {
    std::array<PageContent*, 2> parts() { return {&dialog, &subDialog}; }

    PageContent dialog;
    PageContent subDialog;
    std::vector<std::pair<int, DialogField*>> fieldIds;
};

// The one window of the installer. All pages are drawn on its panel.
class MainFrame : public wxFrame
{
  public:
    MainFrame(WxGUI& ui, Installer& installer, wxSize pageSize, bool hasCaption);
    ~MainFrame() override;

    WxGUI& ui() const { return ui_; }
    Installer& installer() const { return installer_; }
    VariableManager& variables() const { return *installer_.getVariableManager(); }
    wxPanel* panel() const { return panel_; } // the parent of all controls
    void setPageSize(wxSize size, bool hasCaption);
    wxSize getPageSize() const { return pageSize_; }
    int lineHeight() const { return lineHeight_; }

    // For fields. Clicks on a check box, radio button or button with this id go to the field.
    void addFieldId(int id, DialogField& field) { page.fieldIds.emplace_back(id, &field); }
    // After a change of this variable: updates what depends on it, and these parts (UpdateFlags) anyway. The
    // focus then goes to this window, or stays where it is for null.
    void variableChanged(const char* name, wxWindow* refocused, unsigned updateFlags = 0);
    void updatePage(unsigned updateFlags, wxWindow* refocused); // UpdateFlags
    // See DialogManager::performButtonActions. False if they end the run.
    bool performActions(const char* actions);
    // While an edit has the focus, Return moves on to the next control.
    void setReturnMovesFocus(bool moves) { returnMovesFocus_ = moves; }

    void bindDragHandlers(wxWindow* window); // lets the user drag the frame by it

    PageButton createDialogButton(const DialogButtonRecord& record, int& nextId);
    void showControl(PageControl& control, bool show);
    PageControl* findControl(std::string_view name); // on the page or retained
    std::vector<PageControl*> allControls();
    int currentDialog() const;
    // Of the task states, over this colour. Lengths of 0 take the icons' own. Null without icons.
    wxImageList* createTaskImageList(const wxColour& background, int width, int height) const;

    // main_frame_keyboard.cpp
    void buildAccelerators();
    void focusDefaultButton(bool force = false);
    void forgetFocus(); // of the page that is left

    ShownPage page;
    std::vector<PageControl> retained; // by the next sub-dialog
    std::vector<LimitedText<200>> taskRows;

  private:
    void loadIcons();
    bool readPicture(const char* alias, wxImage& picture) const;
    void applyCaption();
    void createStaticBitmap(PageControl& control);

    const PageButton* findButton(int id);
    void onCommand(wxCommandEvent& event);
    void onButtonPress(int id);
    void onCharHook(wxKeyEvent& event);
    void onReturn();
    void onAltKey();
    void onDrag(wxMouseEvent& event);
    void keepFocus();
    void onClose(wxCloseEvent& event);
    void poll();

    WxGUI& ui_;
    Installer& installer_;
    wxPanel* panel_ = nullptr;
    wxSize pageSize_;
    bool hasCaption_ = false;
    int lineHeight_ = 0;
    std::vector<wxImage> taskIcons_; // one for each TaskState, or none at all

    int defaultButton_ = 100;
    bool returnMovesFocus_ = false;
    bool altDown_ = false;
    wxWeakRef<wxWindow> refocused_; // after an update of the page

    wxTimer timer_;
    wxStopWatch sincePoll_;
    wxPoint dragOffset_; // of the pointer in the frame
};
