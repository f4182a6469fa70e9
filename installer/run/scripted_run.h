#pragma once

#include "installer/engine/errors.h"
#include "installer/run/dialog_manager.h"

#include <string>
#include <vector>

// For tests: an engine whose dialogs are written down in the test and which only notes what it is asked to
// do, and an interface that walks through them like the console.

using Calls = std::vector<std::string>;

struct Page {
    const char* name;
    unsigned special = 0;
    const char* condition = "";
    std::vector<Page> subDialogs = {};
    const char* autoCondition = "";
};

class ScriptedInstaller : public Installer
{
  public:
    ScriptedInstaller(const std::vector<Page>& pages, Calls& calls) : calls_(calls)
    {
        for (const Page& page : pages) {
            DialogRecord& dialog = dialogs_.append(record(page));
            for (const Page& subDialog : page.subDialogs) {
                dialog.subDialogs.append(record(subDialog));
                dialog.tasks.append({.name = subDialog.name, .currentLabel = "now", .finishLabel = "done"});
            }
        }
        controlVariableNames_[static_cast<std::size_t>(ControlVariable::dlgCondition)] = "DLG_CONDITION";
    }

    TUtils::ErrorCode loadRemainingPayload() override
    {
        return initError.empty() ? TUtils::ErrorCode() : fail();
    }
    TUtils::ErrorCode initEmbeddedInstallations() override { return {}; }
    int readXmlAndInit() override { return 0; }
    int install(InstallerUI&) override { return operation("install"); }
    int uninstallPrevious(InstallerUI&) override { return operation("uninstall the old one"); }
    int runFiles(InstallerUI*, const char* tag) override { return note("run " + std::string(tag)); }
    DlgConditionRef terminateApps(const DialogRecord&, InstallerUI&) override { return runningApps; }
    int evaluateTriggers(int moments, const TUtils::GrowArray<TriggerRecord>&, InstallerUI*) override
    {
        if (moments == momentButton) note("button triggers");
        return moments;
    }

    std::string initError;
    int installResult = 0;
    bool throws = false;
    DlgConditionRef runningApps;

  private:
    static DialogRecord record(const Page& page)
    {
        DialogRecord record;
        record.name = page.name;
        record.special = page.special;
        record.condition = page.condition;
        record.autoCondition = page.autoCondition;
        return record;
    }
    int note(const std::string& call)
    {
        calls_.push_back(call);
        return 0;
    }
    int operation(const char* name)
    {
        note(name);
        if (throws) throw InstallerError("ERROR: %s", name);
        if (installResult != 0) setInstallationFailed();
        return installResult;
    }
    TUtils::ErrorCode fail() const { return TUtils::ErrorCode::make("test", 7, "%s", initError.c_str()); }

    Calls& calls_;
};

class ScriptedUI : public InstallerUI
{
  public:
    ScriptedUI(Installer& installer, Calls& calls) : installer_(installer), calls_(calls) {}

    int startUI(TUtils::ErrorCode&) override
    {
        int steps = dialogs->showFirstDialog();
        if (windowed) return 0;
        while (steps >= 0 && !dialogs->isFinished() && !dialogs->isCancelled())
            steps = dialogs->shiftNext(1);
        return 0;
    }
    void abortUI() override { calls_.push_back("abort"); }
    int showDialog(DialogPosition page) override { return show(page); }
    int showSubDialog(DialogPosition page) override { return show(page); }
    void setTaskState(const char* task, const char* text, int state) override
    {
        calls_.push_back(std::string(task) + " " + std::to_string(state) + " " + text);
    }
    void updateDialog(DialogPosition, unsigned flags, bool) override
    {
        calls_.push_back("update " + std::to_string(flags));
    }
    bool onCancelRequest(DialogPosition) override { return agreesToCancel; }
    void performUIAction(WindowAction action) override
    {
        calls_.push_back("window " + std::to_string(static_cast<int>(action)));
    }
    void appendLogText(const char* text, bool) override
    {
        if (text) calls_.push_back(text);
    }
    void postRunEvent(RunEvent event) override
    {
        lastEvent = event;
        lastEvent.notify_all();
    }
    bool isWindowed() const override { return windowed; }
    int hasDialogWindows() const override { return windowed; }
    bool ignoreErrors() const override { return ignoresErrors; }
    DialogWalk* getDialogManager() const override { return dialogs; }

    void finishStartUI() override {}
    void showControls(DialogPosition, bool) override {}
    void commitDialogFields(DialogPosition) override {}
    void commitSubDialogFields(DialogPosition) override {}
    void leaveDialog(DialogPosition) override {}
    void leaveSubDialog(DialogPosition) override {}
    void clearTaskList() override {}
    void clearSubDialogPage() override {}
    void retainControl(const char*) override {}
    void updateButtonStates(DialogPosition) override {}
    void updateFieldEnabling(DialogPosition) override {}
    void updateControlVisibility() override {}
    void enableButtons(bool) override {}
    bool messageBox(const char*, Question) override { return true; }
    void showMessage(const char*, const char*, MessageKind, int) override {}
    void setExitCode(int) override {}
    void processEvents() override {}
    void processEventsUnlessBusy() override {}
    void setProgress(int) override {}
    void setProgressTitle(const char*) override {}
    void setStatusText(const char*) override {}
    void clearLogText() override {}

    DialogManager* dialogs = nullptr;
    bool windowed = false;
    bool agreesToCancel = false;
    bool ignoresErrors = false;
    std::atomic<RunEvent> lastEvent{};

  private:
    int show(DialogPosition page)
    {
        calls_.push_back(installer_.getDialog(page)->name.c_str());
        return 0;
    }

    Installer& installer_;
    Calls& calls_;
};

struct ScriptedRun {
    explicit ScriptedRun(const std::vector<Page>& pages) : installer(pages, calls) { ui.dialogs = &dialogs; }

    Calls calls;
    ScriptedInstaller installer;
    ScriptedUI ui{installer, calls};
    DialogManager dialogs{installer, ui, nullptr};
};
