#include "installer/window/wx_gui.h"
#include "installer/window/wx_text.h"

#include <wx/app.h>
#include <wx/msgdlg.h>

#include <future>

int WxGUI::showBox(const wxString& text, const wxString& caption, long style)
{
    return wxMessageDialog(frame_, text, caption, style | wxCENTRE).ShowModal();
}

bool WxGUI::onCancelRequest(DialogPosition)
{
    if (!wxIsMainThread()) { // the system wants the program to end
        callLater([this] { dialogManager_->requestCancel(); });
        return false;
    }
    if (!installer_) return true;
    if (asksToCancel_) return false;
    asksToCancel_ = true;
    const bool agreed = askToCancel();
    asksToCancel_ = false;
    return agreed;
}

bool WxGUI::askToCancel()
{
    const InstallerState state = installer_->getInstallerState();
    const bool isBusy = state == InstallerState::busy;
    const bool isRunning = state == InstallerState::running || isBusy;
    if (!isRunning && dialogManager_->isOnLastPage()) return true; // all is done
    int skip = 0;
    const TUtils::CharString message = installer_->getAbortMessage(state, skip);
    if (skip == 1) return !isRunning;

    wxString text = toWx(message.view());
    if (isRunning) {
        if (text.empty())
            text = isBusy ? "The installer is busy and cannot be interrupted"
                          : "The installation is running and can not be aborted!";
        showBox(text, "Cancel information", wxOK);
        return false;
    }
    if (!text.empty()) return showBox(text, "Cancel information", wxYES_NO | wxICON_INFORMATION) == wxID_YES;
    std::string name;
    installer_->getProductFullname(name);
    text = installer_->isUninstallMode() ? "This will cancel the uninstallation of\n"
                                         : "This will cancel the installation of\n";
    text += toWx(name) + "\nAre you sure?";
    return showBox(text, "Cancel confirmation", wxYES_NO | wxICON_INFORMATION) == wxID_YES;
}

void WxGUI::showHelp()
{
    std::string address;
    if (installer_->getInstallHelpURL(address) != 0 || address.empty())
        showBox("Sorry, no help is available for this product", "Error", wxOK | wxICON_INFORMATION);
    else if (installer_->runProgram({.file = address.c_str(), .flags = runOpenDocument}, this))
        showBox("The help WebPage could not be opened.", "Error", wxOK | wxICON_ERROR);
}

bool WxGUI::messageBox(const char* text, Question kind)
{
    const wxString message = toWx(text ? text : "");
    switch (kind) {
    case Question::okCancel:
        return showBox(message, "Installation", wxOK | wxCANCEL) == wxID_OK;
    case Question::yesNo:
        return showBox(message, "Installation", wxYES_NO) == wxID_YES;
    case Question::acknowledge:
        showBox(message, "Installation", wxOK);
        return true;
    }
    return false;
}

bool WxGUI::agrees(const char* text)
{
    std::promise<bool> answer;
    const auto ask = [&] {
        answer.set_value(showBox(toWx(text), "Installation", wxYES_NO | wxNO_DEFAULT) == wxID_YES);
    };
    if (wxIsMainThread())
        ask();
    else if (!callLater(ask))
        return false;
    return answer.get_future().get();
}

void WxGUI::showMessage(const char* text, const char* caption, MessageKind kind, int flags)
{
    constexpr struct {
        long icon;
        const char* caption;
    } kinds[] = {
        {wxICON_INFORMATION, "Zantor Group Installer Information"},
        {wxICON_WARNING, "Zantor Group Installer Warning"},
        {wxICON_ERROR, "Zantor Group Installer Error"},
    };
    if (!text || !*text) return;
    const auto& usual = kinds[static_cast<int>(kind)];
    if ((!caption || !*caption) && !(flags & messageUntitled)) caption = usual.caption;
    showBox(toWx(text), toWx(caption ? caption : ""), wxOK | usual.icon);
}
