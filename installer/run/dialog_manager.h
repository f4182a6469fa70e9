#pragma once

#include "installer/engine/dialog_walk.h"
#include "installer/engine/installer.h"
#include "installer/engine/installer_ui.h"
#include "utility/thread_manager.h"

#include <atomic>
#include <memory>

// The run of one installation: it prepares the engine, starts the interface, walks through the dialogs of the
// description and does what their names, buttons and triggers ask for.
//
// With windows, long work is done on a thread while the interface goes on; a RunEvent tells its end. Without
// them everything happens on the calling thread.
class DialogManager : public DialogWalk
{
  public:
    DialogManager(Installer& installer, InstallerUI& ui, PConsole* log);
    ~DialogManager() override;
    DialogManager(const DialogManager&) = delete;
    DialogManager& operator=(const DialogManager&) = delete;

    TUtils::ErrorCode run();
    TUtils::ErrorCode runUI();  // on RunEvent::initialised
    void onOperationFinished(); // on RunEvent::operationFinished

    // The walk. A dialog or sub-dialog whose condition doesn't hold is passed over.
    int showFirstDialog();    // above 0: go on at once with shiftNext
    int shiftNext(int steps); // 0, or -1 when the page may not be left yet
    void shiftBack(int steps);
    void shift(int steps); // forward, or back when negative
    DialogPosition currentDialogId() const override { return position_; }
    bool isFinished() const { return finished_; }             // past the last page, or astray
    bool isCancelled() const { return cancelled_; }           // the user has agreed to stop
    bool isOnLastPage() const { return finishes(position_); } // there is nothing left to cancel
    int lastOperationResult() const { return lastResult_; }
    // The program's, from the run's own result: later pages may have gone well, and still the product isn't
    // there.
    int exitCode(int result) const;

    // A button's action: parts between semicolons, or "[NAME]='value'".
    void performButtonActions(const char* actions);
    void performUiAction(const char* action) override;
    // Asks the interface. Also called when the system wants the program to end, from another thread.
    bool requestCancel();
    void evaluateDialogTriggers(int moments, DialogPosition page);
    // Of the current page: 1, 0, or 2 when it has no condition. The description's variable for it follows.
    int evaluateDialogCondition();
    void updateTaskStates(); // after a change of what their conditions depend on

  private:
    class Initialisation;
    class OperationRun;

    TUtils::ErrorCode initInstaller();
    void runOnThread(TUtils::ThreadProcedure& procedure);
    bool startOperationIfAny(DialogPosition page, DialogRecord& record);
    void endOperation();

    bool findNext(DialogPosition& page);
    bool findPrevious(DialogPosition& page);
    int enter(DialogPosition page);
    void goAstray();
    int showDialog(int dialog);
    int showSubDialog(DialogPosition page);
    void runLeaveTriggers();
    int activateDialog(DialogPosition page, DialogRecord& record);
    int stepsOn(const DialogRecord& record, bool actionGoesOn);
    void beginMainProgress(DialogPosition page);
    bool mayLeave();
    bool finishes(DialogPosition page) const;
    bool holds(const char* condition);
    void setTaskState(int dialog, int task, TaskState state);
    void showTask(const TaskRecord& task, TaskState state);

    void performButtonAction(const char* action);

    Installer& installer_;
    InstallerUI& ui_;
    PConsole* log_;
    VariableManager& variables_;

    std::atomic<bool> cancelled_ = false;
    std::atomic<bool> finished_ = false;
    std::atomic<int> lastResult_ = 0;
    std::atomic<DialogPosition> position_ = DialogPosition();
    bool leaveDone_ = true; // the current page's leave triggers have run
    bool mainProgressActive_ = false;

    TUtils::ErrorCode initError_;
    std::unique_ptr<Initialisation> initialisation_;
    std::unique_ptr<OperationRun> operationRun_;
    std::unique_ptr<TUtils::ThreadManager> threads_; // ends before what runs on it
};
