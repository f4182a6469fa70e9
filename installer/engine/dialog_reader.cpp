#include "installer/engine/dialog_reader.h"

#include "installer/engine/installer.h"

namespace {

constexpr NamedValue specials[] = {
    {"BadFinish", specialBadFinish}, {"1", specialBadFinish},         {"HasSubDialogs", specialHasSubDialogs},
    {"AutoNext", specialAutoNext},   {"Finish", specialFinish},       {"WeakCondition", specialWeakCondition},
    {"Busy", specialBusy},           {"Automated", specialAutomated}, {"NoCaption", specialNoCaption},
};

constexpr NamedValue firstAndLastPages[] = {{"Welcome", 1}, {"Finish", 1}, {"BadFinish", 1}};

DialogButtonRecord defaultButton(const char* label, int shift, int flags, int x, Alignment side)
{
    DialogButtonRecord button;
    button.label = label;
    button.dialogShift = shift;
    button.flags = flags;
    button.layout = {.x = x, .y = 50, .width = 80, .height = 30, .horizontal = side, .vertical = alignBottom};
    return button;
}

// For descriptions that leave the buttons to us.
void addDefaultElements(DialogRecord& dialog)
{
    DialogControlRecord line;
    line.type = ControlType::line;
    line.layout = {
        .x = 1, .y = 70, .width = -1, .height = 1, .horizontal = alignLeft, .vertical = alignBottom};
    dialog.controls.append(line);

    dialog.buttons.append(defaultButton("&Next", 1, buttonShifts, 100, alignRight));
    DialogButtonRecord cancel = defaultButton("&Cancel", 0, buttonActs, 20, alignLeft);
    cancel.action = "Cancel";
    dialog.buttons.append(cancel);
    if (!findName(firstAndLastPages, dialog.name.c_str()))
        dialog.buttons.append(defaultButton("&Back", -1, buttonShifts, 190, alignRight));
}

} // namespace

DescriptionElement DialogReader::element(int index) const
{
    return {tree_, index, installer_.log()};
}

int DialogReader::readDialogs(TUtils::GrowArray<DialogRecord>& dialogs, bool uninstall)
{
    const int list = tree_.findNext(uninstall ? "UninstallDialogs" : "Dialogs");
    if (list < 0) return -1;
    int buttons = 0;
    for (const DescriptionElement& child : element(list).children()) {
        DialogRecord dialog = readPage(child);
        buttons += dialog.buttons.length();
        const int inSubDialogs = dialog.is(specialHasSubDialogs) ? readSubDialogs(dialog) : 0;
        buttons += std::max(inSubDialogs, 0);
        if (buttons == 0) addDefaultElements(dialog);
        dialogs.append(std::move(dialog));
        if (inSubDialogs < 0) return -1;
    }
    return 0;
}

bool DialogReader::readExitConfirmation(DialogRecord& dialog)
{
    const int index = tree_.findNext("ExitConfirmation");
    if (index < 0) return false;
    dialog.node = index;
    readControls(dialog);
    readButtons(dialog);
    return true;
}

DialogRecord DialogReader::readDialogAttributes(const DescriptionElement& element)
{
    DialogRecord dialog;
    dialog.name = element.name();
    dialog.node = element.index();
    dialog.width = element.number("w", dialog.width);
    dialog.height = element.number("h", dialog.height);
    dialog.background = installer_.themeColourOf(element.get("BkgColour"));
    dialog.foreground = installer_.themeColourOf(element.get("FgColour"));
    for (const TUtils::CharString& word : element.list("Special")) {
        const NamedValue* special = findName(specials, word.c_str());
        if (special)
            dialog.special |= static_cast<unsigned>(special->value);
        else
            PConsole::print(installer_.log(), "WARNING: Unknown dialog special attribute encontered: %s",
                            word.c_str());
    }
    if (installer_.getUIConfiguration()->frameless) dialog.special |= specialNoCaption;
    dialog.condition = element.get("Condition");
    dialog.autoCondition = element.get("AutoCondition");
    dialog.installerAlias = element.get("InstallerAlias");
    const char* progress = element.get("UseMainProgress");
    dialog.useMainProgress = progress && installer_.getVariableManager()->evaluateCondition(progress) != 0;
    return dialog;
}

DialogRecord DialogReader::readPage(const DescriptionElement& element)
{
    DialogRecord dialog = readDialogAttributes(element);
    dialog.retain = element.list("Retain");
    readFields(dialog);
    readControls(dialog);
    readButtons(dialog);
    readTriggers(dialog);
    return dialog;
}

// Without a list of their own the sub-dialogs are the tasks.
int DialogReader::readTaskList(DialogRecord& dialog, bool& fromTaskList)
{
    const DescriptionElement parent = element(dialog.node);
    fromTaskList = parent.child("TaskList").exists();
    const DescriptionElement list = parent.child(fromTaskList ? "TaskList" : "SubDialogs");
    if (!list.exists()) {
        PConsole::print(installer_.log(),
                        "ERROR: Could NOT find <TaskList> nor <SubDialogs> tag! (parent: %s)",
                        dialog.name.c_str());
        return -1;
    }
    for (const DescriptionElement& child : list.children())
        dialog.tasks.append({.name = child.name(),
                             .currentLabel = child.get("CurrentLabel"),
                             .finishLabel = child.get("FinishLabel"),
                             .unreachedLabel = child.get("UnreachedLabel"),
                             .showCondition = child.get("ShowCondition"),
                             .enableCondition = child.get("EnableCondition")});
    return 0;
}

int DialogReader::readSubDialogs(DialogRecord& dialog)
{
    bool fromTaskList = false;
    if (readTaskList(dialog, fromTaskList) != 0) return -1;
    const DescriptionElement list = element(dialog.node).child("SubDialogs");
    if (!list.exists()) {
        PConsole::print(installer_.log(), "ERROR: Could NOT find <SubDialogs> tag! (parent: %s)",
                        dialog.name.c_str());
        return -1;
    }
    const std::vector<DescriptionElement> pages = list.children();
    if (static_cast<int>(pages.size()) != dialog.tasks.length())
        PConsole::print(installer_.log(), "ERROR: Tasks count is not the same as subdialogs count");

    int buttons = 0;
    const auto add = [&](const DescriptionElement& page) {
        dialog.subDialogs.append(readPage(page));
        buttons += dialog.subDialogs.end()[-1].buttons.length();
    };
    if (fromTaskList) {
        for (const TaskRecord& task : dialog.tasks)
            if (const DescriptionElement page = list.child(task.name.view()); page.exists()) add(page);
    } else {
        for (const DescriptionElement& page : pages)
            add(page);
    }
    return buttons;
}
