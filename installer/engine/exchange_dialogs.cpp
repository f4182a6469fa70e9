#include "installer/engine/installer.h"

// The dialogs and what they hold, by their numbers.

namespace {

template <class T>
T* at(TUtils::GrowArray<T>& list, int index)
{
    return index >= 0 && index < list.length() ? &list[index] : nullptr;
}

} // namespace

DialogRecord* Installer::getDialog(DialogPosition page)
{
    DialogRecord* dialog = at(dialogs_, page.dialog);
    return dialog && page.subDialog >= 0 ? at(dialog->subDialogs, page.subDialog) : dialog;
}

DialogRecord* Installer::getExitConfirmationDialog()
{
    return hasExitConfirmation_ ? &exitConfirmationDialog_ : nullptr;
}

int Installer::getDialogWidth(int dialog)
{
    const DialogRecord* record = at(dialogs_, dialog);
    return record ? record->width : -1;
}

int Installer::getDialogHeight(int dialog)
{
    const DialogRecord* record = at(dialogs_, dialog);
    return record ? record->height : -1;
}

int Installer::getSubDialogCount(int dialog)
{
    const DialogRecord* record = at(dialogs_, dialog);
    return record ? record->subDialogs.length() : 0;
}

int Installer::getControlCount(DialogPosition page)
{
    const DialogRecord* record = getDialog(page);
    return record ? record->controls.length() : 0;
}

DialogControlRecord* Installer::getControl(DialogPosition page, int index)
{
    DialogRecord* record = getDialog(page);
    return record ? at(record->controls, index) : nullptr;
}

int Installer::getButtonCount(DialogPosition page)
{
    const DialogRecord* record = getDialog(page);
    return record ? record->buttons.length() : 0;
}

DialogButtonRecord* Installer::getButton(DialogPosition page, int index)
{
    DialogRecord* record = getDialog(page);
    return record ? at(record->buttons, index) : nullptr;
}

int Installer::getFieldCount(DialogPosition page)
{
    const DialogRecord* record = getDialog(page);
    return record ? record->fields.length() : 0;
}

DialogFieldRecord* Installer::getField(DialogPosition page, int index)
{
    DialogRecord* record = getDialog(page);
    return record ? at(record->fields, index) : nullptr;
}

int Installer::getTaskCount(int dialog)
{
    const DialogRecord* record = at(dialogs_, dialog);
    return record ? record->tasks.length() : -1;
}

TaskRecord* Installer::getTask(int dialog, int index)
{
    DialogRecord* record = at(dialogs_, dialog);
    return record ? at(record->tasks, index) : nullptr;
}

std::pair<Colour, Colour> Installer::getDialogColours(DialogPosition page)
{
    const DialogRecord* record = getDialog(page);
    if (!record) return {unsetColour, unsetColour};
    return {record->background, record->foreground};
}
