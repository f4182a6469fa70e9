#include "installer/window/wx_gui.h"

#include "installer/window/installer_app.h"
#include "installer/window/picture_scaling.h"
#include "installer/window/pictures.h"
#include "installer/window/splash_screen.h"
#include "installer/window/ui_scale.h"

#include <algorithm>
#include <deque>
#include <gtk/gtk.h>
#include <wx/display.h>
#include <wx/log.h>
#include <wx/modalhook.h>

namespace {

// Message boxes and folder dialogs, whoever shows them.
class ModalDialogs : public wxModalDialogHook
{
  protected:
    int Enter(wxDialog*) override
    {
        nested_.emplace_back();
        return wxID_NONE;
    }
    void Exit(wxDialog*) override { nested_.pop_back(); }

  private:
    std::deque<NestedEvents> nested_;
};

} // namespace

WxGUI::WxGUI(bool uninstall) : GenericUI(uninstall, false) {}

WxGUI::~WxGUI() = default;

// Under Wayland a window can't place itself. Without any display, or one that has neither keyboard nor mouse,
// the toolkit would end the program.
bool WxGUI::hasDisplay()
{
    gdk_set_allowed_backends("x11,*");
    GdkDisplay* display = gdk_display_open(nullptr);
    return display && gdk_display_get_default_seat(display);
}

int WxGUI::runMainLoop(const std::function<int()>& start)
{
    int startResult = 0;
    wxSetAssertHandler(nullptr);
    wxLog::SetLogLevel(wxLOG_Info);
    ModalDialogs modalDialogs;
    modalDialogs.Register();
    wxApp::SetInstance(new InstallerApp(*this, [&] { return startResult = start(); }));
    char name[] = "installer";
    char* words[] = {name, nullptr};
    int count = 1;
    const int result = wxEntry(count, words);
    if (exitCode_) return *exitCode_;
    if (startResult != 0) return startResult;
    if (dialogManager_->isCancelled()) return dialogManager_->isOnLastPage() ? 0 : 1; // nothing was installed
    return result;
}

void WxGUI::setLoopRuns(bool runs)
{
    const std::lock_guard guard(loopLock_);
    loopRuns_ = runs;
}

bool WxGUI::callLater(std::function<void()> call)
{
    const std::lock_guard guard(loopLock_);
    if (loopRuns_) wxTheApp->CallAfter(std::move(call));
    return loopRuns_;
}

void WxGUI::postRunEvent(RunEvent event)
{
    callLater([this, event] { onRunEvent(event); });
}

void WxGUI::onRunEvent(RunEvent event)
{
    guard([&] {
        if (event == RunEvent::operationFinished) {
            const StoredInput stored(*this);
            dialogManager_->onOperationFinished();
        } else if (hasEnded()) {
            abortUI(); // the user has closed the splash
        } else if (const auto error = dialogManager_->runUI()) {
            endWith(formatErrorChain(error, false).c_str());
        }
    });
}

void WxGUI::guard(const std::function<void()>& act)
{
    try {
        act();
    } catch (const std::exception& error) {
        endWith(error.what());
    }
}

void WxGUI::endWith(const char* failure)
{
    showMessage(failure, nullptr, MessageKind::error, 0);
    setExitCode(-1);
    wxTheApp->ExitMainLoop();
}

// With which the largest page still fits on the screen.
double WxGUI::largestScale() const
{
    constexpr int caption = 40; // no window manager tells before there is a window
    const wxSize room = wxDisplay().GetClientArea().GetSize();
    double scale = 100;
    for (int i = 0; i < installer_->getDialogCount(); ++i) {
        const DialogRecord& dialog = *installer_->getDialog({i, -1});
        const int height = room.y - (dialog.is(specialNoCaption) ? 0 : caption);
        scale = std::min(
            {scale, double(room.x) / std::max(dialog.width, 1), double(height) / std::max(dialog.height, 1)});
    }
    return scale;
}

int WxGUI::startUI(TUtils::ErrorCode& error)
{
    measureUIScale();
    const DialogRecord* first = installer_->getDialog({dialogManager_->firstDialog(), -1});
    if (!first) {
        error = TUtils::ErrorCode::make("WxGUI::startUI", -1, "The product's description has no dialogs.");
        abortUI();
        return -1;
    }
    limitUIScale(largestScale());
    frame_ = new MainFrame(*this, *installer_, {px(first->width), px(first->height)},
                           !first->is(specialNoCaption));
    const int further = dialogManager_->showFirstDialog();
    wxTheApp->SetTopWindow(frame_);
    closeSplash();
    frame_->focusDefaultButton(true); // else the toolkit chooses an edit and selects its text
    frame_->Show();
    frame_->Raise();
    callLater([this, further] {
        if (!frame_) return;
        frame_->focusDefaultButton(true);
        const StoredInput stored(*this);
        if (further > 0) guard([this] { dialogManager_->shift(1); });
    });
    return 0;
}

void WxGUI::abortUI()
{
    closeSplash();
    wxTheApp->ExitMainLoop();
}

void WxGUI::showSplashScreen(std::string_view picture, int width, int height)
{
    measureUIScale();
    if (width <= 0 || height <= 0) return;
    const wxImage image = imageFromMemory(picture.data(), picture.size());
    if (!image.IsOk()) return;
    const wxBitmap scaled = sharpBitmap(image.Scale(dots(width), dots(height), wxIMAGE_QUALITY_HIGH));
    closeSplash();
    auto* splash = new SplashScreen(scaled, {px(width), px(height)}, 0);
    splash_ = splash;
    splash->Bind(wxEVT_CLOSE_WINDOW, [this](wxCloseEvent&) { dialogManager_->requestCancel(); });
    splash->showPainted();
}

void WxGUI::closeSplash()
{
    discard(splash_); // a question may stand before it
}

void WxGUI::performUIAction(WindowAction action)
{
    if (!frame_) return;
    switch (action) {
    case WindowAction::show:
        closeSplash();
        frame_->Show();
        frame_->Raise();
        break;
    case WindowAction::hide:
        frame_->Hide();
        break;
    case WindowAction::iconize:
        frame_->Iconize();
        break;
    case WindowAction::restore:
        frame_->Maximize(false);
        frame_->Iconize(false);
        break;
    }
}

bool WxGUI::isWorking() const
{
    const InstallerState state = installer_->getInstallerState();
    return state == InstallerState::running || state == InstallerState::busy;
}

void WxGUI::processEvents()
{
    if (!wxIsMainThread() || !frame_ || sinceYield_.Time() < 65) return;
    if (installer_->getInstallerState() == InstallerState::running) return; // on a thread: the loop is free
    sinceYield_.Start();
    frame_->releasePicture();
    const NestedEvents nested;
    wxTheApp->Yield(true);
}
