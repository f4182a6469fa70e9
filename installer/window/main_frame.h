#pragma once

#include "installer/engine/exchange_info.h"
#include "installer/window/dialog_field.h"
#include "installer/window/page_control.h"
#include "installer/window/stray_input.h"

#include <array>
#include <string_view>
#include <utility>
#include <vector>
#include <wx/bmpbndl.h>
#include <wx/frame.h>
#include <wx/panel.h>
#include <wx/stopwatch.h>
#include <wx/timer.h>
#include <wx/weakref.h>

class WxGUI;

constexpr int altCommand = 401; // of a key that belongs to no button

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
    MainFrame(WxGUI& ui, InstallExchangeInfo& installer, wxSize pageSize, bool hasCaption);
    ~MainFrame() override;

    WxGUI& ui() const { return ui_; }
    InstallExchangeInfo& installer() const { return installer_; }
    VariableManager& variables() const { return *installer_.getVariableManager(); }
    wxPanel* panel() const { return panel_; } // the parent of all controls
    void setPageSize(wxSize size, bool hasCaption);
    wxSize getPageSize() const { return pageSize_; }
    void setPageColour(Colour background); // unset: the desktop's

    // For fields. Clicks on a check box, radio button or button with this id go to the field.
    void addFieldId(int id, DialogField& field) { page.fieldIds.emplace_back(id, &field); }
    // After a change of this variable: updates what depends on it, and these parts (UpdateFlags) anyway. The
    // focus then goes to this window, or stays where it is for null.
    void variableChanged(const char* name, wxWindow* refocused, unsigned updateFlags = 0);
    void updatePage(unsigned updateFlags, wxWindow* refocused); // UpdateFlags
    // See DialogManager::performButtonActions. False if they end the run.
    bool performActions(const char* actions);

    void bindDragHandlers(wxWindow* window); // lets the user drag the frame by it

    PageButton createDialogButton(const DialogButtonRecord& record, int& nextId);
    PageControl* findControl(std::string_view name); // on the page or retained
    std::vector<PageControl*> allControls();
    int currentDialog() const;
    // Of the task states, over this colour. Lengths of 0 take the icons' own. Empty without icons.
    wxVector<wxBitmapBundle> createTaskIcons(const wxColour& background, wxSize size) const;

    // main_frame_focus.cpp
    void focusDefaultButton(bool force = false); // or what has to be done before it can be pressed
    void returnFocus();                          // once what should have it is enabled again
    void forgetFocus();                          // of the page that is left

    // Until the window is idle or has to show something, it keeps its picture: nobody sees a page being
    // built.
    void holdPicture();
    void releasePicture();

    ShownPage page;
    std::vector<PageControl> retained; // by the next sub-dialog
    std::vector<LimitedText<200>> taskRows;

  private:
    void loadIcons();
    bool readPicture(const char* alias, wxImage& picture) const;
    void applyCaption();
    void stayOnScreen();

    const PageButton* findButton(int id);
    void onCommand(wxCommandEvent& event);
    void onButtonPress(int id);
    void onCharHook(wxKeyEvent& event);
    bool onReturn(); // false if the focused control deals with it
    void onEscape();
    bool onMnemonic(unsigned key);
    void onAltKey();
    void onDrag(wxMouseEvent& event);

    const PageButton* defaultButton(); // null without one
    wxWindow* anyButton();
    wxWindow* inputToComplete();
    void focusButton(wxWindow* wanted);
    void focusBehind(const wxWindow& control); // the next field, or behind the last one the default button
    void keepFocus();
    void orderForTab();
    void onClose(wxCloseEvent& event);
    void poll();

    WxGUI& ui_;
    InstallExchangeInfo& installer_;
    wxPanel* panel_ = nullptr;
    wxSize pageSize_;
    bool hasCaption_ = false;
    std::vector<wxImage> taskIcons_; // one for each TaskState, or none at all

    bool holdsPicture_ = false;
    StrayInput strayInput_;
    bool altDown_ = false;
    bool hasChosenFocus_ = false;     // the user, on this page
    wxWeakRef<wxWindow> refocused_;   // after an update of the page
    wxWeakRef<wxWindow> lastFocused_; // when all was well
    wxWeakRef<wxWindow> awaited_;     // gets the focus back from the next one once it is enabled
    wxWeakRef<wxWindow> standIn_;

    wxTimer timer_;
    wxStopWatch sincePoll_;
    wxPoint dragOffset_; // of the pointer in the frame
};
