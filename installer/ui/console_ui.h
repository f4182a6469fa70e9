#pragma once

#include "installer/ui/generic_ui.h"

#include <optional>
#include <set>
#include <string>
#include <string_view>

// The installer on a console: pages are lines of text, fields are questions.
class ConsoleUI : public GenericUI
{
  public:
    static constexpr const char* adviceWithoutUser =
        "Start this program in a terminal, or with -gui=0 or -auto.";

    // `isChosen`: by an option, and not for want of a window. Then it goes on with the usual answers where
    // nobody gives any.
    ConsoleUI(bool uninstall, bool ignoreErrors, bool quiet, bool isChosen)
        : GenericUI(uninstall, ignoreErrors), quiet_(quiet), isChosen_(isChosen)
    {
    }

    int runMainLoop(const std::function<int()>& start) override;
    int startUI(TUtils::ErrorCode& error) override;
    void finishStartUI() override;
    const char* getUIName() const override { return "ConsoleUI"; }
    bool isWindowed() const override { return false; }
    int hasDialogWindows() const override { return 0; }

    int showDialog(DialogPosition page) override;
    int showSubDialog(DialogPosition page) override;
    void confirmChange() override;
    bool onCancelRequest(DialogPosition page) override;
    bool messageBox(const char* text, Question kind) override;
    bool agrees(const char* text) override;
    void showMessage(const char* text, const char* caption, MessageKind kind, int flags) override;
    void setStatusText(const char* text) override;
    void appendLogText(const char* text, bool flush) override;
    int startProgressLine() override;
    int endProgressLine() override;

  private:
    bool isCancelled() const;
    void walk();
    std::optional<std::string> adviceOfPage() const;
    void showText(const DialogControlRecord& control);
    void showLongText(const DialogControlRecord& control);
    void printPages(std::string_view text, bool waits);
    bool askFields(DialogPosition page);
    bool validateFields(DialogPosition page);
    void heedCancel();
    enum class WayOn { open, closed, none };
    std::set<std::string> variablesOf(DialogPosition page, int moments) const;
    WayOn wayOn(DialogPosition page);
    bool endsHere();
    void wipeProgressLine();

    const bool quiet_;
    const bool isChosen_;
    bool hasProgressLine_ = false;
    // A page that is shown again goes on behind the controls that were shown.
    DialogPosition page_;
    int shownControls_ = 0;
    bool saysWhy_ = false; // the page, of what doesn't go on: also when it's quiet
    bool hasQuestion_ = false;
    bool isConfirmed_ = true; // since the last page that waits for its reader
    int walkResult_ = 0;
};
