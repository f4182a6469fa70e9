#include "installer/window/task_list.h"
#include "installer/window/wx_gui.h"
#include "installer/window/wx_text.h"
#include "utility/ascii.h"

#include <wx/listctrl.h>

// Keeping the page in step with the variables.

bool WxGUI::holds(const ConditionText& condition) const
{
    return installer_->getVariableManager()->evaluateCondition(condition.c_str()) !=
           0; // a faulty one is true
}

void WxGUI::storeInput(PageContent& part)
{
    if (std::exchange(part.stored, true)) return;
    for (const DialogFieldPtr& field : part.fields)
        field->storeValue();
}

WxGUI::StoredInput::StoredInput(WxGUI& ui) : ui_(ui)
{
    ++ui_.storedDepth_;
    if (!ui_.frame_) return;
    for (PageContent* part : ui_.frame_->page.parts())
        storeInput(*part);
}

WxGUI::StoredInput::~StoredInput()
{
    if (--ui_.storedDepth_ > 0 || !ui_.frame_) return;
    for (PageContent* part : ui_.frame_->page.parts())
        part->stored = false;
}

void WxGUI::updateDialog(DialogPosition position, unsigned updateFlags, bool refocus)
{
    if (!frame_) return;
    const StoredInput stored(*this);
    if (!runsTriggers_) { // else one of them has asked for this update
        runsTriggers_ = true;
        dialogManager_->evaluateDialogTriggers(momentDynamic, position);
        runsTriggers_ = false;
    }
    refresh(position, updateFlags);
    if (refocus) frame_->focusDefaultButton();
}

void WxGUI::checkConditions()
{
    refresh(currentPage(), updateControls);
}

void WxGUI::refresh(DialogPosition position, unsigned updateFlags)
{
    if (updateFlags & updateFields) {
        for (PageContent* part : frame_->page.parts())
            relayoutFields(*part);
        updateFieldEnabling(position);
    }
    installer_->setInstallerState(validateFields());
    if (updateFlags & updateTasks) dialogManager_->updateTaskStates();
    if (updateFlags & updateControls) updateControlVisibility();
    if (updateFlags & updateButtons) updateButtonConditions();
    updateButtonStates(position);
}

void WxGUI::updateFieldEnabling(DialogPosition)
{
    if (!frame_) return;
    for (PageContent* part : frame_->page.parts()) {
        for (const DialogFieldPtr& field : part->fields) {
            field->loadValue();
            const DialogFieldRecord& record = field->record();
            if (!record.enable.empty() && record.type != FieldType::radioButtons)
                field->setEnabled(holds(record.enable));
        }
    }
}

void WxGUI::updateControlVisibility()
{
    if (!frame_) return;
    for (PageContent* part : frame_->page.parts()) {
        for (const PageControl& control : part->controls)
            if (!control.condition.empty()) showControl(control, holds(control.condition));
    }
}

void WxGUI::updateButtonConditions()
{
    for (const PageContent* part : frame_->page.parts()) {
        for (const PageButton& button : part->buttons)
            if (button.window) button.window->Show(holds(button.record.condition));
    }
}

// What the state becomes with what the fields hold now.
InstallerState WxGUI::validateFields()
{
    bool isValid = true;
    for (const PageContent* part : frame_->page.parts()) {
        for (const DialogFieldPtr& field : part->fields) {
            const bool fieldIsValid = field->validate();
            isValid = isValid && fieldIsValid;
            const ConditionText& variable = field->record().validationVariable;
            if (!variable.empty())
                installer_->getVariableManager()->setValue(variable.c_str(), fieldIsValid ? "1" : "0");
        }
    }
    if (isWorking()) return installer_->getInstallerState();
    return isValid ? InstallerState::ready : InstallerState::invalidField;
}

void WxGUI::updateButtonStates(DialogPosition)
{
    if (!frame_) return;
    InstallerState state = installer_->getInstallerState();
    if (!isWorking() && !asidePage_ && dialogManager_->evaluateDialogCondition() == 0) {
        state = InstallerState::blocked;
        installer_->setInstallerState(state);
    }
    enableButtons(state == InstallerState::ready);
}

void WxGUI::enableButtons(bool enable)
{
    if (!frame_) return;
    for (const PageContent* part : frame_->page.parts()) {
        for (const PageButton& button : part->buttons) {
            const int flags = button.record.flags;
            const bool waits = isWorking() && (flags & (buttonShifts | buttonActs)) == buttonShifts;
            const bool leads = dialogManager_->canShiftBack(-button.record.dialogShift);
            const bool allowed = !waits && leads && (enable || !(flags & buttonDisableable));
            const bool enabled = allowed && holds(button.record.enableCondition);
            if (button.window && button.window->IsThisEnabled() != enabled) button.window->Enable(enabled);
        }
    }
    frame_->returnFocus();
}

void WxGUI::setTaskState(const char* task, const char* text, int state)
{
    const PageControl* control = frame_ ? frame_->findControl("TaskList") : nullptr;
    auto* list = control ? dynamic_cast<wxListCtrl*>(control->window) : nullptr;
    if (!list) return;
    for (std::size_t i = 0; i < frame_->taskRows.size(); ++i) {
        if (!TUtils::sameIgnoringCase(frame_->taskRows[i].view(), task)) continue;
        const long row = static_cast<long>(i);
        list->SetItem(row, 0, toWx(text), state);
        list->SetItemTextColour(row, taskColour(*installer_, *list, state));
    }
}
