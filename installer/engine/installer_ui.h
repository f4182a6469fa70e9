#pragma once

#include "installer/engine/dialog_position.h"
#include "utility/error_code.h"

#include <string_view>

class DialogWalk;

enum class MessageKind { information = 0, warning = 1, error = 2 };
enum MessageFlags { messageUntitled = 1 }; // no usual caption in place of a missing one
enum class Question { okCancel = 0, acknowledge = 1, yesNo = 2 };
enum class WindowAction { show = 1, hide = 2, iconize = 3, restore = 4 };

// What worker threads tell the interface thread, which then calls the run control.
enum class RunEvent {
    initialised = 4312,      // DialogManager::runUI
    operationFinished = 4316 // DialogManager::onOperationFinished
};

// The interface that the engine and the run control drive: windows, or a console. A page is a dialog or one
// of its sub-dialogs. The reports at the end may come from any thread.
class InstallerUI
{
  public:
    virtual ~InstallerUI() = default;

    // The console walks through all dialogs in here. Not 0 is a failure.
    virtual int startUI(TUtils::ErrorCode& error) = 0;
    virtual void finishStartUI() = 0;
    virtual void abortUI() {}                                    // the initialisation has failed
    virtual void showSplashScreen(std::string_view, int, int) {} // picture, width, height

    // Pages. Before the next one is built, the old one's fields go into their variables.
    virtual int showDialog(DialogPosition page) = 0;
    virtual int showSubDialog(DialogPosition page) = 0;
    virtual void showControls(DialogPosition page, bool show) = 0; // by their conditions; bare until then
    virtual void commitDialogFields(DialogPosition page) = 0;
    virtual void commitSubDialogFields(DialogPosition page) = 0;
    virtual void leaveDialog(DialogPosition page) = 0;
    virtual void leaveSubDialog(DialogPosition page) = 0;
    virtual void clearTaskList() = 0;
    virtual void clearSubDialogPage() = 0;
    virtual void retainControl(const char* name) = 0; // keeps it for the next page
    virtual void setTaskState(const char* task, const char* text, int state) = 0; // a TaskState

    // Updates of the page that is shown.
    virtual void updateButtonStates(DialogPosition page) = 0; // from the engine's state
    virtual void updateDialog(DialogPosition page, unsigned updateFlags, bool refocus) = 0;
    virtual void updateFieldEnabling(DialogPosition page) = 0;
    virtual void updateControlVisibility() = 0;
    virtual void enableButtons(bool enable) = 0;

    virtual TUtils::ErrorCode setExitConfirmationDialog() { return {}; }
    virtual TUtils::ErrorCode returnFromExitConfirmation() { return {}; }
    virtual bool onCancelRequest(DialogPosition page) = 0; // true when the run is to be cancelled
    virtual void performUIAction(WindowAction action) = 0;
    virtual void showHelp() {}
    virtual bool messageBox(const char* text, Question kind) = 0; // true for OK and yes
    // Nothing for an empty text. The caption may be null.
    virtual void showMessage(const char* text, const char* caption, MessageKind kind, int flags = 0) = 0;

    virtual bool isWindowed() const = 0;
    virtual int hasDialogWindows() const = 0; // 1: operations run on a thread, and their end moves on
    virtual bool ignoreErrors() const = 0;
    virtual const char* getUIName() const { return "Unknown"; }
    virtual void setExitCode(int code) = 0;           // in place of the run's own result
    virtual DialogWalk* getDialogManager() const = 0; // null before there is one

    virtual void processEvents() = 0;
    virtual void processEventsUnlessBusy() = 0;
    virtual int startProgressLine() { return -1; }
    virtual int endProgressLine() { return -1; }
    // One progress bar for several operations.
    virtual void setProgressSteps(int) {}
    virtual void beginProgressStep() {}
    virtual void endProgressStep() {}

    // From any thread. Texts may be null.
    virtual void setProgress(int percent) = 0;
    virtual void setProgressTitle(const char* text) = 0;
    virtual void setStatusText(const char* text) = 0;
    virtual void appendLogText(const char* text, bool flush) = 0; // shown at the latest with the next flush
    virtual void clearLogText() = 0;
    virtual void postRunEvent(RunEvent) {}
};
