#pragma once

#include "installer/ui/generic_ui.h"
#include "installer/window/main_frame.h"

#include <mutex>
#include <wx/stopwatch.h>

// The installer in a window.
class WxGUI : public GenericUI
{
  public:
    explicit WxGUI(bool uninstall);
    ~WxGUI() override;

    static bool hasDisplay();

    int runMainLoop(const std::function<int()>& start) override;
    int startUI(TUtils::ErrorCode& error) override;
    void finishStartUI() override {}
    void abortUI() override;
    void showSplashScreen(std::string_view picture, int width, int height) override;
    const char* getUIName() const override { return "WxGUI"; }
    bool isWindowed() const override { return true; }
    int hasDialogWindows() const override { return 1; }

    // Pages. wx_gui_pages.cpp
    int showDialog(DialogPosition position) override;
    int showSubDialog(DialogPosition position) override;
    void showControls(DialogPosition position, bool show) override;
    void paintPage() override;
    void commitDialogFields(DialogPosition position) override;
    void commitSubDialogFields(DialogPosition position) override;
    void leaveDialog(DialogPosition position) override;
    void leaveSubDialog(DialogPosition position) override;
    void clearTaskList() override;
    void clearSubDialogPage() override;
    void retainControl(const char* name) override;
    TUtils::ErrorCode setExitConfirmationDialog() override;
    TUtils::ErrorCode returnFromExitConfirmation() override;

    // Updates. wx_gui_updates.cpp
    void setTaskState(const char* task, const char* text, int state) override;
    void updateButtonStates(DialogPosition position) override;
    void updateDialog(DialogPosition position, unsigned updateFlags, bool refocus) override;
    void updateFieldEnabling(DialogPosition position) override;
    void updateControlVisibility() override;
    void enableButtons(bool enable) override;
    void performUIAction(WindowAction action) override;
    void processEvents() override;
    void processEventsUnlessBusy() override { processEvents(); }

    // Questions. wx_gui_messages.cpp
    bool onCancelRequest(DialogPosition position) override;
    void showHelp() override;
    bool messageBox(const char* text, Question kind) override;
    bool agrees(const char* text) override;
    void showMessage(const char* text, const char* caption, MessageKind kind, int flags) override;

    // Reports, from any thread. wx_gui_reports.cpp
    void setProgressSteps(int steps) override;
    void beginProgressStep() override { multiStep_ = true; }
    void endProgressStep() override;
    void setProgress(int percent) override;
    void setProgressTitle(const char* text) override;
    void setStatusText(const char* text) override;
    void appendLogText(const char* text, bool flush) override;
    void clearLogText() override;
    void postRunEvent(RunEvent event) override;

    // For the frame.
    DialogPosition currentPage() const { return dialogManager_->currentDialogId(); }
    bool hasEnded() const { return dialogManager_->isCancelled() || dialogManager_->isFinished(); }
    bool isWorking() const; // an operation runs, or the installer looks at the system
    bool isActing() const { return storedDepth_ > 0; } // a button or a trigger does, and waits for a program
    void checkConditions();                            // of what may have changed without the user
    // No exception may reach the toolkit: the user hears of it, and the run ends.
    void guard(const std::function<void()>& act);

    // While one exists, the variables hold the user's input, and whatever is set now isn't replaced by it.
    class StoredInput
    {
      public:
        explicit StoredInput(WxGUI& ui);
        ~StoredInput();
        StoredInput(const StoredInput&) = delete;
        StoredInput& operator=(const StoredInput&) = delete;

      private:
        WxGUI& ui_;
    };

  private:
    friend class InstallerApp;
    struct FirstIds {
        int button, control, field;
    };

    void setLoopRuns(bool runs);
    bool callLater(std::function<void()> call); // on the interface's thread; false without a loop
    void onRunEvent(RunEvent event);
    void endWith(const char* failure);
    void closeSplash();
    double largestScale() const;

    void buildPart(const DialogRecord& dialog, PageContent& part, FirstIds ids);
    void buildButtons(const DialogRecord& dialog, PageContent& part, int nextId);
    void buildPageControls(const DialogRecord& dialog, PageContent& part, int nextId);
    void buildFields(const DialogRecord& dialog, PageContent& part, int nextId);
    void relayoutFields(PageContent& part);
    int fieldLeft(const ElementLayout& layout) const;
    int fieldTop(const ElementLayout& layout, int top) const;

    static void storeInput(PageContent& part);
    void refresh(DialogPosition position, unsigned updateFlags);
    void updateButtonConditions();
    InstallerState validateFields();
    bool holds(const ConditionText& condition) const;

    int showBox(const wxString& text, const wxString& caption, long style);
    bool askToCancel();

    wxWeakRef<MainFrame> frame_; // from startUI on, until it closes
    wxWindow* splash_ = nullptr;
    std::optional<ShownPage> asidePage_; // while the exit confirmation shows
    int storedDepth_ = 0;
    bool runsTriggers_ = false;
    bool asksToCancel_ = false;
    wxStopWatch sinceYield_;

    std::mutex loopLock_;
    bool loopRuns_ = false;

    struct Reports {
        std::optional<int> progress;
        std::optional<std::string> title;
        std::optional<std::string> status;
        std::string log;
        bool clearsLog = false;
        bool posted = false;
    };
    void report(const std::function<void(Reports&)>& add);
    void showReports();
    std::mutex reportsLock_;
    Reports reports_;
    std::atomic<bool> hasFileList_ = false;
    std::atomic<bool> multiStep_ = false;
    std::atomic<int> step_ = 0;
    std::atomic<int> steps_ = 1;
};
