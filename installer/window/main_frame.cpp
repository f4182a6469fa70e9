#include "installer/window/main_frame.h"

#include "installer/payload/installer_files.h"
#include "installer/window/picture_scaling.h"
#include "installer/window/pictures.h"
#include "installer/window/ui_scale.h"
#include "installer/window/wx_gui.h"
#include "installer/window/wx_text.h"
#include "utility/ascii.h"

#include <algorithm>
#include <gtk/gtk.h>
#include <memory>
#include <utility>
#include <wx/accel.h>
#include <wx/app.h>
#include <wx/display.h>
#include <wx/icon.h>
#include <wx/settings.h>

namespace {

constexpr int pollInterval = 1000; // milliseconds

wxString titleOf(InstallExchangeInfo& installer)
{
    std::string title;
    installer.getProductTitle(title);
    return toWx(LimitedText<400>(title).view());
}

} // namespace

// The sizes that the toolkit is given at first don't count: it takes the first one that changes them.
MainFrame::MainFrame(WxGUI& ui, InstallExchangeInfo& installer, wxSize pageSize, bool hasCaption)
    : wxFrame(nullptr, wxID_ANY, titleOf(installer), wxDefaultPosition, wxDefaultSize,
              hasCaption ? wxCAPTION | wxSYSTEM_MENU | wxMINIMIZE_BOX | wxCLOSE_BOX | wxCLIP_CHILDREN
                         : wxBORDER_NONE),
      ui_(ui), installer_(installer), hasCaption_(hasCaption), timer_(this)
{
    SetFont(usualFont());
    panel_ = new wxPanel(this, wxID_ANY, wxDefaultPosition, wxDefaultSize, wxTAB_TRAVERSAL | wxBORDER_NONE);
    panel_->SetFont(GetFont());
    setPageSize(pageSize, hasCaption);
    Centre();
    loadIcons();
    if (installer.isThemeApplied()) {
        const Colour foreground = installer.getThemeColour(ThemeEntry::activeText);
        if (foreground != unsetColour) panel_->SetForegroundColour(opaque(foreground));
    }

    for (const auto& type : {wxEVT_BUTTON, wxEVT_CHECKBOX, wxEVT_RADIOBUTTON, wxEVT_MENU})
        Bind(type, &MainFrame::onCommand, this);
    Bind(wxEVT_CHAR_HOOK, &MainFrame::onCharHook, this);
    Bind(wxEVT_CLOSE_WINDOW, &MainFrame::onClose, this);
    Bind(wxEVT_ICONIZE, [this](wxIconizeEvent& event) {
        event.Skip();
        if (event.IsIconized()) return;
        SetClientSize(pageSize_);
        stayOnScreen();
    });
    Bind(wxEVT_IDLE, [this](wxIdleEvent& event) {
        event.Skip();
        deleteDiscarded();
        releasePicture();
        keepFocus();
        poll();
    });
    Bind(wxEVT_TIMER, [this](wxTimerEvent&) {
        poll();
        ui_.processEventsUnlessBusy();
    });
    for (wxWindow* window : {static_cast<wxWindow*>(this), static_cast<wxWindow*>(panel_)})
        bindDragHandlers(window);
    panel_->Bind(wxEVT_MOTION, &MainFrame::onDrag, this);
    panel_->Bind(wxEVT_LEFT_UP, &MainFrame::onDrag, this);
    panel_->Bind(wxEVT_MOUSE_CAPTURE_LOST, [](wxMouseCaptureLostEvent&) {}); // it just ends
    timer_.Start(pollInterval);
    if (installer.isThemeApplied()) {
        wxAcceleratorEntry alt(wxACCEL_ALT, WXK_ALT, altCommand);
        SetAcceleratorTable({1, &alt});
    }
}

MainFrame::~MainFrame()
{
    timer_.Stop();
    page = {};
    deleteDiscarded();
    if (wxTheApp) wxTheApp->ExitMainLoop();
}

void MainFrame::setPageSize(wxSize size, bool hasCaption)
{
    const bool isOther = std::exchange(pageSize_, size) != size;
    if (hasCaption != hasCaption_) {
        hasCaption_ = hasCaption;
        applyCaption();
    }
    if (IsIconized()) return; // it would come back with one pixel; it gets its size then
    SetClientSize(size);
    if (isOther && IsShown()) stayOnScreen();
}

void MainFrame::setPageColour(Colour background)
{
    const wxColour colour = background == unsetColour ? wxColour() : opaque(background);
    if (panel_->SetBackgroundColour(colour)) panel_->Refresh();
}

// The page may be larger than the last one.
void MainFrame::stayOnScreen()
{
    const wxRect screen = wxDisplay(this).GetClientArea(), frame = GetRect();
    const wxPoint end(screen.GetRight() + 1 - frame.width, screen.GetBottom() + 1 - frame.height);
    const wxPoint place(std::max(std::min(frame.x, end.x), screen.x),
                        std::max(std::min(frame.y, end.y), screen.y));
    if (place != frame.GetPosition()) Move(place);
}

// The toolkit sets it only once, for the style that a window begins with.
void MainFrame::applyCaption()
{
    gtk_widget_realize(GetHandle());
    const int decorations = GDK_DECOR_BORDER | GDK_DECOR_TITLE | GDK_DECOR_MENU | GDK_DECOR_MINIMIZE;
    gdk_window_set_decorations(gtk_widget_get_window(GetHandle()),
                               static_cast<GdkWMDecoration>(hasCaption_ ? decorations : 0));
}

void MainFrame::holdPicture()
{
    GdkWindow* const window = gtk_widget_get_window(GetHandle());
    if (window && !std::exchange(holdsPicture_, true)) gdk_window_freeze_updates(window);
}

void MainFrame::releasePicture()
{
    if (std::exchange(holdsPicture_, false)) gdk_window_thaw_updates(gtk_widget_get_window(GetHandle()));
}

bool MainFrame::readPicture(const char* alias, wxImage& picture) const
{
    FileBytes data;
    if (installer_.isUninstallMode()) { // there is no payload
        std::string path;
        if (installer_.getFileSetDest(alias, path) != 0) return false;
        if (InstallerFileUtils::readFileBuf(path.c_str(), data)) return false;
    } else if (installer_.GetAliasData(alias, data)) {
        return false;
    }
    if (data.size <= 0) return false;
    picture = imageFromMemory(data.data.get(), static_cast<std::size_t>(data.size));
    return true;
}

void MainFrame::loadIcons()
{
    wxImage picture;
    if (readPicture("AppIcon", picture) && picture.IsOk()) {
        wxIcon icon;
        icon.CopyFromBitmap(picture);
        SetIcon(icon);
    }
    for (const char* alias :
         {"icon_not_started", "icon_current", "icon_good_finish", "icon_bad_finish", "icon_inactive"}) {
        if (!readPicture(alias, picture)) {
            taskIcons_.clear();
            return;
        }
        taskIcons_.push_back(picture);
    }
}

wxVector<wxBitmapBundle> MainFrame::createTaskIcons(const wxColour& background, wxSize size) const
{
    wxVector<wxBitmapBundle> icons;
    if (taskIcons_.empty() || !taskIcons_[0].IsOk()) return icons;
    const wxSize box(px(size.x > 0 ? size.x : taskIcons_[0].GetWidth()),
                     px(size.y > 0 ? size.y : taskIcons_[0].GetHeight()));
    for (const wxImage& icon : taskIcons_) {
        wxImage fitted = icon.IsOk() ? fitImageToBox(icon, box.x, box.y) : wxImage();
        wxImage whole(box * dotsPerPixel); // all of a list have one size
        whole.SetRGB(wxRect(whole.GetSize()), background.Red(), background.Green(), background.Blue());
        if (fitted.IsOk()) {
            blendImageOnColour(fitted, background);
            const wxSize room = whole.GetSize() - fitted.GetSize();
            whole.Paste(fitted, room.x / 2, room.y / 2);
        }
        icons.push_back(sharpBitmap(whole));
    }
    return icons;
}

int MainFrame::currentDialog() const
{
    return ui_.currentPage().dialog;
}

std::vector<PageControl*> MainFrame::allControls()
{
    std::vector<PageControl*> all;
    for (auto* controls : {&page.dialog.controls, &page.subDialog.controls, &retained}) {
        for (PageControl& control : *controls)
            all.push_back(&control);
    }
    return all;
}

PageControl* MainFrame::findControl(std::string_view name)
{
    for (PageControl* control : allControls())
        if (TUtils::sameIgnoringCase(control->name.view(), name)) return control;
    return nullptr;
}

void MainFrame::bindDragHandlers(wxWindow* window)
{
    window->Bind(wxEVT_LEFT_DOWN, [this, window](wxMouseEvent& event) {
        event.Skip();
        dragOffset_ = window->ClientToScreen(event.GetPosition()) - GetPosition();
        if (!panel_->HasCapture()) panel_->CaptureMouse(); // a label can't
    });
}

void MainFrame::onDrag(wxMouseEvent& event)
{
    event.Skip();
    if (!panel_->HasCapture()) return;
    Move(wxGetMousePosition() - dragOffset_);
    if (event.LeftUp()) panel_->ReleaseMouse();
}

void MainFrame::variableChanged(const char* name, wxWindow* refocused, unsigned updateFlags)
{
    updatePage(updateFlags | installer_.getDialogDependencies(name, ui_.currentPage()), refocused);
}

void MainFrame::updatePage(unsigned updateFlags, wxWindow* refocused)
{
    refocused_ = refocused;
    ui_.updateDialog(ui_.currentPage(), updateFlags, refocused != nullptr);
}

const PageButton* MainFrame::findButton(int id)
{
    for (const PageContent* part : page.parts()) {
        for (const PageButton& button : part->buttons)
            if (button.id == id) return &button;
    }
    return nullptr;
}

// From the page's buttons and check boxes, and from the keys of the accelerator table.
void MainFrame::onCommand(wxCommandEvent& event)
{
    const int id = event.GetId();
    const auto field = std::find_if(page.fieldIds.begin(), page.fieldIds.end(),
                                    [&](const auto& entry) { return entry.first == id; });
    ui_.guard([&] {
        if (event.GetEventType() != wxEVT_MENU && field != page.fieldIds.end())
            field->second->onControlEvent(event);
        else if (id == altCommand)
            onAltKey();
        else
            onButtonPress(id);
    });
}

void MainFrame::onButtonPress(int id)
{
    const PageButton* found = findButton(id);
    if (!found || !found->window || !found->window->IsThisEnabled() || !found->window->IsShown()) return;
    // The action may replace the page, and an operation that ends behind its message does.
    wxWindow* const pressed = found->window;
    const DialogButtonRecord button = found->record;
    DialogManager& dialogs = *ui_.getDialogManager();
    if (button.flags & buttonShifts && ui_.isWorking()) {
        if (button.flags & buttonActs) dialogs.requestCancel(); // it may be the one that ends the run
        return;
    }
    if (button.flags & buttonShifts && ui_.isActing()) return; // pressed twice
    const WxGUI::StoredInput stored(ui_);
    if (button.flags & buttonActs && !performActions(button.action.c_str())) return;
    if (button.flags & buttonShifts) {
        dialogs.shift(button.dialogShift);
        return;
    }
    found = findButton(id);
    refocused_ = found && found->window == pressed ? pressed : nullptr;
    ui_.updateDialog(ui_.currentPage(), updateEverything, true);
}

bool MainFrame::performActions(const char* actions)
{
    const WxGUI::StoredInput stored(ui_);
    ui_.getDialogManager()->performButtonActions(actions);
    if (ui_.hasEnded()) return false;
    ui_.updateFieldEnabling({}); // they show what the action has set
    return true;
}

void MainFrame::onClose(wxCloseEvent& event)
{
    ui_.getDialogManager()->requestCancel();
    poll(); // closes it unless somebody waits for an answer or for these events
    if (!IsBeingDeleted() && event.CanVeto()) event.Veto();
}

void MainFrame::poll()
{
    if (NestedEvents::any() || IsBeingDeleted()) return;
    if (ui_.hasEnded()) {
        Destroy();
    } else if (sincePoll_.Time() >= pollInterval) {
        sincePoll_.Start();
        ui_.checkConditions();
    }
}
