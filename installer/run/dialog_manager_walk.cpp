#include "installer/run/dialog_manager.h"
#include "installer/run/page_actions.h"

#include <algorithm>
#include <vector>

// From page to page.

bool DialogManager::holds(const char* condition)
{
    return variables_.evaluateCondition(condition) != 0; // a faulty one is true
}

bool DialogManager::finishes(DialogPosition page) const
{
    const DialogRecord* dialog = installer_.getDialog({page.dialog, -1});
    const DialogRecord* record = installer_.getDialog(page);
    return (dialog && dialog->is(specialFinish)) || (record && record->is(specialFinish));
}

int DialogManager::showFirstDialog()
{
    int steps = showDialog(0);
    if (installer_.getSubDialogCount(0) > 0) steps = std::max(steps, showSubDialog({0, 0}));
    return steps;
}

void DialogManager::shift(int steps)
{
    if (steps > 0) shiftNext(steps);
    if (steps < 0) shiftBack(-steps);
}

int DialogManager::shiftNext(int steps)
{
    if (!finishes(position_) && !mayLeave()) return -1;
    DialogPosition next = position_;
    // An operation on a thread moves on itself when it has ended.
    while (steps > 0 && !finished_ && !cancelled_ &&
           installer_.getInstallerState() != InstallerState::running) {
        if (finishes(position_)) {
            finished_ = true;
            break;
        }
        runLeaveTriggers();
        if (!findNext(next)) {
            const DialogPosition now = position_;
            PConsole::print(
                log_, "ERROR: Bad dialog next shifting. Current dialogs: (%d, %d) - Next dialogs: (%d, %d)",
                now.dialog, now.subDialog, next.dialog, next.subDialog);
            goAstray();
            break;
        }
        const int further = enter(next);
        if (further < 0) break;
        steps += further - 1;
    }
    return 0;
}

// The next page whose conditions hold. A dialog takes its sub-dialogs with it. False behind the last one.
bool DialogManager::findNext(DialogPosition& page)
{
    for (;;) {
        if (page.subDialog + 1 < installer_.getSubDialogCount(page.dialog)) {
            ++page.subDialog;
            if (holds(installer_.getDialog(page)->condition.c_str())) return true;
            continue;
        }
        const DialogRecord* dialog = installer_.getDialog({++page.dialog, -1});
        if (!dialog) return false;
        const int subDialogs = installer_.getSubDialogCount(page.dialog);
        page.subDialog = subDialogs > 0 ? 0 : -1;
        if (holds(dialog->condition.c_str())) return true;
        page.subDialog = subDialogs - 1;
    }
}

bool DialogManager::findPrevious(DialogPosition& page)
{
    for (;;) {
        if (page.subDialog > 0) {
            setTaskState(page.dialog, page.subDialog, TaskState::unreached);
            --page.subDialog;
        } else if (page.dialog > 0) {
            page = {page.dialog - 1, -1};
            if (!holds(installer_.getDialog(page)->condition.c_str())) continue;
            page.subDialog = installer_.getSubDialogCount(page.dialog) - 1;
        } else {
            return false;
        }
        if (holds(installer_.getDialog(page)->condition.c_str())) return true;
    }
}

// Shows the page, and its dialog if that is a new one. Returns 1 to go on at once, -1 when the page holds the
// user.
int DialogManager::enter(DialogPosition page)
{
    const DialogPosition old = position_;
    std::vector<DialogPosition> entered;
    if (page.dialog != old.dialog) {
        entered.push_back({page.dialog, -1});
    } else {
        setTaskState(old.dialog, old.subDialog, lastResult_ != 0 ? TaskState::failed : TaskState::done);
    }
    if (page.subDialog >= 0) entered.push_back(page);

    int further = 0;
    for (const DialogPosition& part : entered)
        further = std::max(further, part.subDialog < 0 ? showDialog(part.dialog) : showSubDialog(part));
    // A check page that found nothing is passed at once.
    for (const DialogPosition& part : entered) {
        const DlgConditionRef condition = installer_.getDialog(part)->dialogCondition;
        if (!condition) continue;
        if (!condition->evaluate(installer_, ui_)) return -1;
        further = 1;
    }
    return further;
}

void DialogManager::goAstray()
{
    lastResult_ = 1;
    finished_ = true;
}
// A check page that holds the user looks again before he goes on.
bool DialogManager::mayLeave()
{
    const DialogPosition page = position_;
    const auto isBlocked = [&](DialogPosition checked) {
        const DialogRecord* record = installer_.getDialog(checked);
        return record && record->dialogCondition && !record->dialogCondition->evaluate(installer_, ui_);
    };
    const auto isWeak = [&](DialogPosition checked) {
        const DialogRecord* record = installer_.getDialog(checked);
        return record && record->is(specialWeakCondition);
    };
    const DialogPosition dialog = {page.dialog, -1};
    if (!isWeak(dialog) && isBlocked(dialog)) {
        showDialog(page.dialog);
        if (page.subDialog >= 0) showSubDialog(page);
        if (isBlocked(dialog)) return false;
    }
    if (page.subDialog < 0 || isWeak(page) || !isBlocked(page)) return true;
    showSubDialog(page);
    return !isBlocked(page);
}

void DialogManager::shiftBack(int steps)
{
    const DialogPosition old = position_;
    DialogPosition back = old;
    for (; steps > 0; --steps) {
        if (findPrevious(back)) continue;
        PConsole::print(log_, "ERROR: Bad dialog back shifting. Current dialog: %d, current subdialog: %d",
                        old.dialog, old.subDialog);
        goAstray();
        return;
    }
    if (back.dialog != old.dialog) showDialog(back.dialog);
    if (back.subDialog >= 0) showSubDialog(back);
}

int DialogManager::showDialog(int dialog)
{
    const DialogPosition page = {dialog, -1};
    DialogRecord* record = installer_.getDialog(page);
    if (!record) return -1;
    const DialogPosition old = position_;
    if (const DialogRecord* left = installer_.getDialog(old)) {
        for (const TUtils::CharString& name : left->retain)
            ui_.retainControl(name.c_str());
        if (old.subDialog >= 0) ui_.leaveSubDialog(old);
        ui_.leaveDialog(old);
    }
    // Before the triggers: what they set must not be replaced by what the old page's fields hold.
    ui_.commitDialogFields(page);
    ui_.clearTaskList();
    ui_.clearSubDialogPage();
    runLeaveTriggers();

    leaveDone_ = false;
    position_ = page;
    evaluateDialogTriggers(momentStart, page);
    ui_.showDialog(page);
    return cancelled_ ? 0 : activateDialog(page, *record);
}

int DialogManager::showSubDialog(DialogPosition page)
{
    DialogRecord* record = installer_.getDialog(page);
    if (!record || page.subDialog < 0) return -1;
    const DialogPosition old = position_;
    for (const TUtils::CharString& name : installer_.getDialog(old)->retain)
        ui_.retainControl(name.c_str());
    ui_.leaveSubDialog(old);
    ui_.commitSubDialogFields(page);
    runLeaveTriggers();

    leaveDone_ = false;
    position_ = page;
    evaluateDialogTriggers(momentStart, page);
    setTaskState(page.dialog, page.subDialog, TaskState::current);
    ui_.showSubDialog(page);
    return cancelled_ ? 0 : activateDialog(page, *record);
}

void DialogManager::runLeaveTriggers()
{
    if (!leaveDone_) evaluateDialogTriggers(momentEnd, position_);
    leaveDone_ = true;
}

// Does what the page stands for. Returns 1 when the walk goes on at once.
int DialogManager::activateDialog(DialogPosition page, DialogRecord& record)
{
    PConsole::print(log_, "Setting dialog \"%s\" (%d, %d)", record.name.c_str(), page.dialog, page.subDialog);
    installer_.setControlVariable(ControlVariable::dlgCondition, "0");
    PageVisit visit{installer_, ui_, page, record};
    if (record.is(specialBusy)) {
        installer_.setInstallerState(InstallerState::busy);
        ui_.updateButtonStates(page);
        visit.show();
        evaluateDialogTriggers(momentDialog, page);
    }
    if (record.useMainProgress) beginMainProgress(page);
    if (startOperationIfAny(page, record)) {
        if (!ui_.hasDialogWindows()) return stepsOn(record, false);
        if (record.is(specialBusy) && record.is(specialAutoNext)) {
            PConsole::print(
                log_,
                "WARNING: The dialog \"%s\" has 'Busy' and 'AutoNext' flag and is an installation "
                "dialog - this may lead to UI problems.",
                record.name.c_str());
        }
        return 0;
    }
    performPageAction(visit);
    lastResult_ = visit.result;
    return stepsOn(record, visit.goesOn);
}

int DialogManager::stepsOn(const DialogRecord& record, bool actionGoesOn)
{
    if (!record.is(specialAutoNext)) return actionGoesOn ? 1 : 0;
    return holds(record.autoCondition.c_str()) ? 1 : 0;
}

// One progress bar for this page's operation and those of the sub-dialogs behind it.
void DialogManager::beginMainProgress(DialogPosition page)
{
    if (!mainProgressActive_) {
        mainProgressActive_ = true;
        int steps = 1;
        for (DialogPosition later = {page.dialog, page.subDialog + 1};
             later.subDialog < installer_.getSubDialogCount(page.dialog); ++later.subDialog) {
            const DialogRecord* record = installer_.getDialog(later);
            if (record->useMainProgress && holds(record->condition.c_str())) ++steps;
        }
        ui_.setProgressSteps(steps);
    }
    ui_.beginProgressStep();
}
